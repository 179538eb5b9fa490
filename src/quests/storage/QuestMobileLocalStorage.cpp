#include "quests/storage/QuestMobileLocalStorage.h"

#include "base/log/Log.h"
#include "quests/QuestItem.h"
#include "quests/storage/OldQuestFile.h"
#include "runtime/data/Json.h"
#include "runtime/store/Files.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "social/PellSocApi.h"

#include <algorithm>

namespace hollyfen {
namespace {

using Message = QuestMobileLocalStorage::Message;

constexpr std::string_view questsSaveKey = "questsData";

// Reads the configuration of all quests from `json`, or from the game's file if `json` is empty.
rt::Value readConfig(const std::string& json) {
    std::string error;
    const auto config = rt::json::parse(json.empty() ? rt::programFiles().read("data/quests.json").value_or("") : json, &error);
    if (!config) Log::e("[Quest] the configuration cannot be read:", error);
    return config.value_or(rt::Value::record());
}

// Adds the progress in the message to the condition.
void addProgress(rt::Value& condition, const rt::Value& message) {
    const bool isLevelWon = message.has(Message::LEVELS); // the player has won one of the levels that the quest requires
    // Won levels are always added up, whatever the condition's track type is.
    const int trackType = isLevelWon ? QuestConditionItem::ACCUMULATIVE : condition["track_type"].integer(-1);
    const int previousProgress = condition["have"].integer(), value = message[Message::VALUE].integer();
    condition.set("have", QuestConditionItem::newProgress(trackType, previousProgress, value));
    if (isLevelWon) condition.set("levels_required", message[Message::LEVELS]);
}

} // namespace

std::string QuestMobileLocalStorage::checkUserName() { return PellSocApi::network(); }

rt::Value QuestMobileLocalStorage::configOf(int id) const {
    for (const auto& [key, record] : config_.members())
        if (record["quest_id"].integer(-1) == id) return record;
    return {};
}

// -- selecting the save

// Returns true if `lists_` was read from the current save. The player may have changed to another account since then.
bool QuestMobileLocalStorage::isCurrentSaveLoaded() const {
    if (currentSaveName() != loadedSaveName_) return false;
    const rt::Value questsInSave = Connection::load(currentSaveName())[questsSaveKey];
    if (!questsInSave.isRecord()) return !hasQuestsInSave_; // the save contains no quests, as before
    // If another account of the same social network has logged in, the save has the same name, but contains another object.
    return questsInSave.isSameObject(lists_.data());
}

// Reads the player's quests from the current save and returns true. If they are already loaded, returns false. A save is the
// stored progress of one account, so the quests must be read again when the player has changed to another account.
bool QuestMobileLocalStorage::switchToCurrentSave() {
    // Read the descriptions of all quests. Do this only once, because they are the same for all accounts.
    if (!config_.exists()) config_ = readConfig(LOCAL_CONFIG);
    if (isCurrentSaveLoaded()) return false;

    // Read which quests the player has started and completed.
    const std::string saveName = currentSaveName();
    const rt::Value questsInSave = Connection::load(saveName)[questsSaveKey];
    loadedSaveName_ = saveName;
    hasQuestsInSave_ = questsInSave.isRecord();
    lists_ = QuestLists(questsInSave);

    // Earlier versions of the game stored the quests in a separate file. If this file exists, read it.
    if (!hasQuestsInSave_) migrateFromBinary();
    return true;
}

void QuestMobileLocalStorage::syncWithCurrentSave() {
    const Connection::SaveTransaction together;
    dispatchChange(switchToCurrentSave());
}

void QuestMobileLocalStorage::dispatchChange(bool anotherSave) {
    dispatch(CHANGE, rt::Value::record({{ANOTHER_SAVE, anotherSave}}));
}

void QuestMobileLocalStorage::save() {
    Log::i("[Quest] saveCurrentUserState (" + currentUserNameSave() + ")", lists_.data());
    hasQuestsInSave_ = true;
    Connection::save(rt::Value::record({{std::string(questsSaveKey), lists_.data()}}), loadedSaveName_);
}

// -- handling messages from QuestManager

// Changes the stored quests as described in the message.
void QuestMobileLocalStorage::saveProgress(const rt::Value& message) {
    const Connection::SaveTransaction together; // writes all changes to disk in one step, not before the end of this function
    if (!message.isRecord() || !isCurrentSaveLoaded()) return;
    const bool hasChanged = applyMessage(message);
    if (!hasChanged) return;
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) Connection::load().set(UNSENT_CHANGES_KEY, true); // remains set until the game server has received the quests
    save();                                                         // puts the changed quests into the save
    dispatchChange(/*anotherSave=*/false);
    upload(); // sends an account's quests to the game server, or a guest's save to the save server
}

