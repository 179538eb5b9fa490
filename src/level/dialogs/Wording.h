#pragma once

#include "base/lang/LangManager.h"

#include <cstdint>
#include <string>

namespace hollyfen {

// Returns the title of a dialog about a level, for example "Level 7".
inline std::string levelTitle(int level) { return LangManager::get("game_level") + " " + std::to_string(level); }

// Returns one of two text keys, depending on the player's gender. Returns `man` if the player has no social profile.
const char* byGender(const char* man, const char* woman);
std::string playersFirstName(); // Russian names are returned in Latin letters

// Returns the score as the dialogs show it: multiplied by 1000.
inline std::string pointsText(int score) { return std::to_string(std::int64_t(score) * 1000); }

} // namespace hollyfen
