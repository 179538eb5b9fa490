#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Event.h"
#include "runtime/device/Device.h"

#include <deque>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace hollyfen {

// The device's Facebook module. It tells every outcome to all who listen and names only the graph path or the kind of dialog, so
// here requests of one name wait for each other, and each outcome reaches the one who asked: exactly once, never inside the call.
// Requests that the player has no part in are given up when no report comes for a while.
//
// The module, `rt::device().social`, is called by these names with a list of arguments, and reports by events:
// - init, with the application's id; logAppEvent, with a name and parameters: nothing.
// - isAuthenticated; isPermissionGranted, with a name: true or false, at once.
// - login, with permissions: "logged_in", "login_canceled" or "login_failed". logout: "logged_out".
// - requestPermissions, with permissions; refreshPermissions: "permissions_updated" or "permissions_failed".
// - graphRequest, with path, method and parameters: "graph_response" with `path` and `data`, or "graph_failed" with `path`.
// - showFeedDialog, with name, caption, message, description, link and picture; showRequestDialog, with message, title, two empty
//   texts and recipients: "dialog_finished", "dialog_canceled" or "dialog_failed" with `dialog`, which is "feed" or "request".
//   Who was reached by a request stands in `to`.
// What has failed says why in `error`.
class FacebookModule : public rt::Dispatcher {
public:
    // Of the login; the data is the module's message.
    static constexpr const char* LOGGED_IN = "logged_in";
    static constexpr const char* LOGGED_OUT = "logged_out";
    static constexpr const char* LOGIN_CANCELED = "login_canceled";
    static constexpr const char* LOGIN_FAILED = "login_failed";
    static constexpr const char* DIALOG_FINISHED = "dialog_finished"; // any dialog

    using Ids = std::vector<std::string>;
    enum class Outcome { Finished, Canceled, Failed };
    using DialogCall = OwnedCall<Outcome, const Ids&>; // with those whom a request has reached
    struct Story {
        std::string name, caption, message, description, link, picture;
    };

    static FacebookModule& instance();

    bool isSupported() const { return module_->supported(); }
    void init(const std::string& appId);
    bool isAuthenticated() const;
    void login(const std::string& permissions); // joined by commas
    void logout();

    bool isPermissionGranted(std::string_view name) const;
    // True: the module has answered; what is granted then has to be asked.
    void requestPermissions(const std::string& permissions, OwnedCall<bool> done = {});
    void refreshPermissions(); // one at a time: the player's own requests stand behind it

    // `answered` gets a record, `failed` the reason.
    void graphRequest(const std::string& path, const std::string& method, const rt::Value& parameters,
                      OwnedCall<const rt::Value&> answered, OwnedCall<const std::string&> failed);
    void showFeedDialog(const Story& story, DialogCall done);
    void showRequestDialog(const std::string& message, const std::string& title, const std::string& recipients, DialogCall done);
    void logAppEvent(const std::string& name, const rt::Value& parameters); // only while somebody is logged in

private:
    using Done = std::function<void(Outcome outcome, const rt::Value& report)>;
    struct Report {
        Outcome outcome;
        rt::Value data;
    };
    struct Request {
        std::string function;
        rt::Value arguments;
        Done done;
        std::uint64_t deadline = 0;
        std::optional<Report> doubtful = {}; // it may belong to a request before this one
    };
    struct Line {
        std::deque<Request> requests; // the first is under way
        int late = 0;                 // were given up, and may still be reported
    };

    FacebookModule();
    void askForPermissions(const char* function, const rt::Value& arguments, OwnedCall<bool> done);
    void showDialog(const char* kind, const char* function, const rt::Value& arguments, DialogCall done);
    void ask(const std::string& name, Request request);
    void sendFirst(const std::string& name);
    void hear(const std::string& name, const Report& report);
    void limitFirst(const std::string& name, double patience);
    void onLimit(const std::string& name);
    void finishFirst(const std::string& name, const Report& report);

    const std::shared_ptr<rt::devices::Module> module_;
    std::map<std::string, Line> waiting_; // by name
};

} // namespace hollyfen
