#pragma once

#include <string>
#include <string_view>

namespace hollyfen {

// What the player has collected since the application started, for boasting at the social network. Nothing of it is saved.
class GameCounters {
public:
    static constexpr const char* BALL = "ball";
    static constexpr const char* COLLECT = "collect_";
    static constexpr const char* USE_BOOSTER = "use_booster_";

    static void collect(std::string_view kind, int amount = 1, int type = -1);
    static void brag(); // publishes the booster uses that set a record
};

} // namespace hollyfen
