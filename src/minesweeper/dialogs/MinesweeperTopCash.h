#pragma once

#include "base/OwnedCall.h"
#include "social/SocApiUser.h"

#include <map>

namespace hollyfen {

struct TopEventMinesweeper {
    // The profiles for the top list have been loaded.
    static constexpr const char* FIRST_TOP_LOADING_COMPLETE = "firstTopLoadingComplete";
};

// A cache for the profiles of players in the tournament. It exists until the application exits. A stored profile is never
// replaced.
class MinesweeperTopCash {
public:
    static void addToCashUserData(const SocApiUserPtr& user);
    static SocApiUserPtr getFromCashUserDataByNeyworkID(const std::string& id);

private:
    static inline std::map<std::string, SocApiUserPtr> users_;
};

// Passes a player's profile to the callback: immediately if the profile is in the cache, otherwise after loading it from the
// social network. The callback is not called if the network does not know the player.
struct UserLoaderTop {
    static void load(const std::string& id, const OwnedCall<const SocApiUser&>& callback);
};

} // namespace hollyfen
