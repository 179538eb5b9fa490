#pragma once

// What the deployment of the world has agreed with its peers. None of it is good for anything elsewhere.
namespace world::keys {

constexpr const char* signing = "417";
constexpr const char* okPublic = "MAKEBELIEVEPUBLIC";
constexpr const char* mailPrivate = "0123456789abcdef0123456789abcdef";

} // namespace world::keys
