#include "server/Connection.h"

#include "analytics/PellStatistics.h"
#include "level/BubbleMain.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "server/OneTimeCallback.h"
#include "server/SaveRecord.h"
#include "server/ServerAnswer.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <utility>

namespace hollyfen {
namespace {

using Quests = QuestMobileLocalStorage;

// Adds a used booster to `unreportedUses`, the boosters that the server still has. Call the returned function to remove it again.
// `unreportedUses` must still exist then.
OneTimeCallback rememberUse(std::vector<int>& unreportedUses, int id) {
    unreportedUses.push_back(id);
    return OneTimeCallback([&unreportedUses, id] { unreportedUses.erase(std::ranges::find(unreportedUses, id)); });
}

// While the game reports the use of a booster, it postpones the player's tap on another booster. `updBoosterAfterBuy_` then
// handles this tap later.
void startPostponingTaps() {
    Connection::updBoosterIsProcessing_ = true;
    Connection::updBoosterAfterBuy_ = {}; // nothing is postponed yet
}

void handlePostponedTap() {
    Connection::updBoosterIsProcessing_ = false;
    const OwnedCallback<> handleTap = std::exchange(Connection::updBoosterAfterBuy_, {});
    if (handleTap) handleTap();
}

// Removes one booster from the player's save. Returns false if the save does not contain this booster.
bool removeFromSave(int id) {
    const rt::Value save = Connection::load(); // not a copy: `spendBooster` changes the player's save
    const bool wasInSave = SaveRecord::spendBooster(save, id);
    Connection::save(save);
    Connection::parseResponse(SaveRecord::selectMembers(save, {"user_boosters"}).copy()); // updates the screen
    return wasInSave;
}

// An upload of the quests that is running or waiting in the queue. As long as this object exists, `uploadQuestsIfNeeded` does not
// start another upload. Only the callback of the upload's command owns this object, so the object is destroyed together with the
// command.
class QuestUpload {
public:
    static std::shared_ptr<const QuestUpload> create() {
        const auto upload = std::make_shared<const QuestUpload>();
        newest_ = upload;
        return upload;
    }
    static bool isQueued() { return !newest_.expired(); }
    bool isNewest() const { return newest_.lock().get() == this; }

private:
    static inline std::weak_ptr<const QuestUpload> newest_;
};

} // namespace

// The use of a booster that the game server must be told about. The server then removes the booster from the player's account.
struct Connection::BoosterUse {
    // Copies the player's remaining boosters from the server's answer into the save. Returns false if the answer lacks them.
    bool applyAnswer(ServerAnswer& answer) const {
        const bool hasServerRemovedBooster = answer.data.has("user_boosters");
        if (hasServerRemovedBooster) forget();
        return answer.applyIfContains({"user_boosters"});
    }
    void reportWithNextCommand() const {
        uploadSaveWithNextCommand(network); // before `forget`, because it stores which boosters the server still has
        forget();
    }

