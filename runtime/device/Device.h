#pragma once

#include "runtime/data/Event.h"
#include "runtime/data/Value.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace rt {

// One small interface for each native module. Each has a desktop version and a scripted one (device/Scripted.h) for tests. What a
// desktop cannot do answers "not supported", and the game shows it as such.
namespace devices {

struct Screen {
    int width = 0, height = 0; // pixels, full screen
    double dpi = 0;            // 0: the system does not tell
};
enum class Orientation { Unknown, Upright, RotatedRight, RotatedLeft, UpsideDown, Flat };

class Facts {
public:
    virtual ~Facts() = default;
    virtual Screen screen() const = 0;
    virtual bool canTurn() const = 0; // has an accelerometer
    virtual Orientation deviceOrientation() const = 0;
    virtual Orientation screenOrientation() const = 0;
    virtual void turnScreen(Orientation orientation) = 0;
    virtual void onRotationNotice(Owner* owner, std::function<bool()> notice) = 0; // true cancels the system's own rotation
    virtual std::string language() const = 0;                                      // "en", "ru" ...
    virtual std::string system() const = 0;                                        // name and version
    virtual std::string model() const = 0;
    virtual std::string deviceId() const = 0;    // stable for this installation of the system, not secret
    virtual std::string hardwareId() const = 0;  // what the maker gave it (a telephone's IMEI); empty: none
    virtual Value networkInterfaces() const = 0; // list of records: name, active, hardwareAddress ("0A:1B:..", may be missing)
};

class Desk { // what lies outside the game's window
public:
    virtual ~Desk() = default;
    virtual bool openLink(const std::string& url) = 0; // http, https and mailto only; false when nothing opened
    virtual bool openLetter(const std::string& to, const std::string& subject, const std::string& body,
                            const std::vector<std::string>& attachments = {}) = 0;
    // The answer comes in a later frame with the index of the button, -1 when it was closed.
    virtual void alert(const std::string& title, const std::string& message, const std::vector<std::string>& buttons,
                       Owner* owner, std::function<void(int button)> answered) = 0;
    virtual std::vector<std::string> alertButtons() const = 0; // of the alert on top; empty: none is shown
    virtual bool answerAlert(int button) = 0;                  // presses one for the player
    virtual void closeAlerts() = 0;                            // all, without an answer
    virtual void collectGarbage() = 0;
};

// What a showing has seen goes with hide(). A desktop without the view's program opens the pages in the system's browser.
class WebView : public Dispatcher {
public:
    static constexpr const char* LOCATION_CHANGING = "locationChanging"; // data: url; Event::stop() refuses it
    static constexpr const char* LOCATION_CHANGE = "locationChange";     // data: url
    static constexpr const char* COMPLETE = "complete";
    static constexpr const char* ERROR = "error"; // data: text
    static constexpr const char* FOCUS_IN = "focusIn";
    static constexpr const char* FOCUS_OUT = "focusOut";
    virtual bool supported() const = 0;
    virtual bool inside() const { return true; } // shows pages over the game; else they open outside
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
    static constexpr const char* OPENED = "opened"; // the game came to the front through one; data: record with id, message
    virtual bool supported() const = 0;
    // `atSeconds` as wallClock() counts. One under the same id is replaced.
    virtual void schedule(int id, double atSeconds, const std::string& title, const std::string& message,
                          double repeatSeconds = 0) = 0;
    virtual void cancelAll() = 0;
};

// Nobody listens before the first `enroll`, so the notification that has started the game is reported after it. A link that came
// with it goes to App::invoke.
class Push : public Dispatcher {
public:
    static constexpr const char* TOKEN = "token"; // data: text
    static constexpr const char* REFUSED = "refused";
    static constexpr const char* OPENED = "opened"; // data: record with the notification's `id`
    virtual bool supported() const = 0;
    virtual void enroll(const std::string& sender) = 0; // at the start, and again while the game has no token
};

// Store billing, the social module, game services, install referrer and attribution: called by function name with arguments,
// answering through events of the function's choosing.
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

Device& device();                               // the desktop's, or what stands in for it
void replaceDevice(std::optional<Device> with); // none: the desktop's again
void endDevice();                               // closes alerts and drops planned notices

} // namespace rt
