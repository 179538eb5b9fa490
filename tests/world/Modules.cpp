#include "world/Modules.h"

#include "runtime/anim/Timers.h"

namespace world {
namespace {

constexpr double moment = 50; // milliseconds until a module reports the result of a call

Value referrer(const ModuleCall& call) {
    if (call.function == "getAneVersion") return "1.0";
    return call.function == "getAndroidStoreReferral" ? "referrer=utm_source%3Dmake-believe" : Value();
}

void behave(World& world, rt::scripted::Module& module, Value (*behaviour)(const ModuleCall&)) {
    module.present = true;
    module.answer = [&world, &module, behaviour](const std::string& function, const Value& arguments) {
        const auto locked = world.lock();
        return behaviour({world, module, function, arguments});
    };
}

} // namespace

void ModuleCall::report(const std::string& event, const Value& data) const {
    if (outcome() == "silent") return;
    rt::timers().after(moment, &module, [&module = module, event, data = data.copy()] { module.dispatch(event, data); });
}

void connect(World& world, rt::scripted::Set& devices) {
    behave(world, *devices.social, facebook);
    behave(world, *devices.billing, store);
    behave(world, *devices.gameServices, gameServices);
    behave(world, *devices.referrer, referrer);
    devices.web->visitor = [&world, &view = *devices.web](const std::string& url) { visit(world, view, url); };
    devices.push->present = true;
    devices.push->token = "make-believe-push-token";
}

} // namespace world
