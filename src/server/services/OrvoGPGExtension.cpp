#include "server/services/OrvoGPGExtension.h"

#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "runtime/device/Device.h"
#include "runtime/gpu/Bitmap.h"
#include "server/services/OrvoGPGExtensionEvent.h"

#include <memory>
#include <stdexcept>

namespace hollyfen {
namespace {

constexpr int longestLifetime = 14; // days

std::unique_ptr<rt::Dispatcher> events;
std::weak_ptr<rt::devices::Module> connection;

void require(bool holds, const char* complaint) {
    if (!holds) throw std::logic_error(complaint);
}

} // namespace

bool OrvoGPGExtension::isSupported() { return rt::device().gameServices->supported(); }
bool OrvoGPGExtension::isInited() { return events != nullptr; }
bool OrvoGPGExtension::isConnected() { return !connection.expired() && call("isConnected").boolean(); }

void OrvoGPGExtension::init() {
    require(!isInited(), "OrvoGPGExtension is already inited!");
    events = std::make_unique<rt::Dispatcher>();
    if (!isSupported()) return;
    connection = rt::device().gameServices;
    for (const char* const type : OrvoGPGExtensionEvent::all)
        rt::device().gameServices->on(
            type, events.get(), [](rt::Event& report) { events->dispatch(OrvoGPGExtensionEvent(report.type, report.data)); });
}

rt::Dispatcher& OrvoGPGExtension::dispatcher() {
    require(isInited(), "OrvoGPGExtension is not inited! Call OrvoGPGExtension.init() first!");
    return *events;
}

rt::Value OrvoGPGExtension::call(const char* function, std::initializer_list<rt::Value> arguments) {
    dispatcher();
    const auto module = connection.lock();
    require(module != nullptr, "ERROR - Extension context is null");
    return module->call(function, rt::Value::list(arguments));
}

rt::Value OrvoGPGExtension::read(const rt::Value& json) {
    if (!json.isText()) return json;
    const std::optional<rt::Value> value = rt::json::parse(json.text());
    if (!value && !json.text().empty()) Log::w("[GPG] the module's data is no JSON and counts as empty");
    return value.value_or(rt::Value());
}

void OrvoGPGExtension::incrementAchievement(const std::string& id, int steps) {
    require(steps >= 1, "invalid steps! must be greater than 0");
    call("unlockAchievement", {id, steps});
}

void OrvoGPGExtension::giftsSendRequest(int type, const std::string& payload, int lifetimeDays, const std::string& description,
                                        const rt::Bitmap* icon) {
    require(type == REQUEST_TYPE_GIFT || type == REQUEST_TYPE_WISH, "invalid type! must be '1' (TYPE_GIFT) or '2' (TYPE_WISH)");
    require(lifetimeDays >= 1 && lifetimeDays <= longestLifetime,
            "invalid requestLifetimeDays! must be in the range of 1 to 14 days (inclusive).");
    require(icon != nullptr, "bitmapData cannot be null!");
    call("giftsSendRequest", {type, payload, lifetimeDays, description, icon->png()});
}

void OrvoGPGExtension::eventSubmit(const std::string& id, int amount) {
    require(amount >= 1, "invalid incrementAmount! must be equal or greater than 1.");
    call("eventsSubmit", {id, amount});
}

} // namespace hollyfen
