#pragma once

#include "base/lang/LangManager.h"

#include <cstdint>
#include <string>

namespace hollyfen {

// The title of the dialogs about a level, for example "Level 7".
inline std::string levelTitle(int level) { return LangManager::get("game_level") + " " + std::to_string(level); }

// Returns the text key for the player's gender; `man` if the player has no profile.
const char* byGender(const char* man, const char* woman);
std::string playersFirstName(); // in Latin letters

// Converts a score from percent to the points that the dialogs show: 1000 points per percent.
inline std::string pointsOf(int score) { return std::to_string(std::int64_t(score) * 1000); }

} // namespace hollyfen
