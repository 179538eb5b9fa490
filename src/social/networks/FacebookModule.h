#pragma once

#include "base/OwnedCallback.h"
#include "runtime/data/Event.h"
#include "runtime/device/Device.h"

#include <deque>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace hollyfen {

// The device's Facebook module is `rt::device().socialNetwork`. Its functions get a list of arguments and send these events:
//
// init(application id), logAppEvent(name, parameters)                 none
// isAuthenticated(), isPermissionGranted(name)                        none; they return true or false
// login(permissions)                                                  logged_in, login_canceled, login_failed
// logout()                                                            logged_out
// requestPermissions(permissions), refreshPermissions()               permissions_updated, permissions_failed
// graphRequest(path, method, parameters)                              graph_response, graph_failed
// showFeedDialog(name, caption, message, description, link, picture)  dialog_finished, dialog_canceled, dialog_failed
// showRequestDialog(message, title, "", "", recipients)               dialog_finished, dialog_canceled, dialog_failed
//
// The events have these fields:
// - `path`, `data`: path and response of a graph request
// - `dialog`: "feed" or "request"
// - `to`: ids of the users who have received a request
// - `error`: reason for a failure

// Sends requests to the device's Facebook module. Requests with the same path or kind of dialog are sent one after another,
// because the module does not report to which of them a result belongs. Each callback is called exactly once, asynchronously.
class FacebookModule : public rt::EventDispatcher {
public:
    // Events that this class dispatches. The data of each event is the module's error message, or empty if there is no error.
    static constexpr const char* LOGGED_IN = "logged_in";
    static constexpr const char* LOGGED_OUT = "logged_out";
    static constexpr const char* LOGIN_CANCELED = "login_canceled";
    static constexpr const char* LOGIN_FAILED = "login_failed";
    static constexpr const char* DIALOG_FINISHED = "dialog_finished"; // the player has completed a Facebook dialog

    using UserIds = std::vector<std::string>;
    enum class Outcome { Finished, Canceled, Failed };
    // `UserIds`: the users who have received the request; empty for a post.
    using DialogCallback = OwnedCallback<Outcome, const UserIds&>;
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
    // Asks the player for permissions. `done` gets false after an error. Call
    // isPermissionGranted() to find out what the player has answered.
    void requestPermissions(const std::string& permissions, OwnedCallback<bool> done = {});
    // Loads the granted permissions from Facebook again. Does nothing if a refresh is already queued.
    void refreshPermissions();

    // Sends a request to Facebook's Graph API. `answered` gets the response, which is a record. `failed` gets the reason for a
    // failure.
    void graphRequest(const std::string& path, const std::string& method, const rt::Value& parameters,
                      OwnedCallback<const rt::Value&> answered, OwnedCallback<const std::string&> failed);
    void showFeedDialog(const Story& story, DialogCallback done);
    void showRequestDialog(const std::string& message, const std::string& title, const std::string& recipients,
                           DialogCallback done);
    void logAppEvent(const std::string& name, const rt::Value& parameters); // does nothing if the player is not logged in

private:
    using ReportCallback = std::function<void(Outcome outcome, const rt::Value& report)>;
    struct RequestResult {
        Outcome outcome;
        rt::Value data;
    };
    struct Request {
        std::string functionName;
        rt::Value arguments;
        ReportCallback done;
        std::uint64_t timeoutTimer = 0;
        std::optional<RequestResult> possibleResult = {}; // used if no other report arrives in time
    };
    struct RequestQueue {
        std::deque<Request> requests; // the first request has been sent; the others are waiting
        int overdueReports = 0;       // number of earlier requests that have timed out, and whose reports may still arrive
    };

    FacebookModule();
    void addPermissionsRequest(const char* function, const rt::Value& arguments, OwnedCallback<bool> done);
    void showDialog(const char* kind, const char* function, const rt::Value& arguments, DialogCallback done);
    void addRequest(const std::string& name, Request request);
    void sendNextRequest(const std::string& name);
    static bool expectsLateReport(const RequestQueue& queue);
    void onReport(const std::string& name, const RequestResult& report);
    void waitForNextReport(const std::string& name, const RequestResult& resultIfNoneArrives);
    void startTimeout(const std::string& name, double timeout);
    void onTimeout(const std::string& name);
    void acceptReport(const std::string& name, const RequestResult& report);
    void finishRunningRequest(const std::string& name, const RequestResult& report);

    const std::shared_ptr<rt::devices::NativeModule> module_;
    // The queues of requests. The key is the path in the Graph API, the kind of dialog, or "permissions".
    std::map<std::string, RequestQueue> queues_;
};

} // namespace hollyfen
