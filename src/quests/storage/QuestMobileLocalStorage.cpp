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

using MessageKey = QuestMobileLocalStorage::MessageKey;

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
    const bool isLevelWon = message.has(MessageKey::LEVELS); // the player has won one of the levels that the quest requires
    // Won levels are always added up, whatever the condition's track type is.
    const int trackType = isLevelWon ? QuestConditionItem::ACCUMULATIVE : condition["track_type"].integer(-1);
    const int previousProgress = condition["have"].integer(), value = message[MessageKey::VALUE].integer();
    condition.set("have", QuestConditionItem::newProgress(trackType, previousProgress, value));
    if (isLevelWon) condition.set("levels_required", message[MessageKey::LEVELS]);
}

// Remembers in the save that the game server has not received the latest changes of the quests. A guest's save needs no such
// mark, because the game always uploads a guest's whole save.
void markChangesAsUnsent() {
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) Connection::load().set(QuestMobileLocalStorage::UNSENT_CHANGES_KEY, true);
}

} // namespace

std::string QuestMobileLocalStorage::checkUserName() { return PellSocApi::network(); }

rt::Value QuestMobileLocalStorage::configOf(int id) const {
    for (const auto& [key, record] : config_.members())
        if (record["quest_id"].integer(-1) == id) return record;
    return {};
}

// -- selecting the save

// Returns true if `questLists_` was read from the current save. The player may have changed to another account since then.
bool QuestMobileLocalStorage::isCurrentSaveLoaded() const {
    if (currentSaveName() != loadedSaveName_) return false;
    const rt::Value questsInSave = Connection::load(currentSaveName())[questsSaveKey];
    if (!questsInSave.isRecord()) return !hasQuestsInSave_; // the save contains no quests, as before
    // If another account of the same social network has logged in, the save has the same name, but contains another object.
    return questsInSave.isSameObject(questLists_.data());
}

// Reads the player's quests from the current save. A save is the stored progress of one account. So this function is called again
// when the player has changed to another account.
void QuestMobileLocalStorage::loadCurrentSave() {
    // Read the descriptions of all quests. Do this only once, because they are the same for all accounts.
    if (!config_.exists()) config_ = readConfig(LOCAL_CONFIG);

    // Read which quests the player has started and completed.
    const std::string saveName = currentSaveName();
    const rt::Value questsInSave = Connection::load(saveName)[questsSaveKey];
    loadedSaveName_ = saveName;
    hasQuestsInSave_ = questsInSave.isRecord();
    questLists_ = QuestLists(questsInSave);

    // Earlier versions of the game stored the quests in a separate file. If this file exists, read it.
    if (!hasQuestsInSave_) migrateFromBinary();
}

void QuestMobileLocalStorage::syncWithCurrentSave() {
    const Connection::SaveTransaction together;
    const bool isAnotherSave = !isCurrentSaveLoaded();
    if (isAnotherSave) loadCurrentSave();
    dispatchChange(isAnotherSave);
}

void QuestMobileLocalStorage::dispatchChange(bool anotherSave) {
    dispatch(CHANGE, rt::Value::record({{HAS_SWITCHED_SAVE, anotherSave}}));
}

void QuestMobileLocalStorage::save() {
    Log::i("[Quest] saveCurrentUserState (" + currentUserNameSave() + ")", questLists_.data());
    hasQuestsInSave_ = true;
    Connection::save(rt::Value::record({{std::string(questsSaveKey), questLists_.data()}}), loadedSaveName_);
}

// -- handling messages from QuestManager

// Called when something has happened to a quest, for example when the player has made progress. `message` describes what has
// happened. Stores the change in the player's save, and sends it to a server.
void QuestMobileLocalStorage::saveProgress(const rt::Value& message) {
    const Connection::SaveTransaction together; // writes all changes to the disk in one step, at the end of this function

    // Ignore the message if the player has changed to another account, because the loaded quests belong to the previous account.
    if (!message.isRecord() || !isCurrentSaveLoaded()) return;

    // Change the quest in `questLists_`, and write this list into the save.
    const bool hasChanged = applyMessage(message);
    if (!hasChanged) return;
    markChangesAsUnsent();
    save();

    dispatchChange(/*anotherSave=*/false); // tells the rest of the game that the quests have changed
    upload();                              // if the device is offline, the game does this later
}

// Called when something has happened to the player's quests. Changes `questLists_`, the stored quests, in the same way. Returns
// false if there is nothing to change. The message contains an `action`, and usually the `id` of a quest:
// - START: the quest begins.
// - UPDATE with an event: the player has made progress, for example collected a vegetable. Without an `id`, the progress counts
//   for all active quests.
// - UPDATE with a state: the active quest has a new state.
// - COMPLETE: the player has completed the active quest.
// - BOUGHT: the player has skipped the active quest for gold.
bool QuestMobileLocalStorage::applyMessage(const rt::Value& message) {
    const std::string action = message[MessageKey::ACTION].text();
    const int id = message[MessageKey::QUEST_ID].integer(-1);
    const bool isActive = questLists_.recordOf(id).exists();

    // START
    if (action == START) return !isActive && startQuest(id);

    // UPDATE
    if (action == UPDATE) {
        // The player has made progress. Add it to the quests that count it.
        const bool reportsProgress = message.has(MessageKey::COUNTED_EVENT);
        if (reportsProgress) return message.has(MessageKey::VALUE) && addProgressToQuests(message);

        // The quest has a new state. Store it.
        const bool changesState = isActive && message.has(MessageKey::STATE);
        if (changesState) questLists_.setState(id, message[MessageKey::STATE].integer());
        return changesState;
    }

    // COMPLETE or BOUGHT. In both cases, the quest has ended. Move it from the active quests to the passed quests.
    const bool isPassed = isActive && (action == COMPLETE || action == BOUGHT);
    if (isPassed) questLists_.markPassed(id);
    return isPassed;
}

