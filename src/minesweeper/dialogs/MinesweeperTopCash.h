#pragma once

#include "base/OwnedCall.h"
#include "social/SocApiUser.h"

#include <map>

namespace hollyfen {

struct TopEventMinesweeper {
    static constexpr const char* FIRST_TOP_LOADING_COMPLETE = "firstTopLoadingComplete"; // the profiles of the big top list
};

// The profiles of those who play in the tournament, for the whole run. The first one of a player stays.
class MinesweeperTopCash {
public:
    static void addToCashUserData(const SocApiUserPtr& user);
    static SocApiUserPtr getFromCashUserDataByNeyworkID(const std::string& id);

private:
    static inline std::map<std::string, SocApiUserPtr> users_;
};

// One player's profile: at once when it is known, else from the social network. No call when that does not know him.
struct UserLoaderTop {
    static void load(const std::string& id, const OwnedCall<const SocApiUser&>& callback);
};

} // namespace hollyfen
