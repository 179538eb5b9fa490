#pragma once

#include <string>
#include <string_view>

// The credential store of the desktop session. Every call fails if there is no such store or if it is locked, because the player
// must not be asked for a password in the middle of the game.
namespace rt::keyring {

std::string get(std::string_view name); // empty: none
bool set(std::string_view name, std::string_view secret);
void remove(std::string_view name);

} // namespace rt::keyring
