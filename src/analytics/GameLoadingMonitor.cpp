#include "analytics/GameLoadingMonitor.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "app/Main.h"
#include "base/log/Log.h"
#include "runtime/net/Http.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <map>

namespace hollyfen {
namespace {

constexpr const char* buildName = "ANDROID_INT";
constexpr double crashCheckRetryDelay = 3000; // milliseconds
constexpr std::string_view errorEvents[] = {"error_no_space", "zip_error", "error_open_atlas",
                                            GameLoadingMonitor::E_UNCATCHED_ERROR};

rt::Value monitorSettings; // absent if the monitor is disabled
std::string userId;
std::map<std::string, int> eventCounts; // the key comes from eventKey()
bool hasSentLog = false;

bool isOn(const char* name) { return monitorSettings[name].text("1") == "1"; }

std::string eventKey(std::string_view name, std::string_view subtype1, std::string_view subtype2) {
    std::string key(name);
    for (const std::string_view subtype : {subtype1, subtype2})
        if (!subtype.empty()) key.append("/").append(subtype);
    return key;
}

// Counts and logs an event, unless the settings switch off both statistics services: "KT" and "Orvo". The game sends nothing to
// "Orvo", but still counts the events for it.
void countEvent(const std::string& key) {
    const bool isKtEnabled = isOn("enabledkt"), isOrvoEnabled = isOn("enabledorvo");
    if (!isKtEnabled && !isOrvoEnabled) return;
    const int count = ++eventCounts[key];
    Log::add(fmt::format("[GameLoadingMonitor] event :: {} #{} {}{}", key, count, isKtEnabled ? "KT " : "",
                         isOrvoEnabled ? "Orvo " : ""));
}

} // namespace

void GameLoadingMonitor::init(const rt::Value& configuration) {
    const rt::Value metrics = configuration["loadingmetrics"];
    if (!metrics.isRecord()) return Log::add("[GameLoadingMonitor] init :: DISABLED, empty config.json");
    monitorSettings = metrics;
    if (metrics[buildName].isRecord()) {
        monitorSettings = metrics[buildName];
        Log::add("[GameLoadingMonitor] init :: using", buildName);
    }
    checkWasCrush();
    Log::add("[GameLoadingMonitor] init :: ENABLED");
    userId = PellSocApi::KT_network_user_id();
    Log::add("[GameLoadingMonitor] init :: ktId =", userId);
}

void GameLoadingMonitor::reportEvent(std::string_view name, std::string_view subtype1, std::string_view subtype2) {
    if (!monitorSettings.exists()) return;
    auto& analytics = KontagentApiWrapperMobile::instance();
    const std::string key = eventKey(name, subtype1, subtype2);
    const bool isError = std::ranges::count(errorEvents, name) > 0;
    if (isError) { // each error is reported, even if "enabledkt" is off or the same error was reported before
        const std::string_view description = subtype1;
        analytics.trackError(name, name, description);
        countEvent(key);
        return;
    }
    const bool wasReportedBefore = eventCounts.contains(key);
    if (wasReportedBefore) return; // each step of loading is reported only once
    if (isOn("enabledkt"))
        analytics.api.trackEvent(userId, std::string(name), rt::Value::record({{"subtype1", subtype1}, {"subtype2", subtype2}}),
                                 [key] { Log::add("[GameLoadingMonitor] onKTSentOK ::", key); });
    countEvent(key);
}

bool GameLoadingMonitor::hasSentEvent(std::string_view name, std::string_view subtype1, std::string_view subtype2) {
    return eventCounts.contains(eventKey(name, subtype1, subtype2));
}

void GameLoadingMonitor::checkWasCrush() {
    if (!monitorSettings.exists() || !isOn("crushlogs")) return;
    if (!Main::instance) {
        rt::timers().afterMilliseconds(crashCheckRetryDelay, rt::permanentOwner(), checkWasCrush);
        return;
    }
    // A run that ends without a crash first goes to the background, which clears this stored flag.
    const bool hasLastRunCrashed = Main::checkActivatedFlagInSO();
    if (!hasLastRunCrashed) return Log::add("[GameLoadingMonitor] no crash");
    Log::add("[GameLoadingMonitor] CRASH DETECTED");
    const std::string logOfLastRun = Log::getLoggerData()["oldLog"].text();
    constexpr int noDelay = 0;
    if (!logOfLastRun.empty()) sendLogToServer(std::string(buildName) + "_CRASH", noDelay, logOfLastRun);
}

void GameLoadingMonitor::sendLogToServer(const std::string& title, int delay, const std::optional<std::string>& text) {
    if (delay > 0) {
        Log::writeBufferToFile(); // save the log now, because the game may end during the delay
        rt::timers().afterMilliseconds(delay, rt::permanentOwner(), [title, text] { sendLogToServer(title, 0, text); });
        return;
    }
    rt::HttpRequest request;
    request.url = monitorSettings["autologurl"].text();
    if (request.url.empty() || hasSentLog) return;
    hasSentLog = true;
    Log::writeBufferToFile();
    request.form = {{"ll_name", title}, {"ll_log", text ? *text : Log::getLoggerData()["log"].text()}};
    rt::http().send(std::move(request), rt::permanentOwner(), [](const rt::HttpResult&) {});
}

} // namespace hollyfen
