#pragma once

#include <string>
#include <string_view>

namespace hollyfen {

// Counts what the player has collected and used since the application started, for posts on the social network. The counts are
// not saved.
class GameCounters {
public:
    static constexpr const char* BALL = "ball";
    static constexpr const char* COLLECT = "collect_";
    static constexpr const char* USE_BOOSTER = "use_booster_";

    static void collect(std::string_view kind, int amount = 1, int type = -1);
    static void brag(); // posts how often each booster was used
};

} // namespace hollyfen
