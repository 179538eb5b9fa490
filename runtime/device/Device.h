#pragma once

#include "runtime/data/Event.h"
#include "runtime/data/Value.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace rt {

// One small interface for each native feature of a device. Each has a version for desktop computers and a fake for tests
// (device/Scripted.h). If a device lacks a feature, the interface's `supported()` returns false.
namespace devices {

struct Screen {
    int width = 0, height = 0; // pixels, full screen
    double dpi = 0;            // 0: unknown
};
enum class Orientation { Unknown, Upright, RotatedRight, RotatedLeft, UpsideDown, Flat };

class Facts {
public:
    virtual ~Facts() = default;
    virtual Screen screen() const = 0;
    virtual bool canTurn() const = 0; // true if the device has an accelerometer
    virtual Orientation deviceOrientation() const = 0;
    virtual Orientation screenOrientation() const = 0;
    virtual void turnScreen(Orientation orientation) = 0;
    // Calls `notice` when the system is about to rotate the screen; the function returns true to prevent that.
    virtual void onRotationNotice(Owner* owner, std::function<bool()> notice) = 0;
    virtual std::string language() const = 0; // "en", "ru" ...
    virtual std::string system() const = 0;   // name and version
    virtual std::string model() const = 0;
    virtual std::string deviceId() const = 0;    // stays the same until the operating system is reinstalled; not secret
    virtual std::string hardwareId() const = 0;  // the number given by the manufacturer (a phone's IMEI); empty: none
    virtual Value networkInterfaces() const = 0; // list of records: name, active, hardwareAddress ("0A:1B:..", may be missing)
};

// Services of the operating system: links, e-mail, alerts and memory.
class Desk {
public:
    virtual ~Desk() = default;
    virtual bool openLink(const std::string& url) = 0; // http, https and mailto only; false: the link was not opened
    // Opens a new e-mail in the player's mail program; false: that was not possible.
    virtual bool openLetter(const std::string& to, const std::string& subject, const std::string& body,
                            const std::vector<std::string>& attachments = {}) = 0;
    // Shows a message box. `answered` is called in a later frame with the index of the pressed button.
    virtual void alert(const std::string& title, const std::string& message, const std::vector<std::string>& buttons,
                       Owner* owner, std::function<void(int button)> answered) = 0;
    virtual std::vector<std::string> alertButtons() const = 0; // buttons of the topmost alert; empty: no alert is open
    virtual bool answerAlert(int button) = 0;                  // for tests: presses a button of the topmost alert
    virtual void closeAlerts() = 0;                            // closes all alerts without calling `answered`
    virtual void collectGarbage() = 0;
};

// Shows web pages over the game. hide() also deletes the history and cookies. If the program for this view is missing, pages open
// in the system's browser.
class WebView : public Dispatcher {
public:
    static constexpr const char* LOCATION_CHANGING = "locationChanging"; // data: url; Event::stop() keeps the page from loading
    static constexpr const char* LOCATION_CHANGE = "locationChange";     // data: url
    static constexpr const char* COMPLETE = "complete";
    static constexpr const char* ERROR = "error"; // data: text
    static constexpr const char* FOCUS_IN = "focusIn";
    static constexpr const char* FOCUS_OUT = "focusOut";
    virtual bool supported() const = 0;
    virtual bool inside() const { return true; } // true: pages appear over the game; false: in the system's browser
    virtual void show(int x, int y, int width, int height) = 0;
    virtual void hide() = 0;
    virtual void load(const std::string& url) = 0;
    virtual void stop() = 0;
    virtual void back() = 0;
    virtual bool canGoBack() const = 0;
    virtual std::string location() const = 0;
};

class Notifications : public Dispatcher {
public:
    // The player has clicked a notification, and the game has come to the front. data: record with id, message
    static constexpr const char* OPENED = "opened";
    virtual bool supported() const = 0;
    // `atSeconds` is a time as returned by wallClock(). Replaces a scheduled notification with the same id.
    virtual void schedule(int id, double atSeconds, const std::string& title, const std::string& message,
                          double repeatSeconds = 0) = 0;
    virtual void cancelAll() = 0;
};

// Push notifications. If the player started the game from a notification, OPENED is sent after the first call of `enroll`,
// because no listener exists before. A link in the notification is passed to App::invoke.
class Push : public Dispatcher {
public:
    static constexpr const char* TOKEN = "token"; // data: text
    static constexpr const char* REFUSED = "refused";
    static constexpr const char* OPENED = "opened"; // data: record with the notification's `id`
    virtual bool supported() const = 0;
    virtual void enroll(const std::string& sender) = 0; // requests a token; called at the start, and again until a token arrives
};

// A native module whose functions are called by name: store billing, social networks, game services, install referrer or
// attribution. Results that arrive later are sent as events; each function has its own event types.
class Module : public Dispatcher {
public:
    virtual bool supported() const = 0;
    virtual Value call(const std::string& function, const Value& arguments = {}) = 0;
};

} // namespace devices

struct Device {
    std::shared_ptr<devices::Facts> facts;
    std::shared_ptr<devices::Desk> desk;
    std::shared_ptr<devices::WebView> web;
    std::shared_ptr<devices::Notifications> notifications;
    std::shared_ptr<devices::Push> push;
    std::shared_ptr<devices::Module> billing, social, gameServices, referrer, attribution;
};

Device& device();                               // the desktop's device, or the one set by replaceDevice()
void replaceDevice(std::optional<Device> with); // none: use the desktop's device again
void endDevice();                               // closes all alerts and cancels scheduled notifications

} // namespace rt
