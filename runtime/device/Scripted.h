#pragma once

#include "runtime/device/Device.h"

#include <map>

// Fake device interfaces for tests and the test driver. Tests set what the fakes return, and read which calls the game has made.
namespace rt::scripted {

struct DeviceInfo : devices::DeviceInfo {
    devices::Screen screenSize{1080, 1920, 420};
    bool accelerometer = false;
    devices::Orientation orientationOfDevice = devices::Orientation::Upright, orientationOfScreen = devices::Orientation::Upright;
    std::string languageCode = "en", operatingSystemName = "Linux 6.1", modelName = "Test",
                id = "0123456789abcdef0123456789abcdef01234567", serialNumber;
    Value networkInterfaceList = Value::list();

    devices::Screen screen() const override { return screenSize; }
    bool hasAccelerometer() const override { return accelerometer; }
    devices::Orientation deviceOrientation() const override { return orientationOfDevice; }
    devices::Orientation screenOrientation() const override { return orientationOfScreen; }
    void rotateScreen(devices::Orientation orientation) override { orientationOfScreen = orientation; }
    void addScreenRotationListener(CallbackOwner* owner, std::function<bool()> notice) override;
    std::string language() const override { return languageCode; }
    std::string operatingSystem() const override { return operatingSystemName; }
    std::string model() const override { return modelName; }
    std::string deviceId() const override { return id; }
    std::string hardwareId() const override { return serialNumber; }
    Value networkInterfaces() const override { return networkInterfaceList; }

    // Simulates that the player turns the device. Returns true if the game keeps the screen from rotating.
    bool rotateDevice(devices::Orientation orientation);

private:
    struct RotationListener {
        OwnerRef owner;
        std::function<bool()> preventsRotation;
    };
    std::vector<RotationListener> rotationListeners_;
};

struct SystemServices : devices::SystemServices {
    struct Alert {
        std::string title, message;
        std::vector<std::string> buttons;
        OwnerRef owner;
        std::function<void(int)> onAnswered;
    };
    struct Email {
        std::string to, subject, body;
        std::vector<std::string> attachments;
    };
    std::vector<std::string> openedLinks;
    std::vector<Email> emails;
    std::vector<Alert> alerts; // open alerts; the last alert is on top
    bool canOpenLinks = true;  // false: links and e-mails cannot be opened

    bool openLink(const std::string& url) override;
    bool composeEmail(const std::string& to, const std::string& subject, const std::string& body,
                      const std::vector<std::string>& attachments) override;
    void showAlert(const std::string& title, const std::string& message, const std::vector<std::string>& buttons,
                   CallbackOwner* owner, std::function<void(int button)> answered) override;
    std::vector<std::string> alertButtons() const override;
    bool pressAlertButton(int button) override;
    void closeAlerts() override { alerts.clear(); }
    void releaseUnusedMemory() override {}
};

struct WebView : devices::WebView {
    std::vector<std::string> history;      // the history; the last entry is the current page
    std::vector<std::string> visitedPages; // all pages that were ever visited; hide() does not clear this list
    bool isSupported = true, isShown = false;
    Value playerAnswers = Value::record(); // what the simulated player does on each page; read by `onPageOpened`
    // Called with the address of each new page. The function loads the page as a browser would, and may call openPage() to open
    // the next page.
    std::function<void(const std::string& url)> onPageOpened;

    bool supported() const override { return isSupported; }
    void show(int, int, int, int) override { isShown = true; }
    void hide() override;
    void load(const std::string& url) override { openPage(url); }
    void stop() override {}
    void goBack() override;
    bool canGoBack() const override { return history.size() > 1; }
    std::string currentUrl() const override { return history.empty() ? std::string() : history.back(); }

    void openPage(const std::string& url); // simulates a click on a link, or a redirect
};

struct Notifications : devices::Notifications {
    struct Notification {
        double time = 0;
        std::string title, message;
        double repeatSeconds = 0;
    };
    std::map<int, Notification> scheduled;
    bool isSupported = true;

    bool supported() const override { return isSupported; }
    void schedule(int id, double atSeconds, const std::string& title, const std::string& message, double repeatSeconds) override {
        scheduled[id] = {atSeconds, title, message, repeatSeconds};
    }
    void cancelAll() override { scheduled.clear(); }
    void simulateClick(int id); // simulates a click on the notification with this id
};

// As on a desktop, push notifications are not supported, unless a test sets `isSupported` to true.
struct PushNotifications : devices::PushNotifications {
    bool isSupported = false;
    std::string token;                  // the data of the TOKEN_RECEIVED event after requestToken(); empty: the event is not sent
    std::vector<std::string> senderIds; // the argument `sender` of each call of requestToken()

    bool supported() const override { return isSupported; }
    void requestToken(const std::string& sender) override;
};

struct NativeModule : devices::NativeModule {
    bool isSupported = false;
    std::vector<std::pair<std::string, Value>> calls;
    std::function<Value(const std::string& function, const Value& arguments)> onCall;
    Value presetResults = Value::record(); // key: function name; value: what call() returns instead of the result of `onCall`

    bool supported() const override { return isSupported; }
    Value call(const std::string& function, const Value& arguments) override;
};

// All fake device interfaces. device() returns these fakes as long as this object exists, even if the test restarts the game.
struct FakeDevice {
    std::shared_ptr<DeviceInfo> info = std::make_shared<DeviceInfo>();
    std::shared_ptr<SystemServices> systemServices = std::make_shared<SystemServices>();
    std::shared_ptr<WebView> webView = std::make_shared<WebView>();
    std::shared_ptr<Notifications> notifications = std::make_shared<Notifications>();
    std::shared_ptr<PushNotifications> pushNotifications = std::make_shared<PushNotifications>();
    std::shared_ptr<NativeModule> billing = std::make_shared<NativeModule>(), socialNetwork = std::make_shared<NativeModule>(),
                                  gameServices = std::make_shared<NativeModule>(), referrer = std::make_shared<NativeModule>(),
                                  adAttribution = std::make_shared<NativeModule>();
    FakeDevice();
    ~FakeDevice();
    FakeDevice(const FakeDevice&) = delete;
};

} // namespace rt::scripted
