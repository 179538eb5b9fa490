#pragma once

// Invented keys that the game and the simulated servers share in tests. They are useless anywhere else.
namespace world::keys {

constexpr const char* signingKey = "417";
constexpr const char* okPublicKey = "MAKEBELIEVEPUBLIC";
constexpr const char* mailPrivateKey = "0123456789abcdef0123456789abcdef";

} // namespace world::keys
