#pragma once

#include "base/OwnedCall.h"
#include "social/SocApiUser.h"

#include <map>

namespace hollyfen {

struct TopEventMinesweeper {
    // Event: the names and photos of the players in the top list have been loaded.
    static constexpr const char* FIRST_TOP_LOADING_COMPLETE = "firstTopLoadingComplete";
};

// Caches the profiles of the players in the top list until the application exits.
class MinesweeperTopCash {
public:
    static void addToCashUserData(const SocApiUserPtr& user);
    static SocApiUserPtr getFromCashUserDataByNeyworkID(const std::string& id);

private:
    static inline std::map<std::string, SocApiUserPtr> users_;
};

// Passes a player's profile to `callback`. For unknown players, `callback` is never called.
struct UserLoaderTop {
    static void load(const std::string& id, const OwnedCall<const SocApiUser&>& callback);
};

} // namespace hollyfen
