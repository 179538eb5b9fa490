#include "server/Connection.h"

#include "analytics/PellStatistics.h"
#include "level/BubbleMain.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <utility>

namespace hollyfen {
namespace {

using Quests = QuestMobileLocalStorage;

std::weak_ptr<const void> queuedQuestUpload; // valid while a command that uploads the quests is in the queue

} // namespace

void Connection::updateBooster(int idBooster, OwnedCallback<bool> callback) {
    updBoosterAfterBuy_ = {};
    updBoosterIsProcessing_ = true;
    const SaveTransaction together;
    const std::string network = PellSocApi::network();
    const rt::Value save = load();
    const bool spent = SaveRecord::spendBooster(save, idBooster);
    Connection::save(save);
    applyLocalAnswer(network, SaveRecord::selectMembers(save, {"user_boosters"}));

    // The server removes the booster when the game reports its use. If the save is uploaded before this report, the uploaded save
    // must still contain the booster. Otherwise the server would remove two boosters instead of one.
    if (spent) unreportedBoosterUses[network].push_back(idBooster);
    const OneTimeCallback reported([network, idBooster, spent] {
        std::vector<int>& uses = unreportedBoosterUses[network];
        if (spent) uses.erase(std::ranges::find(uses, idBooster));
    });
    const auto finish = [callback](bool accepted) {
        callback(accepted);
        updBoosterIsProcessing_ = false;
        std::exchange(updBoosterAfterBuy_, {})();
    };
    const auto notCounted = [finish, reported, network](bool accepted) {
        checkSocNetLost(network);
        reported();
        finish(accepted);
    };
    const OneTimeCallback local([notCounted] { notCounted(true); });
    const auto answered = [finish, reported, local](const rt::Value& answer) {
        // If the answer contains no list of boosters, it is unknown whether the server has removed the booster.
        if (answer.has("user_boosters")) reported();
        if (!applyResponseIfComplete(answer, {"user_boosters"})) return local();
        local.cancel();
        finish(true);
    };
    if (PellSocApi::isNO())
        local();
    else
        checkNetwork([=](bool reachable) {
            if (!reachable) return local();
            sendCommand(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", idBooster}}),
                        {.onAnswer = answered,
                         .onRefused = [notCounted] { notCounted(false); },
                         .onFailed = local,
                         .boosterId = idBooster});
        });

    if (const BubbleMain* const played = BubbleMain::getInstance(); played && played->gameState)
        PellStatistics::trackUseBooster(idBooster, played->gameState->level);
    QuestManager::instance().trackProgress(QuestEvent::USE_BOOSTER, 1, idBooster);
}

void Connection::reportBoosterUse(int idBooster, OwnedCallback<bool> callback) {
    if (!isOnline() || PellSocApi::isNO()) return callback(true);
    // This report repeats an earlier report about the same booster. If the server has received both reports, the server has
    // removed two boosters instead of one. So `checkSocNetLost` makes the next command upload the save on this device, which
    // contains the right number of boosters.
    const auto answered = [callback](rt::Value answer) {
        answer.remove("user_boosters");
        checkSocNetLost();
        parseResponse(answer);
        callback(true);
    };
    const auto notCounted = [callback, network = PellSocApi::network()](bool accepted) {
        checkSocNetLost(network);
        callback(accepted);
    };
    sendCommand(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", idBooster}}),
                {.onAnswer = answered,
                 .onRefused = [notCounted] { notCounted(false); },
                 .onFailed = [notCounted] { notCounted(true); },
                 .boosterId = idBooster});
}

void Connection::updateAmulet() {
    if (isOnline() && !PellSocApi::isNO()) sendCommand(COMMAND_SEND_USER_BOOSTER);
}

void Connection::updateNewYearAmulet() { sendCommand(COMMAND_UPDATE_NEW_YEAR_AMULET); }
void Connection::openLocation() { sendCommand(COMMAND_OPEN_LOCATION); }
void Connection::syncPlayerData() { sendCommand(COMMAND_UP); }
void Connection::sendPacksCommand(const rt::Value& action) { sendCommand(COMMAND_PACKS, action); }
void Connection::enableEasement() { sendCommand(COMMAND_ENABLE_USER_RELIEF); }

void Connection::trackEvent(const std::string& name) { sendCommand(COMMAND_TRACK_EVENT, rt::Value::record({{"evt", name}})); }

void Connection::sendPermissionData(const rt::Value& permission) { sendCommand(COMMAND_SET_COMPLETED_FB_PERM, permission); }

// -- quests

void Connection::questsAll() {
    const auto way = std::make_shared<const int>();
    queuedQuestUpload = way;
    const auto answered = [way](const rt::Value& answer) {
        const bool isLast = way == queuedQuestUpload.lock(); // false if the quests were sent again in the meantime
        if (isLast && !answer["error"].exists()) load().remove(Quests::UNSENT_CHANGES_KEY);
        parseResponse(answer);
    };
    sendCommand(COMMAND_QUEST_SAVE, {}, {.onAnswer = answered});
}

// Called before other commands. The server must know which quests are completed before the game uploads the new amount of gold,
// which includes the rewards of these quests. Otherwise the player could collect the same reward again on another device.
void Connection::uploadQuestsIfNeeded() {
    if (!PellSocApi::isNO() && queuedQuestUpload.expired() && load()[std::string_view(Quests::UNSENT_CHANGES_KEY)].boolean())
        questsAll();
}

} // namespace hollyfen
