#pragma once

#include <string>

namespace hollyfen {

class SocApiUser;

// Data of a friend or of the player, as shown in lists.
struct FriendData {
    FriendData() = default;
    explicit FriendData(const SocApiUser& user);

    std::string firstName = "John", secondName = "Doe"; // in Latin letters
    std::string network_id = "-1";
    std::string photoUrl;
    int level = -1, score = -1;
    int currentLevelScore = 0; // score on the level whose top list is shown
    bool me = false, online = false, vip = false;
    bool jammed = false; // stuck on a level
    bool isSelected = false;
};

} // namespace hollyfen
