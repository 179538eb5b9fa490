#include "social/networks/ApiRequestQueue.h"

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

ApiAnswer failure(ApiAnswer::AnswerKind kind, const std::string& why) {
    return {kind, Value::record({{"error", Value::record({{"error_msg", why}})}})};
}

ApiAnswer answerOf(const rt::HttpResult& result) {
    const auto value = rt::json::parse(result.body);
    if (value) return {result.ok ? ApiAnswer::Good : ApiAnswer::Refused, *value};
    if (result.ok) return failure(ApiAnswer::InvalidJson, "the response is not JSON");
    return failure(ApiAnswer::NoAnswer, result.error);
}

} // namespace

Value ApiAnswer::errorRecord() const { return value["error"].isRecord() ? value["error"] : value; }
int ApiAnswer::errorCode() const { return errorRecord()["error_code"].integer(); }

std::string ApiAnswer::errorText() const {
    return errorRecord()["error_code"].text("-") + " " + errorRecord()["error_msg"].text("the response has an unknown format");
}

ApiRequestQueue& ApiRequestQueue::instance() {
    static ApiRequestQueue queue;
    return queue;
}

void ApiRequestQueue::add(std::function<std::string()> makeUrl, AnswerCallback done) {
    requests_.push_back({std::move(makeUrl), std::move(done)});
    sendNextRequest();
}

void ApiRequestQueue::resume() {
    isPaused_ = false;
    sendNextRequest();
}

// Called when a new login to a social network starts. Cancels all requests to social networks, including the running request.
void ApiRequestQueue::cancelAll() {
    // Stop the running request. If sendNextRequest() could not send it, stop the timer that would report this error.
    rt::http().cancel(runningRequest_);
    rt::timers().cancel(errorReportTimer_);

    // Tell each caller that its request has failed. Then send new requests again.
    while (!requests_.empty()) pauseAndFailFirstRequest();
    resume();
}

void ApiRequestQueue::pauseAndFailFirstRequest() {
    pause(); // so that the next request is not sent
    finishRequestAndSendNext(failure(ApiAnswer::NoAnswer, "cancelled, because a login has started"));
}

// Sends the first request of the queue to the social network, unless another request is still running. Called when a request was
// added, when a request has ended, and at the end of a pause.
void ApiRequestQueue::sendNextRequest() {
    if (isPaused_ || isRequestRunning() || requests_.empty()) return;

    // Send nothing to an address without HTTPS. Instead, end the request with an error. Use a timer for this, because callers
    // expect the result only after this function has returned.
    const std::string url = requests_.front().makeUrl();
    if (!rt::ParsedUrl(url).isSecure()) {
        errorReportTimer_ = rt::timers().afterMilliseconds(
            0, this, [this] { finishRequestAndSendNext(failure(ApiAnswer::NoAnswer, "the address is not https")); });
        return;
    }

    // Send the request. Never repeat it automatically, because a second request could publish the same post or send the same
    // message again.
    runningRequest_ = rt::http().send({.url = url, .idleTimeout = idleTimeout, .neverRetry = true}, this,
                                      [this](const rt::HttpResult& result) { finishRequestAndSendNext(answerOf(result)); });
}

void ApiRequestQueue::finishRequestAndSendNext(const ApiAnswer& answer) {
    const AnswerCallback done = std::move(requests_.front().done);
    requests_.pop_front();
    runningRequest_ = errorReportTimer_ = 0; // no request is running now
    if (answer.kind != ApiAnswer::Good) Log::w("[RestQueue] a call has failed ::", answer.errorText());
    rt::runGuarded("answer of the social network", [&] { done(answer); });
    sendNextRequest();
}

} // namespace hollyfen
