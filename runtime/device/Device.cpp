#include "runtime/device/Device.h"

#include "runtime/data/Log.h"
#include "runtime/device/Desktop.h"

namespace rt {

namespace {

class NoPushNotifications : public devices::PushNotifications {
public:
    bool supported() const override { return false; }
    void requestToken(const std::string&) override { dispatch(TOKEN_REFUSED); }
};

class NoNativeModule : public devices::NativeModule {
public:
    explicit NoNativeModule(std::string name) : name_(std::move(name)) {}
    bool supported() const override { return false; }
    Value call(const std::string& function, const Value&) override {
        log::info("{} is not supported here: {}", name_, function);
        return {};
    }

private:
    std::string name_;
};

// Returns the objects through which the game uses the features of a desktop computer. Some features exist only on phones, such as
// push notifications and the app store. For these features, the objects only say that the feature is not supported.
Device desktopDevice() {
    const auto none = [](const char* name) { return std::make_shared<NoNativeModule>(name); };
    return {
        .info = desktop::deviceInfo(),
        .systemServices = desktop::systemServices(),
        .webView = desktop::webView(),
        .notifications = desktop::notifications(),
        .pushNotifications = std::make_shared<NoPushNotifications>(),
        .billing = none("Store billing"),
        .socialNetwork = none("The social module"),
        .gameServices = none("Game services"),
        .referrer = none("The install referrer"),
        .adAttribution = none("Attribution"),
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

void closeAlertsAndNotifications() {
    if (!replacementDevice && !realDevice) return;
    device().systemServices->closeAlerts();
    device().notifications->cancelAll();
    realDevice.reset();
}

} // namespace rt
