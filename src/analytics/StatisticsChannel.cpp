#include "analytics/StatisticsChannel.h"

#include "analytics/Collectors.h"
#include "runtime/data/Digest.h"
#include "runtime/data/Utf8.h"

#include <algorithm>

namespace hollyfen {
namespace {

using rt::Value;

constexpr std::size_t maxPostTypeLength = 100, signatureLength = 10;

} // namespace

// Sends an event to the statistics server. `type` is the name of the event, for example "payment". `values` is a record with the
// event's data, for example the price.
void StatisticsChannel::send(const std::string& type, const Value& values) {
    if (endpoint.empty()) return; // no server is set

    // Add the ids of the game and the player. A "request" event already contains the player's id in the field `user_from_`.
    Value fields = Value::record();
    if (!appKey.empty()) fields.set("app_key", appKey);
    if (!userId.empty() && type != "request") fields.set("user_", userId);

    // Add the event's name and data. Leave out negative numbers, because callers pass -1 for an unknown number.
    fields.set("event", type);
    for (const auto& [name, value] : values.members()) {
        const bool isKnown = value.exists() && value.number() >= 0; // true for a word, because its number() is 0
        if (isKnown) fields.set(name, value);
    }

    // Sign the event. This must come last, because the signature covers all other fields.
    if (!secret.empty()) fields.set("sig", signature(fields));

    // Send the event now, or when the earlier events in the queue have been sent.
    requestQueue_.push_back(collectors::createRequest(endpoint, fields));
    if (requestQueue_.size() == 1) sendFirstInQueue();
}

void StatisticsChannel::sendRequest(const std::string& fromUser, const std::string& toUsers) {
    send("request", Value::record({{"user_from_", fromUser}, {"user_to_", toUsers}}));
}

void StatisticsChannel::sendSocialPostEvent(const std::string& type) {
    send("post", Value::record({{"type", rt::utf8::substring(type, 0, maxPostTypeLength)}}));
}

void StatisticsChannel::sendMissionEvent(std::string_view type, int level, int completion) {
    send("mission", Value::record({{"event_type", type}, {"mission", level}, {"complete", completion}}));
}

void StatisticsChannel::sendCustomEvent(std::string_view type, int value, std::string_view extra) {
    if (value == -1) value = ++lastCustomEventNumber_;
    send("custom", Value::record({{"type", type}, {"add", extra}, {"sort", value}}));
}

// Returns the signature of an event: the beginning of a hash of all values and the secret. The server calculates the same hash to
// check the event.
std::string StatisticsChannel::signature(const Value& fields) const {
    // Write each field as "name=value", and sort these texts.
    std::vector<std::string> pairs;
    for (const auto& [name, value] : fields.members()) pairs.push_back(name + '=' + collectors::toQueryText(value));
    std::ranges::sort(pairs);

    // Join the values without their names. For example, "event=post" and "type=win" become "postwin".
    std::string text;
    for (const std::string& pair : pairs) {
        // If a value contains an equals sign, use only the part before this sign, because the server does the same.
        const std::size_t from = pair.find('=') + 1;
        text += pair.substr(from, pair.find('=', from) - from);
    }

    return rt::md5(text + secret).substr(0, signatureLength);
}

void StatisticsChannel::sendFirstInQueue() {
    if (onSend) onSend();
    rt::http().send(requestQueue_.front(), this, [this](const rt::HttpResult& result) {
        requestQueue_.pop_front();
        if (!requestQueue_.empty()) sendFirstInQueue();
        if (onResult) onResult(result);
    });
}

} // namespace hollyfen
