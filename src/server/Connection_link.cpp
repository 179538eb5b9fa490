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

// Returns the value of `name` in a link such as "...?name=value&other=...".
std::string linkParameter(const std::string& link, const std::string& name) {
    const std::string nameAndEquals = name + "=";
    for (std::size_t at = link.find(nameAndEquals); at != std::string::npos; at = link.find(nameAndEquals, at + 1)) {
        const auto previous = static_cast<unsigned char>(at > 0 ? link[at - 1] : '?');
        const bool isEndOfLongerName = std::isalnum(previous) || previous == '_'; // for example "sig_reward=" for "reward="
        if (isEndOfLongerName) continue;
        const std::size_t valueStart = at + nameAndEquals.size();
        return link.substr(valueStart, link.find('&', valueStart) - valueStart);
    }
    return {};
}

// Returns a part of the reward code. The parts are separated by semicolons. `index`: 0 for the first part.
std::string rewardCodePart(const std::string& code, int index) {
    std::istringstream parts(code);
    std::string part;
    for (int i = 0; i <= index; ++i)
        if (!std::getline(parts, part, ';')) return {};
    return part;
}

void forgetLink() {
    Connection::IsSendAdLinkDataComplte = true;
    Connection::invokeArguments.clear();
}

// Reports the state of the reward to the analytics server: "delivered" when the game asks for the reward, and later "success" or
// "failure".
void trackAdReward(const char* event) {
    KontagentApiWrapperMobile::instance().api.trackEvent(PellSocApi::KT_network_user_id(), event,
                                                         rt::Value::record({{"subtype1", "ad_reward"},
                                                                            {"subtype2", VersionGame::getPlatform()},
                                                                            {"subtype3", Connection::kt_notify_reward_id}}));
}

} // namespace

// Asks the game server for the reward that the advertising link promises. The link must not be written to the log, because it
// contains a signature.
void Connection::sendAdLinkData() {
    const bool isLoggedIn = !PellSocApi::isNO() && AuthSocReady;
    if (!isLoggedIn) { // only an account can get the reward, so try again later
        if (rt::timers().isRunning(retryTimer)) return;
        retryTimer = rt::timers().afterMilliseconds(retryDelay, rt::permanentOwner(), [] {
            retryTimer = 0;
            sendAdLinkData();
        });
        return;
    }
    if (isRequestRunning) return;
    if (invokeArguments.empty()) return forgetLink();
    // The code consists of the reward's id, a description and two values for the analytics server, for example "25.spring;7;b".
    const std::string code = linkParameter(invokeArguments, "reward"), signature = linkParameter(invokeArguments, "sig_reward");
    // Store the parts for `trackAdReward` and for `sendAdLinkData_complte`, which report the reward to the analytics server.
    kt_notify_reward_desc = code;
    kt_notify_reward_id = code.substr(0, code.find('.'));
    kt_notify_n = rewardCodePart(code, 1);
    kt_notify_slice = rewardCodePart(code, 2);
    if (code.empty() || signature.empty()) {
        Log::w("[Connection] sendAdLinkData :: Invalid args reward =", kt_notify_reward_id);
        return forgetLink();
    }
    const std::string network = PellSocApi::network();
    const rt::Value playerLevel = load()["user"]["level"];
    rt::Value link = rt::Value::record({{"link_reward", code}, {"sig_reward", signature}, {"l", playerLevel}});
    const bool isAbsenceKnown = daysInActive.contains(network);
    if (isAbsenceKnown) link.set("d", daysInActive[network]); // number of days for which the player was away
    Log::i("[Connection] sendAdLinkData :: send command | id:" + kt_notify_reward_id, "| soc:" + network);
    isRequestRunning = true;
    sendCommand(COMMAND_CHECK_REWARD_LINK, link,
                {.onAnswer = &Connection::sendAdLinkData_complte,
                 .onRefused = [] { sendAdLinkData_complte({}); },
                 .onFailed = [] { isRequestRunning = false; }});
    trackAdReward("delivered");
}

void Connection::sendAdLinkData_complte(const rt::Value& answer) {
    isRequestRunning = false;
    forgetLink();
    const rt::Value news = parseResponse(answer);
    if (news["notify_received_award_recently"].boolean())
        MessageDialog::getInstance().showMessage(LangManager::getText("bonus_header"),
                                                 LangManager::getText("notify_received_award_recently"));

    const rt::Value gifts = news["notify_reward"];
    if (gifts.isList()) {
        const auto showReward = [gifts] { BoosterUnlockedDialog::showAdLinkGift(gifts); };
        TimeoutUtil::callAfterFrames(rt::permanentOwner(), rewardDialogDelay, showReward, TimeoutUtil::OnClear::Keep);
        // Report to the analytics server which reward the player got, together with the parts of the reward code
        // (`kt_notify_...`).
        const int playerLevel = load()["user"]["level"].integer(), daysAway = daysInActive[PellSocApi::network()];
        KontagentApiWrapperMobile::instance().api.trackRMK(PellSocApi::KT_network_user_id(), kt_notify_reward_id,
                                                           kt_notify_reward_desc, playerLevel, daysAway, kt_notify_n,
                                                           kt_notify_slice);
    }
    trackAdReward(gifts.isList() ? "success" : "failure");
}

} // namespace hollyfen
