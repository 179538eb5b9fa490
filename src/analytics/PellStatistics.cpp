#include "analytics/PellStatistics.h"

#include "analytics/Collectors.h"
#include "analytics/StatisticsChannel.h"
#include "base/log/Log.h"
#include "runtime/anim/Clock.h"
#include "server/NetworkChecker.h"

#include <fmt/format.h>

namespace hollyfen {
namespace {

using rt::Value;

constexpr double secondsBetweenSessionEvents = 60; // seconds
constexpr int lastLevelTrackedInDetail = 10;

Value partnerSettings() { return collectors::analyticsSettings()["partner"]; }

// Returns the connection to the statistics service. All functions of this class send their events through this connection.
StatisticsChannel& channel() {
    // The first call creates the connection. It uses the service's test server until init() selects another server.
    static StatisticsChannel only = [] {
        StatisticsChannel created;
        created.endpoint = partnerSettings()["test"].text();
        return created;
    }();
    return only;
}

// Writes the event to the log and returns true. Without an internet connection, the event cannot be sent. Then the function
// writes nothing and returns false.
template <class... Values>
bool canSendEvent(const char* type, const Values&... values) {
    if (!NetworkChecker::isOnline()) return false;
    Log::n(type, values...);
    return true;
}

} // namespace

void PellStatistics::init(const std::string& applicationId, const std::string& user) {
    channel().userId = user;
    const Value application = partnerSettings()["applications"][applicationId];
    if (!application.isRecord()) return;
    channel().appKey = application["key"].text();
    channel().secret = application["secret"].text();
    channel().endpoint = partnerSettings()[application["production"].boolean() ? "production" : "test"].text();
}

bool PellStatistics::isInitialized() { return !channel().appKey.empty(); }

// Starts to send the event "session" to the statistics service once a minute.
void PellStatistics::startSession() {
    // If this function was called before, stop the old timer.
    static std::shared_ptr<rt::DelayedCall> sessionTimer;
    rt::clock().remove(sessionTimer);

    // Start a new timer. Use the game's clock, which stops while the device sleeps. A timer from `rt::timers()` would send all
    // missed events at once when the device wakes up.
    sessionTimer = rt::clock().everySeconds(secondsBetweenSessionEvents, &channel(), [] {
        if (canSendEvent("session")) channel().send("session", {});
    });
}

void PellStatistics::trackPayment(int price, int amount, int level, bool real, int item) {
    if (!canSendEvent("payment", price, amount, level, real, item)) return;
    channel().send("payment",
                   Value::record({{"price", price}, {"amount", amount}, {"level", level}, {"real", real}, {"item_", item}}));
}

void PellStatistics::trackUseBooster(int booster, int level) {
    if (canSendEvent("usebooster", booster, level))
        channel().send("usebooster", Value::record({{"booster_", booster}, {"level", level}}));
}

void PellStatistics::trackRequest(const std::string& fromUser, const std::string& toUsers) {
    if (canSendEvent("request", fromUser, toUsers)) channel().sendRequest(fromUser, toUsers);
}

void PellStatistics::trackPost(const std::string& type) {
    if (canSendEvent("post", type)) channel().sendSocialPostEvent(type);
}

void PellStatistics::trackMission(std::string_view type, int level, int completion) {
    if (canSendEvent("mission", type, level, completion)) channel().sendMissionEvent(type, level, completion);
}

void PellStatistics::trackCustom(std::string_view type, int value, std::string_view extra) {
    if (canSendEvent("custom", type, extra, value)) channel().sendCustomEvent(type, value, extra);
}

void PellStatistics::trackFirstLevels(int level, int value, std::string_view step) {
    if (level <= lastLevelTrackedInDetail) trackCustom("detailed_track", value, fmt::format("level_{}{}", level, step));
}

} // namespace hollyfen
