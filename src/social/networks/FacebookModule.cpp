#include "social/networks/FacebookModule.h"

#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"

namespace hollyfen {
namespace {

using rt::Value;
using Outcome = FacebookModule::Outcome;

constexpr const char* graphFunction = "graphRequest";
constexpr const char* permissionRequests = "permissions";
constexpr double patience = 30'000; // milliseconds for the Graph; over a dialog the player takes as long as he likes

struct Report {
    const char* event;
    const char* member; // of its data, with the name of the request; none: it is about permissions
    Outcome outcome;
};
constexpr Report reports[] = {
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
    for (const Report& report : reports)
        module_->on(report.event, this, [this, report](rt::Event& event) {
            const std::string name = report.member ? event.data[std::string_view(report.member)].text() : permissionRequests;
            finishFirst(name, report.outcome, event.data);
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

void FacebookModule::refreshPermissions(OwnedCall<bool> done) {
    askForPermissions("refreshPermissions", Value::list(), std::move(done));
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
                   if (!answer.isRecord()) return failed("the answer is no record");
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
    waiting_[name].push_back(std::move(request));
    if (waiting_[name].size() == 1) sendFirst(name);
}

void FacebookModule::sendFirst(const std::string& name) {
    Request& request = waiting_[name].front();
    const auto giveUp = [&](double delay, const char* why) {
        request.deadline = rt::timers().after(delay, this, [this, name, why] {
            finishFirst(name, Outcome::Failed, Value::record({{"error", why}}));
        });
    };
    if (!isSupported()) return giveUp(0, "this device has no module for Facebook");
    if (request.function == graphFunction) giveUp(patience, "no answer");
    module_->call(std::string(request.function), Value(request.arguments));
}

void FacebookModule::finishFirst(const std::string& name, Outcome outcome, const Value& report) {
    const auto queue = waiting_.find(name);
    if (queue == waiting_.end()) return;
    Request request = std::move(queue->second.front());
    rt::timers().cancel(request.deadline);
    queue->second.pop_front();
    if (queue->second.empty())
        waiting_.erase(queue);
    else
        sendFirst(name);
    rt::guarded("Facebook's answer", [&] { request.done(outcome, report); });
}

} // namespace hollyfen
