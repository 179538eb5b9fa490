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
        .info = desktop::deviceInfo(),
        .systemServices = desktop::systemServices(),
        .webView = desktop::webView(),
        .notifications = desktop::notifications(),
        .pushNotifications = std::make_shared<NoPush>(),
        .billing = none("Store billing"),
        .social = none("The social module"),
        .gameServices = none("Game services"),
        .referrer = none("The install referrer"),
        .attribution = none("Attribution"),
    };
}

std::optional<Device> realDevice, replacementDevice;

} // namespace

Device& device() {
    if (replacementDevice) return *replacementDevice;
    if (!realDevice) realDevice = desktopDevice();
    return *realDevice;
}

void replaceDevice(std::optional<Device> with) { replacementDevice = std::move(with); }

void endDevice() {
    if (!replacementDevice && !realDevice) return;
    device().systemServices->closeAlerts();
    device().notifications->cancelAll();
    realDevice.reset();
}

} // namespace rt
