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
    // Removes the booster from the player's save.
    static BoosterUse takeFromSave(int id) {
        const bool wasInSave = removeFromSave(id);
        BoosterUse use{.id = id};
        // If the save did not contain the booster, the game assumes that the server does not have it either.
        if (wasInSave) use.forget = rememberUse(unreportedBoosterUses[use.network], id);
        return use;
    }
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

    std::string network = PellSocApi::network();
    int id;
    OneTimeCallback forget{{}}; // until this function is called, the game remembers that the server still has the booster
};

// Called when the player uses a booster, an item that helps in a level. Removes the booster from the player's save, and tells the
// server. At the end, `callback` gets false if the server has refused this.
void Connection::updateBooster(int idBooster, OwnedCallback<bool> callback) {
    // Until the server has answered, the player must not use another booster. If they tap one, the game handles this tap later.
    startPostponingTaps();
    const SaveTransaction together; // writes all changes of this function to the disk in one step
    const auto onReported = [callback](bool isAccepted) {
        callback(isAccepted);
        handlePostponedTap();
    };

    // Remove the booster from the save on this device.
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) {
        // The server gets a guest's whole save, and no reports about single boosters. So there is no answer to wait for.
        removeFromSave(idBooster);
        uploadSaveWithNextCommand();
        onReported(true);
    } else {
        // The server must remove the booster from the player's account, too.
        const BoosterUse use = BoosterUse::takeFromSave(idBooster);
        reportBoosterUse(use, onReported); // calls `onReported` at the end
    }

    // Count the use for the statistics and for the player's quests.
    if (const BubbleMain* const level = BubbleMain::getInstance(); level && level->gameState)
        PellStatistics::trackUseBooster(idBooster, level->gameState->level);
    QuestManager::instance().trackProgress(QuestEvent::USE_BOOSTER, 1, idBooster);
}

// The player has used a booster, an item that helps in a level. The game has already removed it from the save on this device.
// Tells the game server, which must remove the booster from the player's account, too. There are three cases:
//
// - The server sends the remaining boosters: they are copied into the save.
// - The server does not answer: the next command tells the server again. The player may use the booster all the same.
// - The server refuses the report: the player may not use the booster, so `onEnded` gets false.
void Connection::reportBoosterUse(const BoosterUse& use, std::function<void(bool mayUseBooster)> onEnded) {
    // Called when the server has answered. Also called if it does not answer; `answer` is then empty.
    const auto onAnswer = [use, onEnded](ServerAnswer& answer) {
        // Copy the remaining boosters into the save. If the answer lacks them, the account may still contain the used booster.
        // Then let the next command upload the save, which does not contain this booster any more.
        const bool hasServerRemovedBooster = use.applyAnswer(answer);
        if (!hasServerRemovedBooster) use.reportWithNextCommand();

        // Tell the caller whether the player may use the booster.
        const bool mayUseBooster = !answer.isRefusal;
        onEnded(mayUseBooster);
    };

    // Send the report. The option says that the save already lacks this booster. Without the option, the game would subtract the
    // booster a second time when the answer arrives.
    const CommandOptions options{.boosterRemovedFromSave = use.id};
    askServerIfReachable(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", use.id}}), onAnswer, options);
}

// The player has used a booster, and the game has reported this to the game server. Called if the server has not confirmed the
// report. Reports the same use again.
//
// The server may have received both reports. It has then removed two boosters instead of one, and only the save on this device
// contains the right number. So the game does two things:
//
// - It ignores the number of boosters in the server's answer.
// - It uploads the save with the next command. The server then has the right number, too.
void Connection::reportBoosterUseAgain(int idBooster, OwnedCallback<> onEnded) {
    // Do nothing without a connection. A guest has no account on the server, so there is nothing to report either.
    if (!isOnline() || PellSocApi::isNO()) return onEnded(); // isNO() is true for a guest
    const std::string network = PellSocApi::network();

    // Called when the server has answered.
    const auto answered = [network, onEnded](rt::Value answer) {
        answer.remove("user_boosters"); // the number of boosters, which may be wrong
        uploadSaveWithNextCommand(network);
        parseResponse(answer); // copies the rest of the answer into the save
        onEnded();
    };

    // Called if the server does not answer.
    const auto failed = [network, onEnded] {
        uploadSaveWithNextCommand(network);
        onEnded();
    };

    // Send the report. `boosterRemovedFromSave` says that the save already lacks this booster. Without this option, the game
    // would subtract the booster a second time when the answer arrives.
    sendCommand(COMMAND_UPDATE_BOOSTER, rt::Value::record({{"booster_id", idBooster}}),
                {.onAnswer = answered, .onFailed = failed, .boosterRemovedFromSave = idBooster});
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

// Called when the player's quests have changed. Sends all quests to the game server. Until the server has accepted them, the
// player's save contains a mark (`UNSENT_CHANGES_KEY`).
void Connection::questsAll() {
    // The quests may change again before the server answers. This function is then called again, and starts a newer upload. This
    // object later tells whether that has happened.
    const auto thisUpload = QuestUpload::create();

    // Called when the server has answered.
    const auto answered = [thisUpload](const rt::Value& answer) {
        // If the server now has the latest quests, remove the mark from the save. If a newer upload has started, it removes the
        // mark later.
        const bool isAccepted = !answer["error"].exists();
        const bool hasServerAllQuests = isAccepted && thisUpload->isNewest();
        if (hasServerAllQuests) load().remove(Quests::UNSENT_CHANGES_KEY); // load() returns the player's save, not a copy

        parseResponse(answer); // handles the rest of the answer
    };

    // Put the command into the queue. It needs no parameters here: just before it is sent, commandRecord() reads the quests from
    // the save and adds them.
    sendCommand(COMMAND_QUEST_SAVE, {}, {.onAnswer = answered});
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
