#include "analytics/OrvoStatWrapper.h"

#include "analytics/Collectors.h"
#include "analytics/PellStatistics.h"
#include "analytics/StatisticsChannel.h"
#include "base/log/SimpleLogger.h"

#include <optional>

namespace hollyfen {
namespace {

using rt::Value;

constexpr const char* launchEventFieldNames[] = {"gender", "age", "friends", "who_invite_", "c_code", "ab_group", "ref", "type"};

std::optional<StatisticsChannel> channel; // has no value before init() is called

enum class PaidWith { Gold, RealMoney };

// Returns true if events can be sent. If init() was called with incomplete data, writes an error to the log.
bool isReady() {
    if (!channel) return false;
    const bool isComplete = !channel->appKey.empty() && !channel->endpoint.empty() && !channel->userId.empty();
    if (!isComplete) SimpleLogger::e("[stat] :: Sending failed. Not initialized. One of required initial params not set");
    return isComplete;
}

void send(const char* type, const Value& values) {
    if (isReady()) channel->send(type, values);
}

void sendMissionEvent(const char* type, int level, int completion) {
    if (isReady()) channel->sendMissionEvent(type, level, completion);
}

// Tells the statistics service that the player has bought something. `amount`: number of bought items. `abGroup`: the player's
// test group. `item`: id of the item. `payFrom`: where the player has bought it, see PAY_FROM_SHOP.
void sendPaymentEvent(PaidWith paidWith, int price, int amount, const std::string& abGroup, int level, int item,
                      const std::string& payFrom) {
    // The statistics service has chosen these names. An empty Value() is left out of the event.
    send("payment", Value::record({{"price", price},
                                   {"amount", amount},
                                   {"ab_group", abGroup},
                                   {"level", level},
                                   {"real", paidWith == PaidWith::RealMoney},
                                   {"item_", item},
                                   {"pay_from", payFrom.empty() ? Value() : Value(payFrom)}}));
}

} // namespace

// Prepares the connection to the statistics service. Before this call, the other functions of this class send nothing.
void OrvoStatWrapper::init(const std::string& userId, const std::string& appKey, const std::string& secret, bool production) {
    // Create the connection.
    const Value settings = collectors::analyticsSettings();
    channel.emplace();

    // Choose the server. In production, this class uses the same server as PellStatistics. For development, it has a server of
    // its own.
    channel->endpoint = (production ? settings["partner"]["production"] : settings["development"]).text();

    // Each event contains the ids of the player and the game. The secret is needed to sign the events.
    channel->userId = userId;
    channel->appKey = appKey;
    channel->secret = secret;

    // Write each request and its result to the log.
    channel->onSend = [] { SimpleLogger::i("[stat] send."); };
    channel->onResult = [](const rt::HttpResult& result) {
        if (result.ok)
            SimpleLogger::i("[stat] response.", result.body);
        else
            SimpleLogger::w("[stat] fail.");
    };
}

const OrvoStatWrapper::CustomEvent* OrvoStatWrapper::customEvent() {
    static constexpr CustomEvent only;
    return channel ? &only : nullptr;
}

void OrvoStatWrapper::trackLaunch(const Value& values) {
    Value named = Value::record();
    for (std::size_t i = 0; i < std::size(launchEventFieldNames); ++i) named.set(launchEventFieldNames[i], values[i]);
    send("launch", named);
}

void OrvoStatWrapper::trackAdCompaniesClick(const std::string& referrer) {
    send("ad-companies", Value::record({{"ref", referrer}, {"type", PellStatistics::AD_TYPE_CLICK}}));
}

void OrvoStatWrapper::trackAdCompaniesInstall(const std::string& referrer) {
    send("ad-companies", Value::record({{"ref", referrer}, {"type", PellStatistics::AD_TYPE_INSTALL}}));
}

void OrvoStatWrapper::trackMissionStarted(int level, int completion) {
    sendMissionEvent(PellStatistics::MISSION_TYPE_STARTED, level, completion);
}
void OrvoStatWrapper::trackMissionWon(int level, int) { send("levelup", Value::record({{"level", level}})); }
void OrvoStatWrapper::trackMissionFailed(int level, int completion) {
    sendMissionEvent(PellStatistics::MISSION_TYPE_FAILED, level, completion);
}
void OrvoStatWrapper::trackMissionAborted(int level, int completion) {
    sendMissionEvent(PellStatistics::MISSION_TYPE_ABORTED, level, completion);
}

void OrvoStatWrapper::trackPaymentVirtual(int price, int amount, const std::string& abGroup, int level, int item,
                                          const std::string& payFrom) {
    sendPaymentEvent(PaidWith::Gold, price, amount, abGroup, level, item, payFrom);
}

void OrvoStatWrapper::trackPaymentReal(int price, int amount, const std::string& abGroup, int level, int item,
                                       const std::string& payFrom) {
    sendPaymentEvent(PaidWith::RealMoney, price, amount, abGroup, level, item, payFrom);
}

void OrvoStatWrapper::trackPost(const std::string& type) {
    if (isReady()) channel->sendSocialPostEvent(type);
}

void OrvoStatWrapper::trackRequest(const std::string& fromUser, const std::string& toUsers) {
    if (isReady()) channel->sendRequest(fromUser, toUsers);
}

void OrvoStatWrapper::trackUseBooster(int booster, int level, int replay) {
    send("usebooster", Value::record({{"booster_", booster}, {"level", level}, {"replay", replay}}));
}

void OrvoStatWrapper::trackCustom(const std::string& type, int value, const std::string& extra) {
    if (isReady()) channel->sendCustomEvent(type, value, extra);
}

void OrvoStatWrapper::trackCounter(const std::string& type) { send("counter", Value::record({{"type", type}})); }

} // namespace hollyfen
