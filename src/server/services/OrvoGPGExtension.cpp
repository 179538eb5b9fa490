#include "server/services/OrvoGPGExtension.h"

#include "base/NativeExtension.h"
#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "runtime/gpu/Bitmap.h"
#include "server/services/OrvoGPGExtensionEvent.h"

#include <stdexcept>

namespace hollyfen {
namespace {

constexpr int maxRequestLifetime = 14; // days

NativeExtension& nativeExtension() {
    static auto& one = *new NativeExtension("OrvoGPGExtension", &rt::Device::gameServices);
    return one;
}

void throwUnless(bool holds, const char* complaint) {
    if (!holds) throw std::logic_error(complaint);
}

} // namespace

bool OrvoGPGExtension::isSupported() { return nativeExtension().isSupported(); }
bool OrvoGPGExtension::isInited() { return nativeExtension().isInited(); }
bool OrvoGPGExtension::isConnected() { return nativeExtension().isConnected() && call("isConnected").boolean(); }

void OrvoGPGExtension::init() {
    throwUnless(!isInited(), "OrvoGPGExtension is already inited!");
    nativeExtension().init<OrvoGPGExtensionEvent>();
}

rt::EventDispatcher& OrvoGPGExtension::dispatcher() { return nativeExtension().dispatcher(); }

rt::Value OrvoGPGExtension::call(const char* function, std::initializer_list<rt::Value> arguments) {
    return nativeExtension().call(function, rt::Value::list(arguments));
}

rt::Value OrvoGPGExtension::parseJson(const rt::Value& json) {
    if (!json.isText()) return json;
    const std::optional<rt::Value> value = rt::json::parse(json.text());
    if (!value && !json.text().empty()) Log::w("[GPG] the module's data is not valid JSON and is ignored");
    return value.value_or(rt::Value());
}

void OrvoGPGExtension::incrementAchievement(const std::string& id, int steps) {
    throwUnless(steps >= 1, "invalid steps! must be greater than 0");
    call("unlockAchievement", {id, steps});
}

// Sends a gift to friends, or a wish, which asks friends for a gift. The device's game services deliver it.
// - type: REQUEST_TYPE_GIFT or REQUEST_TYPE_WISH
// - payload: data that the friend's device gets
// - lifetimeDays: number of days until the gift or wish expires
// - description, icon: what the friends see
void OrvoGPGExtension::giftsSendRequest(int type, const std::string& payload, int lifetimeDays, const std::string& description,
                                        const rt::Bitmap* icon) {
    // Check the arguments. A wrong argument is a mistake in the game's code, so throw an exception.
    throwUnless(type == REQUEST_TYPE_GIFT || type == REQUEST_TYPE_WISH,
                "invalid type! must be '1' (TYPE_GIFT) or '2' (TYPE_WISH)");
    throwUnless(lifetimeDays >= 1 && lifetimeDays <= maxRequestLifetime,
                "invalid requestLifetimeDays! must be in the range of 1 to 14 days (inclusive).");
    throwUnless(icon != nullptr, "bitmapData cannot be null!");

    // Pass everything to the module that connects the game to the game services.
    call("giftsSendRequest", {type, payload, lifetimeDays, description, icon->png()});
}

void OrvoGPGExtension::eventSubmit(const std::string& id, int amount) {
    throwUnless(amount >= 1, "invalid incrementAmount! must be equal or greater than 1.");
    call("eventsSubmit", {id, amount});
}

} // namespace hollyfen
