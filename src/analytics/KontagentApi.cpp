#include "analytics/KontagentApi.h"

#include "analytics/Collectors.h"
#include "base/Base64.h"
#include "base/log/Log.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Digest.h"
#include "runtime/data/Json.h"
#include "runtime/data/Random.h"
#include "runtime/data/Utf8.h"

#include <cmath>
#include <fmt/format.h>

namespace hollyfen {
namespace {

using rt::Value;

constexpr const char* protocolVersion = "as00";
constexpr int maxPageRequests = 2;

// Sets the parameter `name` in the caller's record, because copies of a Value refer to the same data. Does nothing if `value` is
// absent, an empty text, 0 or false.
void setIfGiven(Value parameters, std::string_view name, const Value& value) {
    if (value.isText() ? !value.text().empty() : value.boolean()) parameters.set(name, value);
}

Value addBase64Data(Value parameters, const Value& options) {
    setIfGiven(parameters, "data", Base64::Encode(options["data"].text()));
    return parameters;
}

Value addEventDetails(Value parameters, const Value& options) {
    for (const std::string number : {"1", "2", "3"}) setIfGiven(parameters, "st" + number, options["subtype" + number]);
    return addBase64Data(parameters, options);
}

// In the messages to the statistics service, "s" is the sender, "r" the recipients and "u" the tag of the player's message.
Value playerMessageParameters(const std::string& sender, const std::string& recipients, const std::string& tag,
                              const Value& options) {
    return addEventDetails(Value::record({{"s", sender}, {"r", recipients}, {"u", tag}}), options);
}

Value responseParameters(const std::string& tag, const std::string& recipient, const Value& options) {
    Value parameters = Value::record({{"r", recipient}, {"u", tag}});
    setIfGiven(parameters, "r", options["recipientUserId"]);
    return addEventDetails(parameters, options);
}

// Splits the name of an advertisement into the three options `subtype1` to `subtype3`. For example, "kad_a_b_c" and
// "ad_kad_a_b_c" become "a", "b" and "c".
Value splitAdvertisementName(const Value& options) {
    std::string rest = options["subtype1"].text();
    if (rest.find("kad") == rest.npos) return options; // not such a name

    // Removes the text before the first underscore from `rest`, and returns this text.
    const auto takeFirstPart = [&rest] {
        const std::size_t end = rest.find('_');
        const std::string part = rest.substr(0, end);
        rest = end == rest.npos ? "" : rest.substr(end + 1);
        return part;
    };

    // Remove the beginning "kad_" or "ad_kad_".
    if (rest.find("ad_kad") != rest.npos) takeFirstPart(); // removes "ad"
    takeFirstPart();                                       // removes "kad"

    // The next two parts and the rest are the subtypes.
    Value newOptions = options.copy();
    newOptions.set("subtype1", takeFirstPart());
    newOptions.set("subtype2", takeFirstPart());
    newOptions.set("subtype3", rest);
    return newOptions;
}

} // namespace

KontagentApi::KontagentApi(std::string key, std::string collector, std::string appStart)
    : apiKey_(std::move(key)), collectorUrl_(collector.empty() || collector.ends_with('/') ? collector : collector + "/"),
      appStartUrl_(std::move(appStart)) {}

// Tells the statistics service what the player has done. `name` is the name of the event. The service has chosen the short names
// of the parameters: "s" is the player, "n" the name, "v" the value and "l" the player's level.
void KontagentApi::trackEvent(StringRef userId, StringRef name, Options options, AcceptedCallback done) {
    Value parameters = Value::record({{"s", userId}, {"n", name}});
    // A value of 0 is left out. But a level of 0 is sent, so the level needs another check.
    setIfGiven(parameters, "v", options["value"]);
    if (options["level"].exists()) parameters.set("l", options["level"]);
    sendMessage("evt", addEventDetails(parameters, options), std::move(done));
}

void KontagentApi::trackPrf(const Value& parameters) { sendMessage("prf", parameters.copy()); }

void KontagentApi::trackPageRequest(StringRef userId) {
    if (pageRequestCount_ == maxPageRequests) return;
    sendMessage("pgr", Value::record({{"s", userId}, {"ts", std::floor(rt::wallClock())}, {"repeat", pageRequestCount_}}));
    ++pageRequestCount_;
}

// Tells the statistics service that the player has installed the game, and which message or advertisement has led them to it. A
// tag is a text that identifies a message or an advertisement.
void KontagentApi::trackApplicationAdded(StringRef userId, Options options, AcceptedCallback done) {
    // Start with the tags that the caller has passed. The service has chosen the short names of the parameters.
    Value parameters = Value::record({{"s", userId}});
    setIfGiven(parameters, "u", options["uniqueTrackingTag"]);       // identifies a message
    setIfGiven(parameters, "su", options["shortUniqueTrackingTag"]); // identifies an advertisement

    // The player may have opened an advertisement or a message since the start of the game. Its tag replaces the caller's tag. If
    // the player has opened both, only the advertisement counts.
    if (!referringAdTag_.empty())
        parameters.set("su", referringAdTag_);
    else if (!referringMessageTag_.empty())
        parameters.set("u", referringMessageTag_);

    sendMessage("apa", addBase64Data(parameters, options), std::move(done));
}

void KontagentApi::trackApplicationRemoved(StringRef userId, Options options) {
    sendMessage("apr", addBase64Data(Value::record({{"s", userId}}), options));
}

void KontagentApi::trackUserInformation(StringRef userId, Options options) {
    Value parameters = Value::record({{"s", userId}});
    setIfGiven(parameters, "b", options["birthYear"]);
    setIfGiven(parameters, "g", options["gender"]);
    setIfGiven(parameters, "lc", rt::utf8::upper(options["country"].text()));
    setIfGiven(parameters, "f", options["friendCount"]);
    sendMessage("cpu", addBase64Data(parameters, options));
}

void KontagentApi::trackRevenue(StringRef userId, int value, Options options) {
    Value parameters = Value::record({{"s", userId}, {"v", value}});
    setIfGiven(parameters, "tu", options["type"]);
    sendMessage("mtu", addEventDetails(parameters, options));
}

void KontagentApi::trackGoalCount(StringRef userId, Options options) {
    Value parameters = Value::record({{"s", userId}});
    for (const std::string number : {"1", "2", "3", "4"}) setIfGiven(parameters, "gc" + number, options["goalCount" + number]);
    sendMessage("gci", addBase64Data(parameters, options));
}

// Tells the statistics service that the player has received a reward, because they have opened the game through a link.
// - days: number of days for which the player had not played
// - n, slice: parameters of the link, which are only passed on
void KontagentApi::trackRMK(StringRef userId, StringRef rewardId, StringRef rewardDesc, int level, int days, StringRef n,
                            StringRef slice) {
    sendMessage("rmk", Value::record({{"s", userId},
                                      {"reward_id", rewardId},
                                      {"reward_desc", rewardDesc},
                                      {"l", level},
                                      {"d", days},
                                      {"n", n},
                                      {"slice", slice}}));
}

void KontagentApi::trackInviteSent(StringRef senderId, StringRef recipients, StringRef tag, Options options) {
    sendMessage("ins", playerMessageParameters(senderId, recipients, tag, options));
}

void KontagentApi::trackInviteResponse(StringRef tag, StringRef recipientId, Options options) {
    referringMessageTag_ = tag;
    sendMessage("inr", responseParameters(tag, recipientId, options));
}

void KontagentApi::trackNotificationSent(StringRef senderId, StringRef recipients, StringRef tag, Options options) {
    sendMessage("nts", playerMessageParameters(senderId, recipients, tag, options));
}

void KontagentApi::trackNotificationResponse(StringRef tag, StringRef recipientId, Options options) {
    sendMessage("ntr", responseParameters(tag, recipientId, options));
}

void KontagentApi::trackNotificationEmailSent(StringRef senderId, StringRef recipients, StringRef tag, Options options) {
    sendMessage("nes", playerMessageParameters(senderId, recipients, tag, options));
}

void KontagentApi::trackNotificationEmailResponse(StringRef tag, StringRef recipientId, Options options) {
    sendMessage("nei", responseParameters(tag, recipientId, options));
}

void KontagentApi::trackStreamPost(StringRef userId, StringRef tag, StringRef type, Options options) {
    sendMessage("pst", addEventDetails(Value::record({{"s", userId}, {"u", tag}, {"tu", type}}), options));
}

void KontagentApi::trackStreamPostResponse(StringRef tag, StringRef recipientId, StringRef type, Options options,
                                           AcceptedCallback done) {
    referringMessageTag_ = tag;
    Value parameters = responseParameters(tag, recipientId, options);
    parameters.set("tu", type);
    sendMessage("psr", parameters, std::move(done));
}

void KontagentApi::trackThirdPartyCommClick(StringRef type, StringRef shortTag, Options options) {
    referringAdTag_ = shortTag;
    sendMessage("ucc", addEventDetails(Value::record({{"tu", type}, {"su", shortTag}}), splitAdvertisementName(options)));
}

std::string KontagentApi::genUniqueTrackingTag() {
    return rt::md5(fmt::format("{}{}", std::int64_t(rt::wallClock()), rt::visualRandom().integerBelow(10'000))).substr(0, 16);
}

std::string KontagentApi::genShortUniqueTrackingTag() { return genUniqueTrackingTag().substr(0, 8); }

// Sends an error to the statistics service. `parameters` describe the error. `attachments` are files that belong to it.
void KontagentApi::trackError(const Value& parameters, const std::vector<Attachment>& attachments) {
    Log::i("KT:err", parameters);
    if (!isOn()) return; // the game's settings contain no address for the service

    rt::HttpRequest request;
    request.url = statisticsUrl("err");
    request.neverLogFailures = true; // because the address contains a key
    request.multipart = true;        // the format for requests that can contain files

    // Add the parameters, the id of this run of the game, and the files.
    for (const auto& [name, value] : parameters.members()) request.form.emplace_back(name, value.text());
    request.form.emplace_back("sid", runId());
    for (const auto& [field, fileName, type, data] : attachments)
        request.files.push_back({field, fileName, type.empty() ? "application/octet-stream" : type, data});

    // Send the request. The response is not needed.
    rt::http().send(std::move(request), this, [](const rt::HttpResult&) {});
}

void KontagentApi::trackAppStart(Value record, AcceptedCallback done) {
    Log::i("KT:trackAppStart", withoutSecrets(record));
    record.set("sid", runId());
    if (!appStartUrl_.empty()) sendGetRequest(appStartUrl_, record, std::move(done));
}

std::string KontagentApi::withoutSecrets(const Value& appStart) {
    Value shown = appStart.copy();
    for (const char* secret : {"kt_key", "push_token"}) shown.remove(secret);
    return rt::json::write(shown);
}

void KontagentApi::sendMessage(const char* kind, Value parameters, AcceptedCallback done) {
    if (!isOn()) return;
    if (!hasSentMessage_) parameters.set("sdk", protocolVersion);
    hasSentMessage_ = true;
    Log::i(std::string("KT:") + kind, parameters);
    parameters.set("sid", runId());
    sendGetRequest(statisticsUrl(kind), parameters, std::move(done));
}

void KontagentApi::sendGetRequest(const std::string& address, const Value& fields, AcceptedCallback done) {
    rt::http().send(collectors::createRequest(address, fields), this, [done = std::move(done)](const rt::HttpResult& result) {
        if (result.ok && done) done();
    });
}

// Returns a number that identifies this run of the game. It has up to seven digits and is calculated from the time of the first
// call, so it is different in each run.
const std::string& KontagentApi::runId() {
    if (!runId_.empty()) return runId_;
    const double milliseconds = std::floor(rt::wallClock() * 1000);
    const auto lowest32Bits = std::uint32_t(std::fmod(std::abs(milliseconds * 20'000), 0x1p32));
    runId_ = std::to_string(lowest32Bits % 10'000'000);
    return runId_;
}

} // namespace hollyfen
