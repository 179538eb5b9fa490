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

// The player has opened the game through a link that promises a reward. The link contains a code such as "25.spring;7;b": the
// reward's id, a description, and two values for the analytics server. Stores these parts for the reports to this server.
void storeRewardCode(const std::string& code) {
    // The analytics server gets the whole code as the description. The id is the part before the dot.
    Connection::kt_notify_reward_desc = code;
    Connection::kt_notify_reward_id = code.substr(0, code.find('.'));

    // Split the code at the semicolons, and store the second and the third part. A part that is missing in the code stays empty.
    std::istringstream parts(code);
    std::string idAndDescription, n, slice;
    std::getline(parts, idAndDescription, ';');
    std::getline(parts, n, ';');
    std::getline(parts, slice, ';');
    Connection::kt_notify_n = n;
    Connection::kt_notify_slice = slice;
}

void tryAgainLater() {
    if (rt::timers().isRunning(retryTimer)) return;
    retryTimer = rt::timers().afterMilliseconds(retryDelay, rt::permanentOwner(), [] {
        retryTimer = 0;
        Connection::sendAdLinkData();
    });
}

void forgetLink() {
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

// Tells the analytics server which reward the player has received.
void reportReceivedReward() {
    const int playerLevel = Connection::load()["user"]["level"].integer();
    const int daysAway = Connection::daysInActive[PellSocApi::network()];
    KontagentApiWrapperMobile::instance().api.trackRMK(PellSocApi::KT_network_user_id(), Connection::kt_notify_reward_id,
                                                       Connection::kt_notify_reward_desc, playerLevel, daysAway,
                                                       Connection::kt_notify_n, Connection::kt_notify_slice);
}

} // namespace

// The player may have opened the game through an advertising link that promises a reward. Asks the game server for this reward.
// Called several times, for example when the player opens a link while the game is running.
void Connection::sendAdLinkData() {
    // Only a player who has logged in can get the reward. Until then, try again every three seconds. Do this even without a link,
    // because the player can still open one in the meantime.
    const bool isGuest = PellSocApi::isNO(); // a guest is a player without a login
    if (isGuest || !AuthSocReady) return tryAgainLater();

    // Do nothing if the game is already asking for the reward, or if it was not opened through a link.
    if (isRequestRunning) return;
    if (invokeArguments.empty()) return forgetLink(); // `invokeArguments` is the link

    // Read the reward's code and the code's signature from the link.
    const std::string code = linkParameter(invokeArguments, "reward"), signature = linkParameter(invokeArguments, "sig_reward");

    // Remember the reward's id and description. The game sends them to the analytics server later.
    storeRewardCode(code);

    // Without code and signature, there is no reward. Log only the reward's id, for example "25" for the code "25.spring;7;b".
    // Never write the whole link to the log, because it contains the signature.
    if (code.empty() || signature.empty()) {
        Log::w("[Connection] sendAdLinkData :: Invalid args reward =", kt_notify_reward_id);
        return forgetLink();
    }

    // Ask the game server for the reward.
    requestAdReward(code, signature);
}

// The player has opened the game through an advertising link that promises a reward. Asks the game server for this reward. `code`
// and `signature` come from the link.
//
// The request can end in three ways:
// - The server answers. The player then sees the reward.
// - The server refuses the reward. The game does not ask for it again.
// - There is no answer, for example because the connection is lost. The game asks again later.
void Connection::requestAdReward(const std::string& code, const std::string& signature) {
    // Tell the server which reward it is, and which level the player has reached.
    const std::string network = PellSocApi::network();
    const rt::Value playerLevel = load()["user"]["level"];
    rt::Value link = rt::Value::record({{"link_reward", code}, {"sig_reward", signature}, {"l", playerLevel}});

    // Also tell it for how many days the player has not played. `daysInActive` contains this number for each social network.
    const auto daysAway = daysInActive.find(network);
    if (daysAway != daysInActive.end()) link.set("d", daysAway->second);

    Log::i("[Connection] sendAdLinkData :: send command | id:" + kt_notify_reward_id, "| soc:" + network);

    // While `isRequestRunning` is true, the game does not ask for the reward a second time. Each of the three functions that can
    // end the request sets it to false: `sendAdLinkData_complte`, `refused` and `failed`.
    isRequestRunning = true;

    // Called if the server refuses the reward. Does the same as after an answer that contains no reward.
    const auto refused = [] {
        const rt::Value answerWithoutReward;
        sendAdLinkData_complte(answerWithoutReward);
    };

    // Called if there is no answer. The game keeps the link, so the next call of sendAdLinkData() asks again.
    const auto failed = [] { isRequestRunning = false; };

    // Send the request. If the server answers, `sendAdLinkData_complte` shows the reward to the player.
    sendCommand(COMMAND_CHECK_REWARD_LINK, link,
                {.onAnswer = &Connection::sendAdLinkData_complte, .onRefused = refused, .onFailed = failed});

    // Report the request to the analytics server, which calls it "delivered".
    trackAdReward("delivered");
}

// The player has opened the game through an advertising link, and the game has asked the server for the promised reward. Called
// when the server has answered. If it has refused the reward, `answer` is empty.
void Connection::sendAdLinkData_complte(const rt::Value& answer) {
    // From now on, the game does not ask for this reward again.
    isRequestRunning = false;
    forgetLink();

    // Update the player's data with the answer.
    const rt::Value news = parseResponse(answer);

    // If the player has already received this reward earlier, say so.
    if (news["notify_received_award_recently"].boolean())
        MessageDialog::getInstance().showMessage(LangManager::getText("bonus_header"),
                                                 LangManager::getText("notify_received_award_recently"));

    // Show the reward one second later.
    const rt::Value gifts = news["notify_reward"];
    const bool hasReward = gifts.isList();
    if (hasReward) {
        const auto showReward = [gifts] { BoosterUnlockedDialog::showAdLinkGift(gifts); };
        TimeoutUtil::callAfterFrames(rt::permanentOwner(), rewardDialogDelay, showReward, TimeoutUtil::OnClear::Keep);
        reportReceivedReward(); // to the analytics server
    }

    // Tell the analytics server whether the player has got the reward.
    trackAdReward(hasReward ? "success" : "failure");
}

} // namespace hollyfen