bool QuestMobileLocalStorage::startQuest(int id) {
    rt::Value record = configOf(id).copy();
    if (id < 0 || !record.isRecord() || questLists_.isPassed(id)) return false;
    record.set("state", QuestItem::STATE_NEW);
    questLists_.activeQuests().push(record);
    return true;
}

// Called when the player has made progress. Adds this progress to the stored quests that count it. Returns false if there are no
// such quests.
bool QuestMobileLocalStorage::addProgressToQuests(const rt::Value& message) {
    // The message can name a single quest and a single item. Otherwise, the progress counts for all quests or for all items.
    const bool isForAllQuests = !message.has(MessageKey::QUEST_ID), isForAllItems = !message.has(MessageKey::ITEM_ID);
    const int questId = message[MessageKey::QUEST_ID].integer(), itemId = message[MessageKey::ITEM_ID].integer();

    // Returns true if the condition counts this event, for example "collected vegetables", and this item, for example carrots.
    const auto countsEvent = [&](const rt::Value& condition) {
        const bool countsItem = isForAllItems || condition["item_id"].integer(-1) == itemId;
        return condition["type"] == message[MessageKey::COUNTED_EVENT] && countsItem;
    };

    // In each quest, add the progress to the first condition that counts it.
    bool hasCounted = false;
    rt::Value quests = questLists_.activeQuests(); // not a copy: changes to this list also change `questLists_`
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

// Called when the player's quests have changed. Sends them to a server.
void QuestMobileLocalStorage::upload() const {
    if (!NetworkChecker::isOnline()) return; // the game sends the quests later

    // This flag is set while the game loads the quests from the save. They must not overwrite newer quests on the server.
    if (lockSaveToSever) {
        Log::i("[Quest] saveQuestsProgress lockSaveToSever!");
        return;
    }

    // A guest is a player without an account. Send the guest's whole save, which contains the quests, to the save server.
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) {
        Log::i("[Quest] saveQuestsProgress (GUEST)");
        Connection::sendSaveToMobServer();
        return;
    }

    // Send an account's quests to the game server.
    if (!hasAnyProgress()) Log::i("[Quest] warning, all haves are zero"); // "have" is the player's progress in a quest
    Log::i("[Quest] saveQuestsProgress (SOC)::", questLists_.data());
    Connection::questsAll();
}

// Returns true if the player has made progress in any active quest. Only used for a warning in the log.
bool QuestMobileLocalStorage::hasAnyProgress() const {
    // Add up the progress ("have") of all conditions of all active quests.
    double totalProgress = 0;
    const rt::Value quests = questLists_.activeQuests();
    for (const rt::Value& quest : quests.items()) {
        const rt::Value conditions = quest["complete_conditions"];
        for (const rt::Value& condition : conditions.items()) totalProgress += condition["have"].number();
    }
    return totalProgress != 0;
}

// -- merging quests from the server and from old files

// Called for example when the game server has sent the player's quests, `serverData`. Adds them to the quests in the player's
// save on this device. If both contain the same quest, the higher progress counts.
void QuestMobileLocalStorage::syncFromSave(const rt::Value& saveForLog, const rt::Value& serverData) {
    // Write the quests from both sources to the log.
    Log::i("[Quest] syncFromSave :: SAVE =", saveForLog[questsSaveKey]);
    Log::i("[Quest] syncFromSave :: serverQuestData =", serverData);

    const Connection::SaveTransaction together; // writes all changes to the disk in one step, at the end of this function

    // Read the quests from the save, unless they are already loaded.
    const bool isNewSave = !isCurrentSaveLoaded(); // for example after a login
    if (isNewSave) loadCurrentSave();

    // Add the server's quests, and write the result into the save.
    if (serverData.isRecord()) {
        questLists_.merge(QuestLists(serverData.copy()));
        save();
    }
    Log::i("[Quest] syncFromSave :: result =", questLists_.data());

    // Tell QuestManager that the quests may have changed. If the save is new, it also removes the quests of the previous save.
    dispatchChange(/*anotherSave=*/isNewSave);
}

// Earlier versions of the game stored the player's quests in a binary file. If this file exists, adds its quests to the save.
void QuestMobileLocalStorage::migrateFromBinary() {
    Log::i("[Quest] migrateFromBinary");
    const std::string& oldFile = loadedSaveName_; // older versions stored the quests in a file with this name
    if (!isCurrentSaveLoaded() || !rt::storage().exists(oldFile)) return;
    const auto bytes = rt::storage().read(oldFile);
    if (!bytes) return Log::e("Error load quests data from local save");

    // Add the quests. The file is not deleted, so this can happen several times. This does no harm, because merge() keeps the
    // higher progress.
    questLists_.merge(QuestLists(OldQuestFile::read(*bytes)));
    Log::i("[Quest] migrateFromBinary OK");
    save(); // writes the quests into the player's save
}

} // namespace hollyfen
