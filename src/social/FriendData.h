#pragma once

#include <string>

namespace hollyfen {

class SocApiUser;

// The data that a list of friends shows about one person: a friend or the player.
struct FriendData {
    FriendData() = default;
    explicit FriendData(const SocApiUser& user);

    std::string firstName = "John", secondName = "Doe"; // Russian letters are replaced with Latin letters
    std::string network_id = "-1";
    std::string photoUrl;
    int level = -1, score = -1;
    int currentLevelScore = 0; // this person's score on the level whose top list is shown
    bool isPlayer = false, online = false, vip = false;
    bool isStuckOnLevel = false; // true if the friend is stuck on a level
    bool isSelected = false;
};

} // namespace hollyfen
