#include "world/Modules.h"

#include "runtime/anim/Timers.h"

namespace world {
namespace {

constexpr double reportDelay = 50; // milliseconds until a module reports the result of a call

Value handleReferrerCall(const ModuleCall& call) {
    if (call.function == "getAneVersion") return "1.0";
    return call.function == "getAndroidStoreReferral" ? "referrer=utm_source%3Dmake-believe" : Value();
}

void connectModule(World& world, rt::scripted::NativeModule& module, Value (*behaviour)(const ModuleCall&)) {
    module.isSupported = true;
    module.onCall = [&world, &module, behaviour](const std::string& function, const Value& arguments) {
        const auto locked = world.lock();
        return behaviour({world, module, function, arguments});
    };
}

} // namespace

void ModuleCall::report(const std::string& event, const Value& data) const {
    if (outcome() == "silent") return;
    rt::timers().afterMilliseconds(reportDelay, &module,
                                   [&module = module, event, data = data.copy()] { module.dispatch(event, data); });
}

void connectModules(World& world, rt::scripted::FakeDevice& devices) {
    connectModule(world, *devices.socialNetwork, handleFacebookCall);
    connectModule(world, *devices.billing, handleStoreCall);
    connectModule(world, *devices.gameServices, handleGameServicesCall);
    connectModule(world, *devices.referrer, handleReferrerCall);
    devices.webView->onPageOpened = [&world, &view = *devices.webView](const std::string& url) {
        handleOpenedPage(world, view, url);
    };
    devices.pushNotifications->isSupported = true;
    devices.pushNotifications->token = "make-believe-push-token";
}

} // namespace world
