#pragma once

#include "runtime/data/Event.h"
#include "runtime/data/Value.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace rt {

// One small interface for each native feature of a device. Each interface has an implementation for desktop computers and a fake
// for tests (device/Scripted.h).
namespace devices {

struct Screen {
    int width = 0, height = 0; // size of the whole screen in pixels
    double dpi = 0;            // pixel density; 0: unknown
};
enum class Orientation { Unknown, Upright, RotatedRight, RotatedLeft, UpsideDown, Flat };

class DeviceInfo {
public:
    virtual ~DeviceInfo() = default;
    virtual Screen screen() const = 0;
    virtual bool hasAccelerometer() const = 0; // true if the device has an accelerometer, so that deviceOrientation() works
    virtual Orientation deviceOrientation() const = 0;
    virtual Orientation screenOrientation() const = 0;
    virtual void rotateScreen(Orientation orientation) = 0;
    // The system calls `notice` before it rotates the screen. If `notice` returns true, the screen is not rotated.
    virtual void addScreenRotationListener(CallbackOwner* owner, std::function<bool()> notice) = 0;
    virtual std::string language() const = 0;        // two-letter code, such as "en" or "ru"
    virtual std::string operatingSystem() const = 0; // name and version of the operating system
    virtual std::string model() const = 0;
    // An id that stays the same until the operating system is reinstalled. Other programs can find out this id, so do not use it
    // as a password.
    virtual std::string deviceId() const = 0;
    virtual std::string hardwareId() const = 0; // serial number from the manufacturer, such as a phone's IMEI; empty: none
    // List of records with `name`, `active` and `hardwareAddress`, for example "0A:1B:2C:3D:4E:5F". `hardwareAddress` may be
    // missing.
    virtual Value networkInterfaces() const = 0;
};

// Services of the operating system: links, e-mail, alerts and memory.
class SystemServices {
public:
    virtual ~SystemServices() = default;
    virtual bool openLink(const std::string& url) = 0; // http, https and mailto only; false: the link was not opened
    // Opens a new e-mail in the player's mail program. Returns false if the mail program cannot be started.
    virtual bool composeEmail(const std::string& to, const std::string& subject, const std::string& body,
                              const std::vector<std::string>& attachments = {}) = 0;
    // Shows a message box. When the player has pressed a button, a later game step calls `answered` with the button's index.
    virtual void showAlert(const std::string& title, const std::string& message, const std::vector<std::string>& buttons,
                           CallbackOwner* owner, std::function<void(int button)> answered) = 0;
    virtual std::vector<std::string> alertButtons() const = 0; // labels of the topmost alert's buttons; empty: no alert is open
    virtual bool pressAlertButton(int button) = 0;             // for tests: presses a button of the topmost alert
    virtual void closeAlerts() = 0;                            // closes all alerts without calling `answered`
    virtual void releaseUnusedMemory() = 0;                    // returns unused memory to the operating system
};

// Shows web pages over the game. If the program hollyfen-web is not installed, pages open in the player's browser.
class WebView : public EventDispatcher {
public:
    // Sent before a page is loaded. data: URL of the page. A listener can prevent loading with Event::stop().
    static constexpr const char* LOCATION_CHANGING = "locationChanging";
    static constexpr const char* LOCATION_CHANGE = "locationChange"; // data: URL of the new page
    static constexpr const char* COMPLETE = "complete";              // the page has finished loading
    static constexpr const char* ERROR = "error";                    // data: error message
    static constexpr const char* FOCUS_IN = "focusIn";
    static constexpr const char* FOCUS_OUT = "focusOut";
    virtual bool supported() const = 0;
    virtual bool isEmbedded() const { return true; } // true: pages appear over the game; false: in the player's browser
    virtual void show(int x, int y, int width, int height) = 0;
    virtual void hide() = 0; // also deletes the history and cookies
    virtual void load(const std::string& url) = 0;
    virtual void stop() = 0;
    virtual void goBack() = 0;
    virtual bool canGoBack() const = 0;
    virtual std::string currentUrl() const = 0;
};

class Notifications : public EventDispatcher {
public:
    // Sent when the player has clicked on a notification and the game window has come to the front. data: record with the
    // notification's `id` and `message`.
    static constexpr const char* OPENED = "opened";
    virtual bool supported() const = 0;
    // `atSeconds` is a time as returned by wallClock(). `repeatSeconds` is the interval between repetitions; 0: none. Replaces a
    // scheduled notification with the same id.
    virtual void schedule(int id, double atSeconds, const std::string& title, const std::string& message,
                          double repeatSeconds = 0) = 0;
    virtual void cancelAll() = 0;
};

// Push notifications. If a click on a notification has started the game, OPENED is sent after the first call of `requestToken`.
// Links in notifications are passed to App::handleLaunch.
class PushNotifications : public EventDispatcher {
public:
    // Sent after `requestToken`. data: the token, a text with which a server can send notifications to this device.
    static constexpr const char* TOKEN_RECEIVED = "token";
    // Sent after `requestToken` if there is no token, for example because the player does not allow notifications.
    static constexpr const char* TOKEN_REFUSED = "refused";
    static constexpr const char* OPENED = "opened"; // the player has clicked on a notification; data: record with its `id`
    virtual bool supported() const = 0;
    virtual void requestToken(const std::string& sender) = 0; // requests a notification token; call it again if none arrives
};

// A native module whose functions are called by name, for example store billing. Results that are not available immediately are
// sent later as events.
class NativeModule : public EventDispatcher {
public:
    virtual bool supported() const = 0;
    virtual Value call(const std::string& function, const Value& arguments = {}) = 0;
};

} // namespace devices

struct Device {
    std::shared_ptr<devices::DeviceInfo> info;
    std::shared_ptr<devices::SystemServices> systemServices;
    std::shared_ptr<devices::WebView> webView;
    std::shared_ptr<devices::Notifications> notifications;
    std::shared_ptr<devices::PushNotifications> pushNotifications;
    std::shared_ptr<devices::NativeModule> billing, socialNetwork, gameServices, referrer, adAttribution;
};

// Returns the objects through which the game uses the features of this computer, such as alerts and notifications.
Device& device();
void replaceDevice(std::optional<Device> with); // for tests: device() then returns `with`; nullopt: the real features again
void closeAlertsAndNotifications();             // closes all alerts and cancels scheduled notifications

} // namespace rt
