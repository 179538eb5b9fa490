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

// Sends requests to the device's Facebook module and passes each result to the right caller. The module reports every result to
// all listeners, and identifies a request only by its graph path or kind of dialog. Requests with the same path or kind are
// therefore sent one after another. Each callback is called exactly once, and never before the request function has returned.
// Requests that need no input from the player fail if the module does not respond in time.
//
// The module, `rt::device().social`, has these functions. Their arguments are passed as a list. Results are return values or
// events:
// - init(application id), logAppEvent(name, parameters): no result.
// - isAuthenticated(), isPermissionGranted(name): return true or false.
// - login(permissions): "logged_in", "login_canceled" or "login_failed".
// - logout(): "logged_out".
// - requestPermissions(permissions), refreshPermissions(): "permissions_updated" or "permissions_failed".
// - graphRequest(path, method, parameters): "graph_response" with `path` and `data`, or "graph_failed" with `path`.
// - showFeedDialog(name, caption, message, description, link, picture): "dialog_finished", "dialog_canceled" or "dialog_failed",
//   with "feed" in `dialog`.
// - showRequestDialog(message, title, "", "", recipients): the same events, with "request" in `dialog` and the ids of the reached
//   users in `to`.
// Events that report a failure contain the reason in `error`.
class FacebookModule : public rt::Dispatcher {
public:
    // Events of the login. Their data is the module's error message, or empty.
    static constexpr const char* LOGGED_IN = "logged_in";
    static constexpr const char* LOGGED_OUT = "logged_out";
    static constexpr const char* LOGIN_CANCELED = "login_canceled";
    static constexpr const char* LOGIN_FAILED = "login_failed";
    static constexpr const char* DIALOG_FINISHED = "dialog_finished"; // a dialog of any kind has finished

    using Ids = std::vector<std::string>;
    enum class Outcome { Finished, Canceled, Failed };
    using DialogCall = OwnedCall<Outcome, const Ids&>; // `Ids`: the users who were reached by a request
    struct Story {
        std::string name, caption, message, description, link, picture;
    };

    static FacebookModule& instance();

    bool isSupported() const { return module_->supported(); }
    void init(const std::string& appId);
    bool isAuthenticated() const;
    void login(const std::string& permissions); // separated by commas
    void logout();

    bool isPermissionGranted(std::string_view name) const;
    // `done` gets true if the module has updated the permissions. Call isPermissionGranted() to see which ones are granted.
    void requestPermissions(const std::string& permissions, OwnedCall<bool> done = {});
    void refreshPermissions(); // does nothing if a refresh is already queued, because refreshes delay the player's own requests

    // `answered` gets the response as a record, `failed` gets the reason.
    void graphRequest(const std::string& path, const std::string& method, const rt::Value& parameters,
                      OwnedCall<const rt::Value&> answered, OwnedCall<const std::string&> failed);
    void showFeedDialog(const Story& story, DialogCall done);
    void showRequestDialog(const std::string& message, const std::string& title, const std::string& recipients, DialogCall done);
    void logAppEvent(const std::string& name, const rt::Value& parameters); // does nothing if nobody is logged in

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
        std::optional<Report> doubtful = {}; // a report that may belong to an earlier request
    };
    struct Line {
        std::deque<Request> requests; // the first request is running
        int late = 0;                 // number of timed-out requests whose results may still arrive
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
    std::map<std::string, Line> waiting_; // by graph path or kind of dialog; all permission requests share one name
};

} // namespace hollyfen
