#pragma once

namespace hollyfen {

// The tracker that finds out which advertisement has brought a player. The tokens of the game and of each event are settings of a
// deployment. Without its module, or while that is switched off, nothing happens.
class AttributionTrackerData {
public:
    static constexpr const char* environment = "production";
    static constexpr int LOG_LEVEL_ALL = 1, LOG_LEVEL_INFO = 3;
    static constexpr const char *launch = "launch", *levelUp = "levelUp", *payWindow = "payWindow", *saleRevenue = "saleRevenue",
                                *tutorStart = "tutorStart", *tutorFinish = "tutorFinish";

    static void start();
    static void track(const char* event); // one of the six
};

} // namespace hollyfen
