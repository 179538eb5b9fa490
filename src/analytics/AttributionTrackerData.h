#pragma once

namespace hollyfen {

// Reports events to an attribution service, which finds out through which advertisement a player has come to the game.
class AttributionTrackerData {
public:
    static constexpr const char* environment = "production";
    static constexpr int LOG_LEVEL_ALL = 1, LOG_LEVEL_INFO = 3;
    static constexpr const char *launch = "launch", *levelUp = "levelUp", *payWindow = "payWindow", *saleRevenue = "saleRevenue",
                                *tutorStart = "tutorStart", *tutorFinish = "tutorFinish";

    static void startTracking();
    static void track(const char* event); // `event`: one of the six constants above
};

} // namespace hollyfen
