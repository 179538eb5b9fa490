#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Value.h"
#include "runtime/display/DisplayObject.h"

#include <map>
#include <optional>

namespace hollyfen {

class SocApiUser;

// Manages friends who are stuck on a level. They are marked as `jammed` in FriendsManager and shown in a spider's web. A tap on
// the web sends help to the friend. This class also receives the help that friends have sent to the player.
class StuckManager : public rt::Owner {
public:
    static StuckManager& instance();

    void updateStuckList(); // asks the game server, only on Facebook and at most every ten seconds
    void setStuckList(const rt::Value& list);
    // Sends help to a stuck friend. `gui`: objects that show the web. They fade out when the server has responded, and may be
    // disposed earlier. `callback` is called after the fade-out. `gameType` is the type of the level on which the friend is
    // stuck. If it is empty, it is looked up.
    void unstuck(const std::string& uid, const std::string& gameType, const std::vector<rt::DisplayPtr>& gui,
                 OwnedCall<> callback = {});
    std::string getLevelType(const std::string& uid) const;

private:
    struct Stuck {
        std::string uid;
        int level;
    };
    struct Help {
        std::vector<rt::Weak<rt::DisplayObject>> gui;
        std::string gameType;
        OwnedCall<> callback;
    };

    void stayBusy();
    void onStuckList(const rt::Value& answer);
    void sendHelp(const std::string& uid);
    void onVerdict(const rt::Value& status);
    void clearWeb(const std::string& uid, bool withDust);

    std::vector<Stuck> stuck_;
    std::weak_ptr<SocApiUser> marked_;  // the player whose friends were marked last
    std::map<std::string, Help> helps_; // by friend id; kept from the tap until the web has faded out
    std::optional<rt::Owner> busy_;
};

} // namespace hollyfen
