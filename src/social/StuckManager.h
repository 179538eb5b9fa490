#pragma once

#include "base/OwnedCallback.h"
#include "runtime/data/Value.h"
#include "runtime/display/DisplayObject.h"

#include <map>
#include <optional>

namespace hollyfen {

class SocApiUser;

// Finds out which friends are stuck on a level, and sends help to them. Also receives the help from friends for the player.
class StuckManager : public rt::CallbackOwner {
public:
    static StuckManager& instance();

    // Asks the game server which friends are stuck on a level, but at most once in ten seconds.
    // Does nothing if the player is not on Facebook.
    void updateStuckList();
    void setStuckList(const rt::Value& list);
    // Sends help to a friend who is stuck on a level. While a friend is stuck, a spider's web covers the friend's picture.
    // - `gameType`: type of the level on which the friend is stuck; not used
    // - `gui`: the web and other objects that show that the friend is stuck; they fade out when the server has responded
    // - `callback`: called after the fade-out
    void helpFriend(const std::string& uid, const std::string& gameType, const std::vector<rt::DisplayObjectPtr>& gui,
                    OwnedCallback<> callback = {});
    std::string getLevelType(const std::string& uid) const;

private:
    struct StuckFriend {
        std::string uid;
        int level;
    };
    struct HelpedFriend {
        std::vector<rt::Weak<rt::DisplayObject>> objectsToFadeOut; // the first object is the spider's web
        OwnedCallback<> onHelped;
    };

    static std::vector<StuckFriend> readStuckFriends(const rt::Value& list);
    void pauseRequests();
    void onStuckFriendsLoaded(const rt::Value& answer);
    void sendHelp(const std::string& uid);
    void onHelpResponse(const rt::Value& status);
    enum class DustEffect { Show, None };
    void removeSpiderWeb(const std::string& uid, DustEffect dust);

    std::vector<StuckFriend> stuckFriends_;
    // The player's profile when `stuckFriends_` was last updated. Each login creates a new object, so a different object means
    // that the player has logged in again.
    std::weak_ptr<SocApiUser> lastPlayerProfile_;
    std::map<std::string, HelpedFriend> helpedFriends_;     // the friends whom the player helps; the key is the id
    std::optional<rt::CallbackOwner> pauseBetweenRequests_; // exists while updateStuckList() must not send a new request
};

} // namespace hollyfen
