#include "social/networks/RestQueue.h"

#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "runtime/net/Address.h"
#include "runtime/net/Http.h"

#include <algorithm>

namespace hollyfen {
namespace {

using rt::Value;

constexpr double timeout = 15'000; // a request fails if no data arrives for this number of milliseconds

RestAnswer failure(RestAnswer::Kind kind, const std::string& why) {
    return {kind, Value::record({{"error", Value::record({{"error_msg", why}})}})};
}

RestAnswer answerOf(const rt::HttpResult& result) {
    if (const auto value = rt::json::parse(result.body)) return {result.ok ? RestAnswer::Good : RestAnswer::Refused, *value};
    return result.ok ? failure(RestAnswer::Broken, "the response is not JSON") : failure(RestAnswer::Lost, result.error);
}

} // namespace

Value RestAnswer::told() const { return value["error"].isRecord() ? value["error"] : value; }
bool RestAnswer::hasErrorCode() const { return told()["error_code"].integer() != 0; }

std::string RestAnswer::error() const {
    return told()["error_code"].text("-") + " " + told()["error_msg"].text("the response has an unknown format");
}

LoginOutcome RestAnswer::session(const Value& profiles, const std::vector<int>& ending) const {
    if (kind == Good && !profiles[0]["uid"].text().empty()) return LoginOutcome::Good;
    const bool over = ending.empty() ? hasErrorCode() : std::ranges::count(ending, told()["error_code"].integer()) > 0;
    return over ? LoginOutcome::Refused : LoginOutcome::Silent;
}

RestQueue& RestQueue::instance() {
    static RestQueue queue;
    return queue;
}

void RestQueue::add(std::function<std::string()> address, Done done) {
    calls_.push_back({std::move(address), std::move(done)});
    sendFirst();
}

void RestQueue::resume() {
    held_ = false;
    sendFirst();
}

void RestQueue::dropAll() {
    rt::http().cancel(request_);
    rt::timers().cancel(refusal_);
    while (!calls_.empty()) {
        // The callback of a cancelled call may add new calls. Do not send these new calls, because this loop must cancel them
        // too.
        hold();
        answerFirst(failure(RestAnswer::Lost, "cancelled, because a login has started"));
    }
    resume();
}

void RestQueue::sendFirst() {
    if (held_ || calls_.empty() || request_ != 0 || refusal_ != 0) return;
    const std::string url = calls_.front().address();
    if (!rt::Address(url).isSecure()) {
        refusal_ = rt::timers().after(0, this, [this] { answerFirst(failure(RestAnswer::Lost, "the address is not https")); });
        return;
    }
    // `once` prevents retries. A retry could publish the same post or send the same message again.
    request_ = rt::http().send({.url = url, .idleTimeout = timeout, .once = true}, this,
                               [this](const rt::HttpResult& result) { answerFirst(answerOf(result)); });
}

void RestQueue::answerFirst(const RestAnswer& answer) {
    const Done done = std::move(calls_.front().done);
    calls_.pop_front();
    request_ = refusal_ = 0;
    if (answer.kind != RestAnswer::Good) Log::w("[RestQueue] a call has failed ::", answer.error());
    rt::guarded("answer of the social network", [&] { done(answer); });
    sendFirst();
}

} // namespace hollyfen
