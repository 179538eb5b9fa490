#pragma once

#include <string>
#include <string_view>

// Reads and writes the desktop's credential store. All functions fail if the store is locked, because the game must not ask the
// player for a password.
namespace rt::keyring {

std::string get(std::string_view name); // empty: there is no secret with this name, or it cannot be read
bool set(std::string_view name, std::string_view secret);
void remove(std::string_view name);

} // namespace rt::keyring
