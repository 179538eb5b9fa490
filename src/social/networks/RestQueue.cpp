#include "social/networks/RestQueue.h"

#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "runtime/net/Http.h"
#include "runtime/net/ParsedUrl.h"

namespace hollyfen {
namespace {

using rt::Value;

constexpr double idleTimeout = 15'000; // a request fails if no data arrives for this number of milliseconds

RestAnswer failure(RestAnswer::Kind kind, const std::string& why) {
    return {kind, Value::record({{"error", Value::record({{"error_msg", why}})}})};
}

RestAnswer answerOf(const rt::HttpResult& result) {
    const auto value = rt::json::parse(result.body);
    if (value) return {result.ok ? RestAnswer::Good : RestAnswer::Refused, *value};
    if (result.ok) return failure(RestAnswer::InvalidJson, "the response is not JSON");
    return failure(RestAnswer::NoAnswer, result.error);
}

} // namespace

Value RestAnswer::errorRecord() const { return value["error"].isRecord() ? value["error"] : value; }
int RestAnswer::errorCode() const { return errorRecord()["error_code"].integer(); }

std::string RestAnswer::errorText() const {
    return errorRecord()["error_code"].text("-") + " " + errorRecord()["error_msg"].text("the response has an unknown format");
}

RestQueue& RestQueue::instance() {
    static RestQueue queue;
    return queue;
}

void RestQueue::add(std::function<std::string()> makeUrl, AnswerCallback done) {
    calls_.push_back({std::move(makeUrl), std::move(done)});
    sendFirstCall();
}

void RestQueue::resume() {
    isPaused_ = false;
    sendFirstCall();
}

void RestQueue::cancelAll() {
    rt::http().cancel(runningRequest_);
    rt::timers().cancel(insecureUrlTimer_);
    while (!calls_.empty()) {
        // The callback of a cancelled call may add new calls. Do not send these new calls, because this loop must cancel them
        // too.
        pause();
        finishFirstCall(failure(RestAnswer::NoAnswer, "cancelled, because a login has started"));
    }
    resume();
}

void RestQueue::sendFirstCall() {
    const bool isCallRunning = runningRequest_ != 0 || insecureUrlTimer_ != 0;
    if (isPaused_ || isCallRunning || calls_.empty()) return;
    const std::string url = calls_.front().makeUrl();
    if (!rt::ParsedUrl(url).isSecure()) {
        // Like the failure of a real request, report this failure only after the caller has returned. finishFirstCall() also sets
        // `insecureUrlTimer_` back to 0.
        insecureUrlTimer_ = rt::timers().afterMilliseconds(
            0, this, [this] { finishFirstCall(failure(RestAnswer::NoAnswer, "the address is not https")); });
        return;
    }
    // `neverRetry` prevents retries. A retry could publish the same post or send the same message again.
    runningRequest_ = rt::http().send({.url = url, .idleTimeout = idleTimeout, .neverRetry = true}, this,
                                      [this](const rt::HttpResult& result) { finishFirstCall(answerOf(result)); });
}

void RestQueue::finishFirstCall(const RestAnswer& answer) {
    const AnswerCallback done = std::move(calls_.front().done);
    calls_.pop_front();
    runningRequest_ = insecureUrlTimer_ = 0;
    if (answer.kind != RestAnswer::Good) Log::w("[RestQueue] a call has failed ::", answer.errorText());
    rt::runGuarded("answer of the social network", [&] { done(answer); });
    sendFirstCall();
}

} // namespace hollyfen
