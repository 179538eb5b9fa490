#pragma once

// Invented keys that the game and the simulated servers share in tests. They are useless anywhere else.
namespace world::keys {

constexpr const char* signing = "417";
constexpr const char* okPublic = "MAKEBELIEVEPUBLIC";
constexpr const char* mailPrivate = "0123456789abcdef0123456789abcdef";

} // namespace world::keys
