#include "server/Connection.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/TimeoutUtil.h"
#include "base/VersionGame.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "level/dialogs/BoosterUnlockedDialog.h"
#include "runtime/anim/Timers.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/MessageDialog.h"

#include <array>
#include <cctype>
#include <sstream>

namespace hollyfen {
namespace {

constexpr double retryDelay = 3000;                      // milliseconds
constexpr int rewardDialogDelay = TimeoutUtil::BASE_FPS; // one second, in frames

rt::TimerId retryTimer = 0;
bool isRequestRunning = false;

// Returns the value of the parameter `name` in a link. For example, returns "5" for the name "b" and the link "...?a=4&b=5&c=6".
std::string linkParameter(const std::string& link, const std::string& name) {
    // Look at each place where the link contains the name and "=".
    const std::string nameAndEquals = name + "=";
    for (std::size_t at = link.find(nameAndEquals); at != std::string::npos; at = link.find(nameAndEquals, at + 1)) {
        // Skip the place if it is only the end of a longer name, for example "sig_reward=" instead of "reward=".
        const auto previous = static_cast<unsigned char>(at > 0 ? link[at - 1] : '?');
        const bool isEndOfLongerName = std::isalnum(previous) || previous == '_';
        if (isEndOfLongerName) continue;

        // The value ends at the next "&" or at the end of the link.
        const std::size_t valueStart = at + nameAndEquals.size();
        return link.substr(valueStart, link.find('&', valueStart) - valueStart);
    }
    return {}; // the link does not contain this parameter
}

// Returns the id of the reward with this code, for example "25" for the code "25.spring;7;b".
std::string rewardIdOf(const std::string& code) { return code.substr(0, code.find('.')); }

// The player has opened the game through a link that promises a reward. The link contains a code such as "25.spring;7;b". Stores
// the code and its parts, which are later sent to the analytics server. The game itself does not use them.
void storeRewardCode(const std::string& code) {
    Connection::kt_notify_reward_id = rewardIdOf(code); // "25" in the example
    Connection::kt_notify_reward_desc = code;

    // Split the code at the semicolons. In the example, the parts are "25.spring", "7" and "b". A missing part stays empty.
    std::array<std::string, 3> parts;
    std::istringstream stream(code);
    for (std::string& part : parts) std::getline(stream, part, ';');
    Connection::kt_notify_n = parts[1];     // the analytics server calls this part "n"
    Connection::kt_notify_slice = parts[2]; // and this part "slice"
}

void tryAgainLater() {
    if (rt::timers().isRunning(retryTimer)) return;
    retryTimer = rt::timers().afterMilliseconds(retryDelay, rt::permanentCallbackOwner(), [] {
        retryTimer = 0;
        Connection::sendAdLinkData();
    });
}

// Called when the game has checked the link, or if there is none. From now on, the game waits until the player opens another one.
void waitForNextLink() {
    Connection::IsSendAdLinkDataComplte = true;
    Connection::invokeArguments.clear();
}

// Reports to the analytics server what has happened to the reward. `event` is "delivered" when the game asks for the reward, and
// later "success" or "failure".
void trackAdReward(const char* event) {
    KontagentApiWrapperMobile::instance().api.trackEvent(PellSocApi::KT_network_user_id(), event,
                                                         rt::Value::record({{"subtype1", "ad_reward"},
                                                                            {"subtype2", VersionGame::getPlatform()},
                                                                            {"subtype3", Connection::kt_notify_reward_id}}));
}

// Shows the player the reward after one second.
void showRewardSoon(const rt::Value& gifts) {
    const auto showReward = [gifts] { BoosterUnlockedDialog::showAdLinkGift(gifts); };
    TimeoutUtil::callAfterFrames(rt::permanentCallbackOwner(), rewardDialogDelay, showReward, TimeoutUtil::Cancellable::No);
}

// Tells the analytics server the details of the reward that the player has received.
void trackRewardDetails() {
    const int playerLevel = Connection::load()["user"]["level"].integer();
    const int daysAway = Connection::daysInActive[PellSocApi::network()];
    KontagentApiWrapperMobile::instance().api.trackRMK(PellSocApi::KT_network_user_id(), Connection::kt_notify_reward_id,
                                                       Connection::kt_notify_reward_desc, playerLevel, daysAway,
                                                       Connection::kt_notify_n, Connection::kt_notify_slice);
}

// Tells the analytics server whether the player has received the reward.
void reportRewardResult(bool hasReward) {
    if (hasReward) trackRewardDetails();
    trackAdReward(hasReward ? "success" : "failure");
}

} // namespace

// The player may have opened the game through an advertising link that promises a reward. Asks the game server for this reward.
void Connection::sendAdLinkData() {
    // Only a player who has logged in can get the reward. Until then, try again every three seconds.
    const bool isLoggedIn = !PellSocApi::isNO() && AuthSocReady;
    if (!isLoggedIn) return tryAgainLater();
    if (isRequestRunning) return; // the game is already asking for the reward

    const std::string& link = invokeArguments;
    if (link.empty()) return waitForNextLink(); // the game was not opened through a link

    // Read the reward's code and the code's signature from the link.
    const std::string code = linkParameter(link, "reward"), signature = linkParameter(link, "sig_reward");
    storeRewardCode(code); // for the analytics server
    if (!code.empty() && !signature.empty()) return requestAdLinkReward(code, signature);

    // The link promises no reward. Do not write the whole link to the log, because it may contain a signature.
    Log::w("[Connection] sendAdLinkData :: Invalid args reward =", rewardIdOf(code));
    waitForNextLink();
}

// The player has opened the game through an advertising link that promises a reward. Asks the game server for this reward. `code`
// and `signature` come from the link.
void Connection::requestAdLinkReward(const std::string& code, const std::string& signature) {
    // Tell the server which reward it is, and which level the player has reached.
    const std::string network = PellSocApi::network();
    const rt::Value playerLevel = load()["user"]["level"];
    rt::Value link = rt::Value::record({{"link_reward", code}, {"sig_reward", signature}, {"l", playerLevel}});

    // Also tell it for how many days the player has not played. `daysInActive` contains this number for each social network.
    const auto daysAway = daysInActive.find(network);
    if (daysAway != daysInActive.end()) link.set("d", daysAway->second);

    Log::i("[Connection] sendAdLinkData :: send command | id:" + rewardIdOf(code), "| soc:" + network);

    // Called when the server has answered. Shows the reward to the player.
    const auto answered = [](const rt::Value& answer) {
        isRequestRunning = false;
        sendAdLinkData_complte(answer);
    };
    const auto refused = [answered] { answered(rt::Value()); }; // the same as after an answer without a reward
    const auto failed = [] { isRequestRunning = false; };       // there is no answer, so the game may ask again

    // Send the request. Until it has ended, sendAdLinkData() does not ask for a reward again.
    isRequestRunning = true;
    sendCommand(COMMAND_CHECK_REWARD_LINK, link, {.onAnswer = answered, .onRefused = refused, .onFailed = failed});

    // Report the request to the analytics server, which calls it "delivered".
    trackAdReward("delivered");
}

// The player has opened the game through an advertising link, and the game has asked the server for the promised reward. Called
// when the server has answered. If it has refused the reward, `answer` is empty.
void Connection::sendAdLinkData_complte(const rt::Value& answer) {
    waitForNextLink(); // from now on, the game does not ask for this reward again

    // Update the player's data with the answer.
    const rt::Value news = parseResponse(answer);

    // If the player has already received this reward earlier, say so.
    if (news["notify_received_award_recently"].boolean())
        MessageDialog::getInstance().showMessage(LangManager::getText("bonus_header"),
                                                 LangManager::getText("notify_received_award_recently"));

    // Show the reward, and tell the analytics server whether the player has got one.
    const rt::Value gifts = news["notify_reward"];
    const bool hasReward = gifts.isList();
    if (hasReward) showRewardSoon(gifts);
    reportRewardResult(hasReward);
}

} // namespace hollyfen
