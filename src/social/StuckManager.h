#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Value.h"
#include "runtime/display/DisplayObject.h"

#include <map>
#include <optional>

namespace hollyfen {

class SocApiUser;

// Friends who cannot get past a level: they are marked in the registry, shown in a web, and freed by a tap on it. It also picks
// up the help that friends have sent to the player.
class StuckManager : public rt::Owner {
public:
    static StuckManager& instance();

    void updateStuckList(); // asks the game server; on Facebook only, and not again for ten seconds
    void setStuckList(const rt::Value& list);
    // `gui` shows him as stuck and may go meanwhile; `callback` comes when it has faded. An empty type is looked up.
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
    std::weak_ptr<SocApiUser> marked_;  // the player whose friends bear the marks
    std::map<std::string, Help> helps_; // by friend, from the tap until his web has gone
    std::optional<rt::Owner> busy_;
};

} // namespace hollyfen
