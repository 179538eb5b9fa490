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

// Called when a new login to a social network starts. Cancels all requests to social networks, including the running request.
void RestQueue::cancelAll() {
    // Stop the running request. If sendFirstCall() could not send it, stop the timer that would report this error.
    rt::http().cancel(runningRequest_);
    rt::timers().cancel(errorTimer_);

    // Tell each caller that its request has failed. If a caller then adds a new request, this loop cancels it too. No request is
    // sent in the meantime.
    while (!calls_.empty()) cancelFirstCall();

    resume(); // from now on, requests are sent again
}

// Tells the caller of the first request that this request has failed. Until resume() is called, no other request is sent.
void RestQueue::cancelFirstCall() {
    pause();
    finishFirstCallAndSendNext(failure(RestAnswer::NoAnswer, "cancelled, because a login has started"));
}

// Sends the first request of the queue to the social network, unless another request is still running. Called when a request was
// added, when a request has ended, and at the end of a pause.
void RestQueue::sendFirstCall() {
    if (isPaused_ || isCallRunning() || calls_.empty()) return;

    // Send nothing to an address without HTTPS. Instead, end the call with an error. Use a timer for this, because callers expect
    // the result only after this function has returned.
    const std::string url = calls_.front().makeUrl();
    if (!rt::ParsedUrl(url).isSecure()) {
        errorTimer_ = rt::timers().afterMilliseconds(
            0, this, [this] { finishFirstCallAndSendNext(failure(RestAnswer::NoAnswer, "the address is not https")); });
        return;
    }

    // Send the request. Never repeat it automatically, because a second request could publish the same post or send the same
    // message again.
    runningRequest_ = rt::http().send({.url = url, .idleTimeout = idleTimeout, .neverRetry = true}, this,
                                      [this](const rt::HttpResult& result) { finishFirstCallAndSendNext(answerOf(result)); });
}

void RestQueue::finishFirstCallAndSendNext(const RestAnswer& answer) {
    const AnswerCallback done = std::move(calls_.front().done);
    calls_.pop_front();
    runningRequest_ = errorTimer_ = 0; // no call is running now
    if (answer.kind != RestAnswer::Good) Log::w("[RestQueue] a call has failed ::", answer.errorText());
    rt::runGuarded("answer of the social network", [&] { done(answer); });
    sendFirstCall();
}

} // namespace hollyfen
