#pragma once

#include <string>
#include <string_view>

// Reads and writes the credential store of the desktop session. If there is no such store, all functions fail. They also fail if
// the store is locked, because the player must not be asked for a password in the middle of the game.
namespace rt::keyring {

std::string get(std::string_view name); // empty: there is no secret with this name, or it cannot be read
bool set(std::string_view name, std::string_view secret);
void remove(std::string_view name);

} // namespace rt::keyring
