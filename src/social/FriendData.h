#pragma once

#include <string>

namespace hollyfen {

class SocApiUser;

// A friend, or the player, as the lists show them.
struct FriendData {
    FriendData() = default;
    explicit FriendData(const SocApiUser& user);

    std::string firstName = "John", secondName = "Doe"; // in Latin letters
    std::string network_id = "-1";
    std::string photoUrl;
    int level = -1, score = -1;
    int currentLevelScore = 0; // on the level that is being shown
    bool me = false, online = false, vip = false;
    bool jammed = false; // stuck on a level
    bool isSelected = false;
};

} // namespace hollyfen
