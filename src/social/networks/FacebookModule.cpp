#include "social/networks/FacebookModule.h"

#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"

#include <algorithm>

namespace hollyfen {
namespace {

using rt::Value;
using Outcome = FacebookModule::Outcome;

constexpr const char *graphApiRequestName = "graphRequest", *permissionRefreshName = "refreshPermissions";
constexpr const char* permissionsQueueName = "permissions";
constexpr double responseTimeout = 30'000; // time limit for a response in milliseconds; dialogs have no time limit

// An event with which the device's Facebook module reports the result of a request.
struct ResultEvent {
    const char* type;
    const char* queueNameKey; // field of the event that contains the name of the request's queue; null: the queue "permissions"
    Outcome outcome;
};
constexpr ResultEvent resultEvents[] = {
    {"graph_response", "path", Outcome::Finished},    {"graph_failed", "path", Outcome::Failed},
    {"dialog_finished", "dialog", Outcome::Finished}, {"dialog_canceled", "dialog", Outcome::Canceled},
    {"dialog_failed", "dialog", Outcome::Failed},     {"permissions_updated", nullptr, Outcome::Finished},
    {"permissions_failed", nullptr, Outcome::Failed},
};

// Requests of the same kind wait in a queue. Returns the name of the queue to which an event belongs.
std::string queueNameOf(const ResultEvent& event, const Value& eventData) {
    return event.queueNameKey ? eventData[std::string_view(event.queueNameKey)].text() : permissionsQueueName;
}

} // namespace

FacebookModule& FacebookModule::instance() {
    static std::unique_ptr<FacebookModule> only;
    if (!only || only->module_ != rt::device().socialNetwork) only.reset(new FacebookModule);
    return *only;
}

FacebookModule::FacebookModule() : module_(rt::device().socialNetwork) {
    for (const char* type : {LOGGED_IN, LOGGED_OUT, LOGIN_CANCELED, LOGIN_FAILED, DIALOG_FINISHED})
        module_->on(type, this, [this](rt::Event& event) { dispatch(event.type, event.data["error"].text()); });
    for (const ResultEvent& result : resultEvents) // an event for each possible result of a request
        module_->on(result.type, this, [this, result](rt::Event& event) {
            onReport(queueNameOf(result, event.data), {result.outcome, event.data});
        });
}

// -- the session

void FacebookModule::init(const std::string& appId) { module_->call("init", Value::list({appId})); }
bool FacebookModule::isAuthenticated() const { return isSupported() && module_->call("isAuthenticated").boolean(); }
void FacebookModule::login(const std::string& permissions) { module_->call("login", Value::list({permissions})); }
void FacebookModule::logout() { module_->call("logout"); }

bool FacebookModule::isPermissionGranted(std::string_view name) const {
    return isAuthenticated() && module_->call("isPermissionGranted", Value::list({name})).boolean();
}

void FacebookModule::requestPermissions(const std::string& permissions, OwnedCallback<bool> done) {
    addPermissionsRequest("requestPermissions", Value::list({permissions}), std::move(done));
}

void FacebookModule::refreshPermissions() {
    const std::deque<Request>& requests = queues_[permissionsQueueName].requests;
    const bool isAlreadyQueued = std::ranges::count(requests, permissionRefreshName, &Request::functionName) > 0;
    if (isAlreadyQueued) return;
    addPermissionsRequest(permissionRefreshName, Value::list(), [](bool done) {
        Log::i(done ? "FaceBook permission update!" : "FaceBook permission update failed! ");
    });
}

void FacebookModule::addPermissionsRequest(const char* function, const Value& arguments, OwnedCallback<bool> done) {
    const auto onResult = [function, done](Outcome outcome, const Value& report) {
        if (outcome != Outcome::Finished) Log::w("[FacebookModule]", function, report["error"].text());
        done(outcome == Outcome::Finished);
    };
    addRequest(permissionsQueueName, {function, arguments, onResult});
}

void FacebookModule::logAppEvent(const std::string& name, const Value& parameters) {
    if (isAuthenticated()) module_->call("logAppEvent", Value::list({name, parameters}));
}

// -- requests

// Sends a request to Facebook, for example for the list of the player's friends. `path` says what is requested, such as
// "/me/friends". `answered` gets Facebook's response. If the request fails, `failed` gets the reason.
void FacebookModule::graphRequest(const std::string& path, const std::string& method, const Value& parameters,
                                  OwnedCallback<const Value&> answered, OwnedCallback<const std::string&> failed) {
    // Called when the device's Facebook module has reported the result. The report can still contain an error from Facebook.
    const auto onResult = [answered, failed](Outcome outcome, const Value& report) {
        const Value answer = report["data"];
        if (outcome != Outcome::Finished) return failed(report["error"].text());
        if (!answer.isRecord()) return failed("the response is not a record");
        if (answer.has("error")) return failed(answer["error"]["message"].text());
        answered(answer);
    };

    // Add the request to the queue for this path. The requests of a queue are sent one after another.
    addRequest(path, {graphApiRequestName, Value::list({path, method, parameters}), onResult});
}

void FacebookModule::showFeedDialog(const Story& story, DialogCallback done) {
    showDialog("feed", "showFeedDialog",
               Value::list({story.name, story.caption, story.message, story.description, story.link, story.picture}),
               std::move(done));
}

void FacebookModule::showRequestDialog(const std::string& message, const std::string& title, const std::string& recipients,
                                       DialogCallback done) {
    const char* const unused = ""; // the module's third and fourth arguments
    showDialog("request", "showRequestDialog", Value::list({message, title, unused, unused, recipients}), std::move(done));
}

// Opens a Facebook dialog in which the player publishes a post (`kind` is "feed") or sends a request to friends (`kind` is
// "request"). `function` is the function of the device's Facebook module that opens the dialog. `done` is called when the dialog
// has closed.
void FacebookModule::showDialog(const char* kind, const char* function, const Value& arguments, DialogCallback done) {
    // Called when the dialog has closed. Tells `done` which friends have received the request. For a post, this list is empty.
    const auto onResult = [done](Outcome outcome, const Value& report) {
        const Value recipients = report["to"];
        UserIds reached;
        for (const Value& id : recipients.items()) reached.push_back(id.text());
        done(outcome, reached);
    };

    // Add the dialog to the queue for this kind. The dialogs of a queue are opened one after another.
    addRequest(kind, {function, arguments, onResult});
}

void FacebookModule::addRequest(const std::string& name, Request request) {
    std::deque<Request>& requests = queues_[name].requests;
    requests.push_back(std::move(request));
    if (requests.size() == 1) sendNextRequest(name);
}

void FacebookModule::sendNextRequest(const std::string& name) {
    const Request& request = queues_[name].requests.front();
    if (!isSupported()) return startTimeout(name, 0); // the request fails, but not before this function has returned
    // Dialogs wait for the player, so they have no time limit.
    const bool waitsForPlayer = request.functionName != graphApiRequestName && request.functionName != permissionRefreshName;
    if (!waitsForPlayer) startTimeout(name, responseTimeout);
    module_->call(std::string(request.functionName), Value(request.arguments));
}

// Starts the time limit for the current request, unless it has started already.
void FacebookModule::startTimeout(const std::string& name, double timeout) {
    std::uint64_t& timer = queues_[name].requests.front().timeoutTimer;
    const bool isRunning = timer != 0;
    if (!isRunning) timer = rt::timers().afterMilliseconds(timeout, this, [this, name] { onTimeout(name); });
}

// Returns true if the next report probably belongs to an earlier request, which has timed out.
bool FacebookModule::expectsLateReport(const RequestQueue& queue) {
    const bool isRefreshRunning = !queue.requests.empty() && queue.requests.front().functionName == permissionRefreshName;
    return queue.overdueReports > 0 && !isRefreshRunning; // the result of a refresh is only logged
}

// Called when the device's Facebook module has reported the result of a request. `name`: name of the request's queue
void FacebookModule::onReport(const std::string& name, const RequestResult& report) {
    RequestQueue& queue = queues_[name];
    const bool isRequestRunning = !queue.requests.empty();

    // If an earlier request has timed out, this is probably its late report. So the running request waits for another one.
    if (expectsLateReport(queue)) {
        --queue.overdueReports;
        if (isRequestRunning) waitForNextReport(name, /*resultIfNoneArrives=*/report);
        return;
    }

    // Otherwise, the report belongs to the running request.
    if (isRequestRunning) acceptReport(name, report);
}

// Lets the running request wait for the next report. If none arrives in time, the request ends with `resultIfNoneArrives`.
void FacebookModule::waitForNextReport(const std::string& name, const RequestResult& resultIfNoneArrives) {
    queues_[name].requests.front().possibleResult = resultIfNoneArrives;
    startTimeout(name, responseTimeout);
}

// Called when the time limit of the running request has ended.
void FacebookModule::onTimeout(const std::string& name) {
    RequestQueue& queue = queues_[name];
    const std::optional<RequestResult> possibleResult = queue.requests.front().possibleResult;
    if (possibleResult) return acceptReport(name, *possibleResult);
    if (isSupported()) ++queue.overdueReports; // the report may still arrive
    const Value reason = Value::record({{"error", "the Facebook module has not responded in time"}});
    finishRunningRequest(name, {Outcome::Failed, reason});
}

// Ends the running request with this report. From now on, the game no longer expects reports of earlier requests.
void FacebookModule::acceptReport(const std::string& name, const RequestResult& report) {
    queues_[name].overdueReports = 0;
    finishRunningRequest(name, report);
}

// Called when the first request of a queue has ended. Removes it from the queue, sends the next request, and passes the result to
// the code that has made the request. `name`: name of the queue.
void FacebookModule::finishRunningRequest(const std::string& name, const RequestResult& report) {
    std::deque<Request>& requests = queues_[name].requests;
    Request request = std::move(requests.front());
    rt::timers().cancel(request.timeoutTimer);
    requests.pop_front();

    if (!requests.empty()) sendNextRequest(name);

    // Pass on the result. This must be the last step, because the callback can add new requests to the same queue.
    rt::runGuarded("Facebook's answer", [&] { request.done(report.outcome, report.data); });
}

} // namespace hollyfen
