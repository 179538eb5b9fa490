#pragma once

namespace hollyfen {

// Sends events to the tracker that finds out which advertisement has brought a player to the game. The tokens of the game and of
// each event are in the deployment's settings. Does nothing if the device has no tracker module. If the module is switched off,
// events are not sent.
class AttributionTrackerData {
public:
    static constexpr const char* environment = "production";
    static constexpr int LOG_LEVEL_ALL = 1, LOG_LEVEL_INFO = 3;
    static constexpr const char *launch = "launch", *levelUp = "levelUp", *payWindow = "payWindow", *saleRevenue = "saleRevenue",
                                *tutorStart = "tutorStart", *tutorFinish = "tutorFinish";

    static void start();
    static void track(const char* event); // `event`: one of the six names above
};

} // namespace hollyfen
