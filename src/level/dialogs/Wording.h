#pragma once

#include "base/lang/LangManager.h"

#include <cstdint>
#include <string>

namespace hollyfen {

// "Level 7", as the windows round a level bear it.
inline std::string levelTitle(int level) { return LangManager::get("game_level") + " " + std::to_string(level); }

// The one of two texts that fits the player; without a profile it is the first.
const char* byGender(const char* man, const char* woman);
std::string playersFirstName(); // in Latin letters

// A level counts in percent; its windows show a thousand points for each.
inline std::string pointsOf(int score) { return std::to_string(std::int64_t(score) * 1000); }

} // namespace hollyfen
