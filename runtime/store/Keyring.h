#pragma once

#include <string>
#include <string_view>

// Uses the desktop's credential store. All functions fail if the store is locked: the game must not ask for a password.
namespace rt::keyring {

std::string get(std::string_view name); // empty: there is no secret with this name, or it cannot be read
bool set(std::string_view name, std::string_view secret);
void remove(std::string_view name);

} // namespace rt::keyring
