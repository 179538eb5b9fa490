#pragma once

#include "base/OwnedCallback.h"
#include "social/SocApiUser.h"

#include <map>

namespace hollyfen {

struct TopEventMinesweeper {
    // Event: the names and photos of the players in the top list have been loaded.
    static constexpr const char* FIRST_TOP_LOADING_COMPLETE = "firstTopLoadingComplete";
};

// A cache for the social network profiles of the players in the top list. The profiles are kept until the application exits, and
// are never updated.
class MinesweeperTopCash {
public:
    static void addToCashUserData(const SocApiUserPtr& user);
    static SocApiUserPtr getFromCashUserDataByNeyworkID(const std::string& id);

private:
    static inline std::map<std::string, SocApiUserPtr> users_;
};

// Passes a player's profile to `callback`. If neither the cache nor the social network knows the player, `callback` is never
// called.
struct UserLoaderTop {
    static void load(const std::string& id, const OwnedCallback<const SocApiUser&>& callback);
};

} // namespace hollyfen
