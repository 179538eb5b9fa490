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

constexpr std::string_view questsSaveKey = "questsData";

// Reads the configuration of all quests from `json`, or from the game's file if `json` is empty.
rt::Value readConfig(const std::string& json) {
    std::string error;
    const auto config = rt::json::parse(json.empty() ? rt::programFiles().read("data/quests.json").value_or("") : json, &error);
    if (!config) Log::e("[Quest] the configuration cannot be read:", error);
    return config.value_or(rt::Value::record());
}

} // namespace

rt::Value QuestMobileLocalStorage::configOf(int id) const {
    for (const auto& [key, record] : config_.members())
        if (record["quest_id"].integer(-1) == id) return record;
    return {};
}

// -- selecting the save

std::string QuestMobileLocalStorage::checkUserName() { return PellSocApi::network(); }

bool QuestMobileLocalStorage::isForCurrentSave() const {
    const std::string currentNetwork = checkUserName(); // in spite of its name, returns the code of the player's social network
    if (currentUserNameSave_ != currentNetwork) return false;
    // The current save of the same network can also change, because the device has a separate save for each account.
    const rt::Value storedQuests = Connection::load(currentUserNameSave_)[questsSaveKey];
    if (!hasQuestsInSave_) return !storedQuests.isRecord();
    return storedQuests.isSameObject(lists_.data()); // `lists_` shares its data with the save
}

// `lists_` contains the quests that were read from a save. If they do not belong to the current save, reads the quests from the
// current save and returns true.
bool QuestMobileLocalStorage::switchToCurrentSave() {
    if (!config_.exists()) config_ = readConfig(LOCAL_CONFIG);
    if (isForCurrentSave()) return false;
    currentUserNameSave_ = checkUserName(); // in spite of both names, the code of the player's social network
    const rt::Value storedQuests = Connection::load(currentUserNameSave_)[questsSaveKey];
    hasQuestsInSave_ = storedQuests.isRecord();
    lists_ = QuestLists(storedQuests);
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
    Log::i("[Quest] saveCurrentUserState (" + currentUserNameSave_ + ")", lists_.data());
    hasQuestsInSave_ = true;
    Connection::save(rt::Value::record({{std::string(questsSaveKey), lists_.data()}}), currentUserNameSave_);
}

// -- handling messages from QuestManager

void QuestMobileLocalStorage::saveProgress(const rt::Value& message) {
    const Connection::SaveTransaction together;
    if (!message.isRecord() || !isForCurrentSave()) return;
    const bool hasChanged = applyMessage(message);
    if (!hasChanged) return;
    const bool isGuest = PellSocApi::isNO();
    if (!isGuest) Connection::load().set(UNSENT_CHANGES_KEY, true); // only accounts have quests on the game server
    save();
    dispatchChange(/*anotherSave=*/false);
    upload();
}

// Changes `lists_` as described in the message. The header explains the short names in the message. Returns false if the message
// changes nothing.
bool QuestMobileLocalStorage::applyMessage(const rt::Value& message) {
    const std::string action = message["a"].text();
    const int id = message["id"].integer(-1);
    rt::Value activeQuest = lists_.recordOf(id);
    if (action == START) return !activeQuest.exists() && startQuest(id);
    const bool reportsProgress = action == UPDATE && message.has("et");
    if (reportsProgress) return message.has("c") && countProgress(message);

    if (!activeQuest.exists()) return false;
    const bool reportsState = action == UPDATE && message.has("st");
    if (reportsState) {
        activeQuest.set("state", message["st"].integer());
        return true;
    }
    const bool isPassed = action == COMPLETE || action == BOUGHT;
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

// Adds the reported progress to the quest with the message's "id", or to all active quests if there is no "id". Returns false if
// no quest counts the reported event. Further members of the message:
// - "et" is the kind of event, and "ii" is the id of the item that the event is about.
// - "c" is the reported value.
// - "l" is the new list of the required levels, in which the won levels are marked.
bool QuestMobileLocalStorage::countProgress(const rt::Value& message) {
    const auto countsEvent = [&message](const rt::Value& condition) {
        const bool isSameItem = !message.has("ii") || condition["item_id"].integer(-1) == message["ii"].integer();
        return condition["type"] == message["et"] && isSameItem;
    };
    const bool isLevelWon = message.has("l"); // the player has won one of the levels that the quest requires
    bool hasCounted = false;
    const rt::Value quests = lists_.activeQuests();
    for (const rt::Value& quest : quests.items()) {
        const bool isMeant = !message.has("id") || quest["quest_id"].integer() == message["id"].integer();
        if (!isMeant) continue;
        const rt::Value conditions = quest["complete_conditions"];
        const auto found = std::ranges::find_if(conditions.items(), countsEvent);
        if (found == conditions.items().end()) continue;
        rt::Value condition = *found; // shares its data with the quest, so the following changes are made in the quest
        // The member "have" is the condition's progress. Won levels are always added up, whatever the condition's track type is.
        const int trackType = isLevelWon ? QuestConditionItem::ACCUMULATIVE : condition["track_type"].integer(-1);
        condition.set("have", QuestConditionItem::newProgress(trackType, condition["have"].integer(), message["c"].integer()));
        if (isLevelWon) condition.set("levels_required", message["l"]);
        hasCounted = true;
    }
    return hasCounted;
}

// Sends a guest's whole save to the save server, or an account's quests to the game server.
void QuestMobileLocalStorage::upload() const {
    if (!NetworkChecker::isOnline())
        return; // the game sends an account's quests later, before the next command to the game server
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

void QuestMobileLocalStorage::syncFromSave(const rt::Value& localSave, const rt::Value& serverData) {
    Log::i("[Quest] syncFromSave :: SAVE =", localSave[questsSaveKey]);
    Log::i("[Quest] syncFromSave :: serverQuestData =", serverData);
    const Connection::SaveTransaction together;
    const bool anotherSave = switchToCurrentSave();
    if (serverData.isRecord()) {
        lists_.merge(QuestLists(serverData.copy()));
        save();
    }
    Log::i("[Quest] syncFromSave :: result =", lists_.data());
    dispatchChange(anotherSave);
}

void QuestMobileLocalStorage::migrateFromBinary() {
    Log::i("[Quest] migrateFromBinary");
    const std::string& oldFile = currentUserNameSave_; // earlier versions named the file after the social network
    if (!isForCurrentSave() || !rt::storage().exists(oldFile)) return;
    const auto bytes = rt::storage().read(oldFile);
    if (!bytes) return Log::e("Error load quests data from local save");
    lists_.merge(QuestLists(OldQuestFile::read(*bytes)));
    Log::i("[Quest] migrateFromBinary OK");
    save();
}

} // namespace hollyfen
