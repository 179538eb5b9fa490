#include "runtime/device/Device.h"

#include "runtime/data/Log.h"
#include "runtime/device/Desktop.h"

namespace rt {

namespace {

class NoPush : public devices::Push {
public:
    bool supported() const override { return false; }
    void requestToken(const std::string&) override { dispatch(REFUSED); }
};

class NoModule : public devices::Module {
public:
    explicit NoModule(std::string name) : name_(std::move(name)) {}
    bool supported() const override { return false; }
    Value call(const std::string& function, const Value&) override {
        log::info("{} is not supported here: {}", name_, function);
        return {};
    }

private:
    std::string name_;
};

Device desktopDevice() {
    const auto none = [](const char* name) { return std::make_shared<NoModule>(name); };
    return {
        .facts = desktop::facts(),
        .systemServices = desktop::systemServices(),
        .web = desktop::webView(),
        .notifications = desktop::notifications(),
        .push = std::make_shared<NoPush>(),
        .billing = none("Store billing"),
        .social = none("The social module"),
        .gameServices = none("Game services"),
        .referrer = none("The install referrer"),
        .attribution = none("Attribution"),
    };
}

std::optional<Device> desktopOne, standIn;

} // namespace

Device& device() {
    if (standIn) return *standIn;
    if (!desktopOne) desktopOne = desktopDevice();
    return *desktopOne;
}

void replaceDevice(std::optional<Device> with) { standIn = std::move(with); }

void endDevice() {
    if (!standIn && !desktopOne) return;
    device().systemServices->closeAlerts();
    device().notifications->cancelAll();
    desktopOne.reset();
}

} // namespace rt
