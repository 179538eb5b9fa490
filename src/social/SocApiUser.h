#pragma once

#include <memory>
#include <string>
#include <vector>

namespace hollyfen {

// What the game server reports about a friend.
struct FriendGameData {
    int level = -1; // -1: unknown
    bool vip = false;
    bool isStuckOnLevel = false; // true if the friend is stuck on a level and asks for help
    bool collected = false;
    int last_days_visit = -1; // number of days since the friend last played; -1: unknown
    int paying = 0;
};

// A user of a social network: the player or a friend.
class SocApiUser : public FriendGameData {
public:
    static constexpr const char* FEMALE = "1";
    static constexpr const char* MALE = "2";

    std::string network_id = "0";
    std::string first_name, last_name;
    int score = 0;
    std::string sex;       // FEMALE or MALE; empty: unknown
    std::string birthDate; // date of birth; each social network has its own format
    bool online = false;
    std::string photo;            // URL of the picture
    std::string third_party_id;   // only Facebook sends this id, and only for the player
    bool isRealIdUnknown = false; // true if requests to this friend need `inviteId` instead of `network_id`; only on Facebook
    std::string inviteId;

    // Copies what the game server has reported about the user.
    void copyGameData(const SocApiUser& other) { FriendGameData::operator=(other); }
    void setName(const std::string& first, const std::string& last = {}); // shortens long names and removes line breaks
    std::string birthYear() const;                                        // "9999" if unknown
    bool isMale() const { return sex != FEMALE; }
    std::string nameSurname() const { return first_name + " " + last_name; }
    const std::string& largePhotoUrl() const { return largePhotoUrl_.empty() ? photo : largePhotoUrl_; }
    void setLargePhotoUrl(const std::string& address) { largePhotoUrl_ = address; }
    std::string toString() const; // for the log

private:
    std::string largePhotoUrl_;
};

using SocApiUserPtr = std::shared_ptr<SocApiUser>;
using SocApiUsers = std::vector<SocApiUserPtr>;

} // namespace hollyfen
