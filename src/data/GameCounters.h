#pragma once

#include <string>
#include <string_view>

namespace hollyfen {

// Counts collected pieces and used boosters for posts in the social network. The numbers are 0 at each start of the game.
class GameCounters {
public:
    static constexpr const char* BALL = "ball";
    static constexpr const char* COLLECT = "collect_";
    static constexpr const char* USE_BOOSTER = "use_booster_";

    // `kind`: BALL for collected pieces, or USE_BOOSTER. `type`: type of the piece, or id of the booster.
    static void addToCounter(std::string_view kind, int amount = 1, int type = -1);
    static void postBoosterCountsToFacebook(); // posts in the social network how often the player has used each booster
};

} // namespace hollyfen