// Called when something has happened to the player's quests. The message says what has happened (`action`) and usually to which
// quest (`id`). Makes the same change in `lists_`, the stored quests. Returns false if there is nothing to change.
bool QuestMobileLocalStorage::applyMessage(const rt::Value& message) {
    const std::string action = message[Message::ACTION].text();
    const int id = message[Message::QUEST_ID].integer(-1);
    rt::Value activeQuest = lists_.recordOf(id);
    const bool isActive = activeQuest.exists();

    // START: a new quest begins.
    if (action == START) return !isActive && startQuest(id);

    // UPDATE: either the player has made progress, or a quest has a new state.
    if (action == UPDATE) {
        // Progress, for example a collected vegetable. Without an `id`, it counts for all active quests.
        const bool reportsProgress = message.has(Message::EVENT);
        if (reportsProgress) return message.has(Message::VALUE) && countProgress(message);

        // A new state of the quest `id`.
        const bool changesState = isActive && message.has(Message::STATE);
        if (changesState) activeQuest.set("state", message[Message::STATE].integer());
        return changesState;
    }

    // COMPLETE or BOUGHT: the player has completed the quest, or has skipped it for gold.
    const bool isPassed = isActive && (action == COMPLETE || action == BOUGHT);
    if (isPassed) lists_.markPassed(id);
    return isPassed;
}

bool QuestMobileLocalStorage::startQuest(int id) {
    rt::Value record = configOf(id).copy();
    if (id < 0 || !record.isRecord() || lists_.isPassed(id)) return false;
    record.set("state", QuestItem::STATE_NEW);
    lists_.activeQuests().push(record);
    return true;
}

// Adds the reported progress to the quest that the message names, or to all active quests if it names none. Returns false if no
// quest counts the reported event.
bool QuestMobileLocalStorage::countProgress(const rt::Value& message) {
    const bool isForAllQuests = !message.has(Message::QUEST_ID), isForAllItems = !message.has(Message::ITEM_ID);
    const int questId = message[Message::QUEST_ID].integer(), itemId = message[Message::ITEM_ID].integer();
    const auto countsEvent = [&](const rt::Value& condition) {
        const bool countsItem = isForAllItems || condition["item_id"].integer(-1) == itemId;
        return condition["type"] == message[Message::EVENT] && countsItem;
    };
    bool hasCounted = false;
    rt::Value quests = lists_.activeQuests(); // shares its data with `lists_`
    for (rt::Value& quest : quests.items()) {
        if (!isForAllQuests && quest["quest_id"].integer() != questId) continue;
        rt::Value conditions = quest["complete_conditions"];
        const auto condition = std::ranges::find_if(conditions.items(), countsEvent);
        if (condition == conditions.items().end()) continue;
        addProgress(*condition, message);
        hasCounted = true;
    }
    return hasCounted;
}

// Sends a guest's whole save to the save server, or an account's quests to the game server.
void QuestMobileLocalStorage::upload() const {
    // If the device is offline, the game uploads an account's quests later, before the next command to the game server.
    if (!NetworkChecker::isOnline()) return;
    if (lockSaveToSever) {
        Log::i("[Quest] saveQuestsProgress lockSaveToSever!");
        return;
    }
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) {
        Log::i("[Quest] saveQuestsProgress (GUEST)");
        Connection::sendSaveToMobServer();
        return;
    }
    if (!hasAnyProgress()) Log::i("[Quest] warning, all haves are zero");
    Log::i("[Quest] saveQuestsProgress (SOC)::", lists_.data());
    Connection::questsAll();
}

bool QuestMobileLocalStorage::hasAnyProgress() const {
    double totalProgress = 0;
    const rt::Value quests = lists_.activeQuests();
    for (const rt::Value& quest : quests.items()) {
        const rt::Value conditions = quest["complete_conditions"];
        for (const rt::Value& condition : conditions.items()) totalProgress += condition["have"].number();
    }
    return totalProgress != 0;
}

// -- merging quests from the server and from old files

// Adds the quests in `serverData` to the quests that are stored on this device. They usually come from the game server. If both
// contain the same quest, the higher progress counts. `localSave` is only written to the log.
void QuestMobileLocalStorage::syncFromSave(const rt::Value& localSave, const rt::Value& serverData) {
    Log::i("[Quest] syncFromSave :: SAVE =", localSave[questsSaveKey]);
    Log::i("[Quest] syncFromSave :: serverQuestData =", serverData);
    const Connection::SaveTransaction together; // writes all changes to the disk at the end of this function

    // `lists_` contains the quests from the player's save on this device. If another player has logged in, read the quests from
    // this player's save first.
    const bool isAnotherSave = switchToCurrentSave(); // true if it has read another save

    // Add the server's quests, and store the result in the save.
    if (serverData.isRecord()) {
        lists_.merge(QuestLists(serverData.copy()));
        save();
    }
    Log::i("[Quest] syncFromSave :: result =", lists_.data());

    // Tell the rest of the game that the quests may have changed. If they come from another save, the game must also forget the
    // quests of the previous player.
    dispatchChange(isAnotherSave);
}

// Adds the quests that earlier versions of the game stored in a binary file. Does not delete this file. If the same quests are
// added again later, nothing changes, because merge() keeps the higher progress.
void QuestMobileLocalStorage::migrateFromBinary() {
    Log::i("[Quest] migrateFromBinary");
    const std::string& oldFile = loadedSaveName_; // the file had the same name as the save
    if (!isCurrentSaveLoaded() || !rt::storage().exists(oldFile)) return;
    const auto bytes = rt::storage().read(oldFile);
    if (!bytes) return Log::e("Error load quests data from local save");
    lists_.merge(QuestLists(OldQuestFile::read(*bytes)));
    Log::i("[Quest] migrateFromBinary OK");
    save();
}

} // namespace hollyfen
