#pragma once

namespace hollyfen {

// Reports events to an attribution service, which finds out which advertisement has brought a player to the game. The device's
// attribution module sends the events. If the device has no such module or the module is disabled, nothing is sent. The server
// settings (see Deployment) contain the service's tokens for the game and for each event.
class AttributionTrackerData {
public:
    static constexpr const char* environment = "production";
    static constexpr int LOG_LEVEL_ALL = 1, LOG_LEVEL_INFO = 3;
    static constexpr const char *launch = "launch", *levelUp = "levelUp", *payWindow = "payWindow", *saleRevenue = "saleRevenue",
                                *tutorStart = "tutorStart", *tutorFinish = "tutorFinish";

    static void start();
    static void track(const char* event); // `event`: one of the six constants above
};

} // namespace hollyfen
