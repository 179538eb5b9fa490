#pragma once

#include <string>

namespace hollyfen {

// These functions store what earlier runs of the game would have left. They must be called before the game starts.
void storeGuestProgress(int level, int gold); // all lower levels are won and their lessons seen
void storeLessonsSeen(const std::string& playerId, int level);
void storeAllLessonsSeen(const std::string& playerId); // the game shows this player no lessons
void storeLastNetwork(const std::string& network);     // the game connects to this network when it starts

} // namespace hollyfen