    int id;
    bool wasInSave; // false: the game assumes that the server does not have the booster either
    std::string network = PellSocApi::network();
    // Until this function is called, the game remembers that the server still has the booster.
    OneTimeCallback forget = wasInSave ? rememberUse(unreportedBoosterUses[network], id) : OneTimeCallback(nullptr);
};

// Called when the player uses a booster, an item that helps in a level. Removes it from the save, and asks the game server to
// remove it from the account. Then calls `callback`, with false if the server has refused this. The booster is used up even then.
void Connection::updateBooster(int idBooster, OwnedCallback<bool> callback) {
    const SaveTransaction together; // writes all changes of this function to the disk in one step

    // If the player taps another booster before the server has answered, handle this tap only after the answer.
    startPostponingTaps();
    const auto onEnded = [callback](bool isAccepted) {
        callback(isAccepted);
        handlePostponedTap();
    };

    // Remove the booster from the save on this device, and then from the account.
    const bool isGuest = PellSocApi::isNO();
    const bool wasInSave = removeFromSave(idBooster);
    if (isGuest) {
        uploadSaveWithNextCommand(); // a guest has no account, but the server keeps a copy of their save
        onEnded(true);
    } else {
        reportBoosterUse({idBooster, wasInSave}, onEnded);
    }

    // Count the use for the statistics and for the player's quests.
    if (const BubbleMain* const level = BubbleMain::getInstance(); level && level->gameState)
        PellStatistics::trackUseBooster(idBooster, level->gameState->level);
    QuestManager::instance().trackProgress(QuestEvent::USE_BOOSTER, 1, idBooster);
}

// The player has used a booster, and the game has removed it from the save on this device. Asks the game server to remove it from
// the player's account, too. Then calls `onEnded`, with false if the server has refused this.
void Connection::reportBoosterUse(const BoosterUse& use, std::function<void(bool isAccepted)> onEnded) {
    // Called when the server has answered, or if it does not answer.
    const auto onAnswer = [use, onEnded](ServerAnswer& answer) {
        // If the server has removed the booster, its answer contains the remaining boosters. Copy them into the save.
        const bool isRemovedFromAccount = use.applyAnswer(answer);

        // Otherwise, try it again with the next command. Do this even after a refusal, because the booster is used up.
        if (!isRemovedFromAccount) use.reportWithNextCommand();

        onEnded(!answer.isRefusal);
    };

    askServerIfReachable(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", use.id}}), onAnswer, {.usedBooster = use.id});
}

// Called if the game has reported the use of a booster, and the server has not confirmed this. Reports the same use again.
//
// The server may have received both reports, and then removes two boosters instead of one. So the number of boosters in the save
// is right, and the number in the server's answer may be wrong.
void Connection::reportBoosterUseAgain(int idBooster, OwnedCallback<> onEnded) {
    const bool isGuest = PellSocApi::isNO(); // a guest has no account on the server
    if (!isOnline() || isGuest) return onEnded();

    // Called when the server has answered.
    const std::string network = PellSocApi::network();
    const auto answered = [network, onEnded](rt::Value answer) {
        answer.remove("user_boosters");     // keeps the number in the save
        uploadSaveWithNextCommand(network); // the server then gets this number, too
        parseResponse(answer);
        onEnded();
    };

    // Called if the server does not answer.
    const auto failed = [network, onEnded] {
        uploadSaveWithNextCommand(network);
        onEnded();
    };

    sendCommand(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", idBooster}}),
                {.onAnswer = answered, .onFailed = failed, .usedBooster = idBooster});
}

void Connection::updateAmulet() {
    if (isOnline() && !PellSocApi::isNO()) sendCommand(COMMAND_SEND_USER_BOOSTER);
}

void Connection::updateNewYearAmulet() { sendCommand(COMMAND_UPDATE_NEW_YEAR_AMULET); }
void Connection::openLocation() { sendCommand(COMMAND_OPEN_LOCATION); }
void Connection::syncPlayerData() { sendCommand(COMMAND_UP); }
void Connection::sendPacksCommand(const rt::Value& action) { sendCommand(COMMAND_PACKS, action); }
// Reports that the current level becomes easier for the player, see `EasementManager`. The server calls this a relief.
void Connection::enableEasement() { sendCommand(COMMAND_ENABLE_USER_RELIEF); }

void Connection::trackEvent(const std::string& name) { sendCommand(COMMAND_TRACK_EVENT, rt::Value::record({{"evt", name}})); }

void Connection::sendPermissionData(const rt::Value& permission) { sendCommand(COMMAND_SET_COMPLETED_FB_PERM, permission); }

// -- quests

// Called when the player's quests have changed. Sends all quests to the game server.
void Connection::questsAll() {
    const auto thisUpload = QuestUpload::create();

    // Called when the server has answered.
    const auto answered = [thisUpload](const rt::Value& answer) {
        // As long as the server does not know the latest quests, the player's save contains a mark. Remove it if the server has
        // accepted them. But if the quests have changed again in the meantime, a newer upload has started, and removes it later.
        const bool isAccepted = !answer["error"].exists();
        const bool hasServerLatestQuests = isAccepted && thisUpload->isNewest();
        if (hasServerLatestQuests) load().remove(Quests::UNSENT_CHANGES_KEY);

        parseResponse(answer); // handles the rest of the answer
    };

    sendCommand(COMMAND_QUEST_SAVE, {}, {.onAnswer = answered}); // the quests are added to the command just before it is sent
}

// Called before other commands. The server must know which quests are completed before the game uploads the new amount of gold,
// which includes the rewards of these quests. Otherwise the player could collect the same reward again on another device.
void Connection::uploadQuestsIfNeeded() {
    const bool isGuest = PellSocApi::isNO();
    if (isGuest || QuestUpload::isQueued()) return;
    const bool hasUnsentChanges = load()[std::string_view(Quests::UNSENT_CHANGES_KEY)].boolean();
    if (hasUnsentChanges) questsAll();
}

} // namespace hollyfen
