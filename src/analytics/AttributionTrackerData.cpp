#include "analytics/AttributionTrackerData.h"

#include "analytics/Collectors.h"
#include "runtime/device/Device.h"

namespace hollyfen {
namespace {

std::string tokenFromSettings(const char* name) { return collectors::analyticsSettings()["attribution"][name].text(); }

rt::devices::NativeModule& tracker() { return *rt::device().adAttribution; }

} // namespace

// Called when the game starts. Starts the attribution service, which finds out through which advertisement a player has come to
// the game.
void AttributionTrackerData::startTracking() {
    constexpr bool buffersEvents = false; // send each event immediately
    if (tracker().supported())
        tracker().call("start", rt::Value::list({tokenFromSettings("app_key"), environment, LOG_LEVEL_ALL, buffersEvents}));
}

void AttributionTrackerData::track(const char* event) {
    if (tracker().supported() && tracker().call("isEnabled").boolean(true))
        tracker().call("trackEvent", rt::Value::list({tokenFromSettings(event)}));
}

} // namespace hollyfen
