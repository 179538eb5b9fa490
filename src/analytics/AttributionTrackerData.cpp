#include "analytics/AttributionTrackerData.h"

#include "analytics/Collectors.h"
#include "runtime/device/Device.h"

namespace hollyfen {
namespace {

std::string token(const char* name) { return collectors::settings()["attribution"][name].text(); }

void call(const char* function, const rt::Value& arguments) {
    if (rt::devices::Module& tracker = *rt::device().attribution; tracker.supported()) tracker.call(function, arguments);
}

} // namespace

void AttributionTrackerData::start() {
    constexpr bool buffersEvents = false;
    call("start", rt::Value::list({token("app_key"), environment, LOG_LEVEL_ALL, buffersEvents}));
}

void AttributionTrackerData::track(const char* event) { call("trackEvent", rt::Value::list({token(event)})); }

} // namespace hollyfen
