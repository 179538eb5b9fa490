#pragma once

#include <string>

namespace hollyfen {

// What earlier runs would have left in the stores. For the moment before the game starts.
void storeGuestProgress(int level, int gold); // every level below this one is won, and its lessons are seen
void storeLessonsSeen(const std::string& playerId, int level);
void storeAllLessonsSeen(const std::string& playerId); // the cook never speaks to him
void storeLastNetwork(const std::string& network);     // the start connects to it again

} // namespace hollyfen
