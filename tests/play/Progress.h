#pragma once

#include <string>

namespace hollyfen {

// These functions store progress, as if the player had already played. Call them between the start of the runtime and the start
// of the game.
void storeGuestProgress(int level, int gold); // the guest has won all levels below `level` and has seen their lessons
inline const std::string guestPlayerId = "1"; // all guests have this id
void storeLessonsSeen(const std::string& playerId, int level); // marks all lessons below `level` as seen
void storeAllLessonsSeen(const std::string& playerId);         // the game will not show any lessons to this player
void storeLastNetwork(const std::string& network);             // the game will log in to this social network when it starts

} // namespace hollyfen
