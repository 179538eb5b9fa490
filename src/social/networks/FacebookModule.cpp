#include "social/networks/FacebookModule.h"

#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"

#include <algorithm>

namespace hollyfen {
namespace {

using rt::Value;
using Outcome = FacebookModule::Outcome;

constexpr const char *graphFunction = "graphRequest", *refreshFunction = "refreshPermissions";
constexpr const char* permissionRequests = "permissions";
constexpr double timeout = 30'000; // time limit for a response in milliseconds; dialogs have no time limit

struct Kind {
    const char* event;
    const char* member; // field of the event that identifies the request; null: the event belongs to a request for permissions
    Outcome outcome;
};
constexpr Kind reports[] = {
    {"graph_response", "path", Outcome::Finished},    {"graph_failed", "path", Outcome::Failed},
    {"dialog_finished", "dialog", Outcome::Finished}, {"dialog_canceled", "dialog", Outcome::Canceled},
    {"dialog_failed", "dialog", Outcome::Failed},     {"permissions_updated", nullptr, Outcome::Finished},
    {"permissions_failed", nullptr, Outcome::Failed},
};

} // namespace

FacebookModule& FacebookModule::instance() {
    static std::unique_ptr<FacebookModule> only;
    if (!only || only->module_ != rt::device().social) only.reset(new FacebookModule);
    return *only;
}

FacebookModule::FacebookModule() : module_(rt::device().social) {
    for (const char* type : {LOGGED_IN, LOGGED_OUT, LOGIN_CANCELED, LOGIN_FAILED, DIALOG_FINISHED})
        module_->on(type, this, [this](rt::Event& event) { dispatch(event.type, event.data["error"].text()); });
    for (const Kind& kind : reports)
        module_->on(kind.event, this, [this, kind](rt::Event& event) {
            const std::string name = kind.member ? event.data[std::string_view(kind.member)].text() : permissionRequests;
            hear(name, {kind.outcome, event.data});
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

void FacebookModule::requestPermissions(const std::string& permissions, OwnedCall<bool> done) {
    askForPermissions("requestPermissions", Value::list({permissions}), std::move(done));
}

void FacebookModule::refreshPermissions() {
    if (std::ranges::count(waiting_[permissionRequests].requests, refreshFunction, &Request::function) > 0) return;
    askForPermissions(refreshFunction, Value::list(),
                      [](bool done) { Log::i(done ? "FaceBook permission update!" : "FaceBook permission update failed! "); });
}

void FacebookModule::askForPermissions(const char* function, const Value& arguments, OwnedCall<bool> done) {
    ask(permissionRequests, {function, arguments, [function, done](Outcome outcome, const Value& report) {
                                 if (outcome != Outcome::Finished) Log::w("[FacebookModule]", function, report["error"].text());
                                 done(outcome == Outcome::Finished);
                             }});
}

void FacebookModule::logAppEvent(const std::string& name, const Value& parameters) {
    if (isAuthenticated()) module_->call("logAppEvent", Value::list({name, parameters}));
}

// -- requests

void FacebookModule::graphRequest(const std::string& path, const std::string& method, const Value& parameters,
                                  OwnedCall<const Value&> answered, OwnedCall<const std::string&> failed) {
    ask(path, {graphFunction, Value::list({path, method, parameters}), [answered, failed](Outcome outcome, const Value& report) {
                   const Value answer = report["data"];
                   if (outcome != Outcome::Finished) return failed(report["error"].text());
                   if (!answer.isRecord()) return failed("the response is not a record");
                   if (answer.has("error")) return failed(answer["error"]["message"].text());
                   answered(answer);
               }});
}

void FacebookModule::showFeedDialog(const Story& story, DialogCall done) {
    showDialog("feed", "showFeedDialog",
               Value::list({story.name, story.caption, story.message, story.description, story.link, story.picture}),
               std::move(done));
}

void FacebookModule::showRequestDialog(const std::string& message, const std::string& title, const std::string& recipients,
                                       DialogCall done) {
    showDialog("request", "showRequestDialog", Value::list({message, title, "", "", recipients}), std::move(done));
}

void FacebookModule::showDialog(const char* kind, const char* function, const Value& arguments, DialogCall done) {
    ask(kind, {function, arguments, [done](Outcome outcome, const Value& report) {
                   const Value to = report["to"];
                   Ids reached;
                   for (const Value& id : to.items()) reached.push_back(id.text());
                   done(outcome, reached);
               }});
}

void FacebookModule::ask(const std::string& name, Request request) {
    std::deque<Request>& requests = waiting_[name].requests;
    requests.push_back(std::move(request));
    if (requests.size() == 1) sendFirst(name);
}

void FacebookModule::sendFirst(const std::string& name) {
    const Request& request = waiting_[name].requests.front();
    if (!isSupported()) return startTimeout(name, 0);
    if (request.function == graphFunction || request.function == refreshFunction) startTimeout(name, timeout);
    module_->call(std::string(request.function), Value(request.arguments));
}

void FacebookModule::startTimeout(const std::string& name, double timeout) {
    std::uint64_t& deadline = waiting_[name].requests.front().deadline;
    if (deadline == 0) deadline = rt::timers().after(timeout, this, [this, name] { onTimeout(name); });
}

// Handles a result from the device's Facebook module. `name`: the key in `waiting_` of the requests that wait for such a result.
void FacebookModule::hear(const std::string& name, const Report& report) {
    const auto line = waiting_.find(name);
    if (line == waiting_.end()) return;
    auto& [requests, late] = line->second;
    // To refresh the granted permissions, any result about permissions is good enough, even the result of an earlier request.
    if (!requests.empty() && requests.front().function == refreshFunction) late = 0;
    const bool isDoubtful = std::exchange(late, std::max(0, late - 1)) > 0;
    if (requests.empty()) {
        if (late == 0) waiting_.erase(line);
    } else if (isDoubtful) {
        // The result may belong to an earlier request that has timed out. Use this result only if no other result arrives in
        // time.
        requests.front().doubtful = report;
        startTimeout(name, timeout);
    } else {
        finishFirst(name, report);
    }
}

void FacebookModule::onTimeout(const std::string& name) {
    Line& line = waiting_[name];
    const std::optional<Report> doubtful = line.requests.front().doubtful;
    // A doubtful result belongs either to this request or to an earlier request that has timed out. Because no certain result has
    // arrived in time, use the doubtful result for this request. Then no longer wait for results of earlier requests.
    if (doubtful)
        line.late = 0;
    else if (isSupported())
        ++line.late;
    finishFirst(name, doubtful.value_or(
                          Report{Outcome::Failed, Value::record({{"error", "the Facebook module has not responded in time"}})}));
}

void FacebookModule::finishFirst(const std::string& name, const Report& report) {
    Line& line = waiting_[name];
    Request request = std::move(line.requests.front());
    rt::timers().cancel(request.deadline);
    line.requests.pop_front();
    if (!line.requests.empty())
        sendFirst(name);
    else if (line.late == 0)
        waiting_.erase(name);
    rt::guarded("Facebook's answer", [&] { request.done(report.outcome, report.data); });
}

} // namespace hollyfen
