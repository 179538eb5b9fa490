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

rt::Value statisticsSettings; // absent if the monitor is disabled
std::string userId;
std::map<std::string, int> eventCounts; // the key comes from eventKey()
bool hasSentLog = false;

bool isOn(const char* name) { return statisticsSettings[name].text("1") == "1"; }

std::string eventKey(std::string_view name, std::string_view subtype1, std::string_view subtype2) {
    std::string key(name);
    for (const std::string_view subtype : {subtype1, subtype2})
        if (!subtype.empty()) key.append("/").append(subtype);
    return key;
}

// Counts and logs an event, unless the settings switch off both statistics services: "KT" and "Orvo". The game sends nothing to
// "Orvo", but still counts the events for it.
void rememberEvent(const std::string& key) {
    const bool isKtEnabled = isOn("enabledkt"), isOrvoEnabled = isOn("enabledorvo");
    if (!isKtEnabled && !isOrvoEnabled) return;
    const int count = ++eventCounts[key];
    Log::add(fmt::format("[GameLoadingMonitor] event :: {} #{} {}{}", key, count, isKtEnabled ? "KT " : "",
                         isOrvoEnabled ? "Orvo " : ""));
}

} // namespace

// Called while the game is loading, as soon as its configuration is known. The loading monitor tells a statistics service how far
// the loading has come. This function switches the monitor on if the configuration contains settings for it.
void GameLoadingMonitor::init(const rt::Value& configuration) {
    // Without settings, the monitor stays off.
    const rt::Value metrics = configuration["loadingmetrics"];
    if (!metrics.isRecord()) return Log::add("[GameLoadingMonitor] init :: DISABLED, empty config.json");

    // Use the general settings, or the special settings for this edition of the game if there are any.
    statisticsSettings = metrics;
    if (metrics[buildName].isRecord()) {
        statisticsSettings = metrics[buildName];
        Log::add("[GameLoadingMonitor] init :: using", buildName);
    }

    // If the last run of the game has crashed, upload its log. This needs the settings from above.
    checkWasCrush();
    Log::add("[GameLoadingMonitor] init :: ENABLED");

    // reportEvent() sends this id with every event.
    userId = PellSocApi::KT_network_user_id();
    Log::add("[GameLoadingMonitor] init :: ktId =", userId);
}

// Tells a statistics service about a step of loading, such as "preload_finish", or about an error. The subtypes are details about
// the event, and may be empty.
void GameLoadingMonitor::reportEvent(std::string_view name, std::string_view subtype1, std::string_view subtype2) {
    if (!statisticsSettings.exists()) return; // the monitor is off
    auto& analytics = KontagentApiWrapperMobile::instance();
    const std::string key = eventKey(name, subtype1, subtype2); // the name and the subtypes, separated by slashes

    // Report every error, even if the same error was reported before, or if the setting "enabledkt" is off.
    const bool isError = std::ranges::count(errorEvents, name) > 0;
    if (isError) {
        constexpr std::string_view noCategory;
        const std::string_view description = subtype1;
        analytics.trackError(noCategory, name, description);
        rememberEvent(key); // also writes the event to the log
        return;
    }

    // Report each step of loading only once. The setting "enabledkt" can switch these reports off.
    const bool wasReportedBefore = eventCounts.contains(key);
    if (wasReportedBefore) return;
    if (isOn("enabledkt"))
        analytics.api.trackEvent(userId, std::string(name), rt::Value::record({{"subtype1", subtype1}, {"subtype2", subtype2}}),
                                 [key] { Log::add("[GameLoadingMonitor] onKTSentOK ::", key); });
    rememberEvent(key); // remembers that this step was reported
}

bool GameLoadingMonitor::hasSentEvent(std::string_view name, std::string_view subtype1, std::string_view subtype2) {
    return eventCounts.contains(eventKey(name, subtype1, subtype2));
}

// Called while the game is loading. If the last run of the game has crashed, uploads the log of that run.
void GameLoadingMonitor::checkWasCrush() {
    if (!statisticsSettings.exists() || !isOn("crushlogs")) return; // the settings do not ask for these logs

    // If the game's main object does not exist yet, try again in 3 seconds.
    if (!Main::instance) {
        rt::timers().afterMilliseconds(crashCheckRetryDelay, rt::permanentCallbackOwner(), checkWasCrush);
        return;
    }

    // A stored flag says whether the game is in the foreground. When the game ends normally, it resets this flag. So if the flag
    // was still set when the game started, the last run has crashed.
    const bool hasLastRunCrashed = Main::checkActivatedFlagInSO();
    if (!hasLastRunCrashed) return Log::add("[GameLoadingMonitor] no crash");
    Log::add("[GameLoadingMonitor] CRASH DETECTED");

    // Upload the log of the last run.
    const std::string logOfLastRun = Log::getLoggerData()["oldLog"].text();
    constexpr int noDelay = 0;
    if (!logOfLastRun.empty()) sendLogToServer(std::string(buildName) + "_CRASH", noDelay, logOfLastRun);
}

// Uploads a log to the server, for example after an error.
// - delay: milliseconds until the upload
// - text: the log; no value: the log of the current run
void GameLoadingMonitor::sendLogToServer(const std::string& title, int delay, const std::optional<std::string>& text) {
    // If there is a delay, call this function again later. Save the log now, because the game may end during the delay.
    if (delay > 0) {
        Log::writeBufferToFile();
        rt::timers().afterMilliseconds(delay, rt::permanentCallbackOwner(), [title, text] { sendLogToServer(title, 0, text); });
        return;
    }

    // Upload only one log in each run of the game. Upload nothing if the settings contain no address for it.
    rt::HttpRequest request;
    request.url = statisticsSettings["autologurl"].text();
    if (request.url.empty() || hasSentLog) return;
    hasSentLog = true;

    // Send the log. getLoggerData() reads it from the file, so write the latest lines into the file first.
    Log::writeBufferToFile();
    request.form = {{"ll_name", title}, {"ll_log", text ? *text : Log::getLoggerData()["log"].text()}};
    rt::http().send(std::move(request), rt::permanentCallbackOwner(), [](const rt::HttpResult&) {}); // the response is not needed
}

} // namespace hollyfen
