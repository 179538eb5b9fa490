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

rt::Value readConfig(const std::string& given) {
    std::string error;
    const auto config = rt::json::parse(given.empty() ? rt::programFiles().read("data/quests.json").value_or("") : given, &error);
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
    if (currentUserNameSave_ != checkUserName()) return false;
    const rt::Value stored = Connection::load(currentUserNameSave_)[questsSaveKey];
    return hasQuestsInSave_ ? stored.isSameObject(lists_.data()) : !stored.isRecord();
}

// `lists_` contains the quests that were read from a save. If they do not belong to the current save, reads the quests from the
// current save and returns true.
bool QuestMobileLocalStorage::switchToCurrentSave() {
    if (!config_.exists()) config_ = readConfig(LOCAL_CONFIG);
    if (isForCurrentSave()) return false;
    currentUserNameSave_ = checkUserName();
    const rt::Value stored = Connection::load(currentUserNameSave_)[questsSaveKey];
    hasQuestsInSave_ = stored.isRecord();
    lists_ = QuestLists(stored);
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
    if (!message.isRecord() || !isForCurrentSave() || !applyMessage(message)) return;
    if (!PellSocApi::isNO()) Connection::load().set(UNSENT_CHANGES_KEY, true);
    save();
    dispatchChange(false);
    upload();
}

bool QuestMobileLocalStorage::applyMessage(const rt::Value& message) {
    const std::string action = message["a"].text();
    const int id = message["id"].integer(-1);
    rt::Value record = lists_.recordOf(id);
    if (action == START) return !record.exists() && startQuest(id);
    if (action == UPDATE && message.has("et")) return message.has("c") && countProgress(message);
    if (!record.exists()) return false;
    if (action == UPDATE && message.has("st"))
        record.set("state", message["st"].integer());
    else if (action == COMPLETE || action == BOUGHT)
        lists_.markPassed(id);
    else
        return false;
    return true;
}

bool QuestMobileLocalStorage::startQuest(int id) {
    rt::Value record = configOf(id).copy();
    if (id < 0 || !record.isRecord() || lists_.isPassed(id)) return false;
    record.set("state", QuestItem::STATE_NEW);
    lists_.activeQuests().push(record);
    return true;
}

bool QuestMobileLocalStorage::countProgress(const rt::Value& message) {
    const auto isMeant = [&message](const rt::Value& condition) {
        return condition["type"] == message["et"] &&
               (!message.has("ii") || condition["item_id"].integer(-1) == message["ii"].integer());
    };
    bool counted = false;
    for (const rt::Value records = lists_.activeQuests(); const rt::Value& record : records.items()) {
        if (message.has("id") && record["quest_id"].integer() != message["id"].integer()) continue;
        const rt::Value conditions = record["complete_conditions"];
        const auto found = std::ranges::find_if(conditions.items(), isMeant);
        if (found == conditions.items().end()) continue;
        rt::Value condition = *found;
        // If `message` has the member "l", the player has won one of the levels that the quest requires. Such wins are always
        // added up, whatever the condition's track type is.
        const int how = message.has("l") ? QuestConditionItem::ACCUMULATIVE : condition["track_type"].integer(-1);
        condition.set("have", QuestConditionItem::newProgress(how, condition["have"].integer(), message["c"].integer()));
        if (message.has("l")) condition.set("levels_required", message["l"]);
        counted = true;
    }
    return counted;
}

// Without an internet connection, the quests of a logged-in player are sent later, before the next command to the server.
void QuestMobileLocalStorage::upload() const {
    if (!NetworkChecker::isOnline()) return;
    if (lockSaveToSever) return Log::i("[Quest] saveQuestsProgress lockSaveToSever!");
    if (PellSocApi::isNO()) {
        Log::i("[Quest] saveQuestsProgress (GUEST)");
        return Connection::sendSaveToMobServer(false);
    }
    double haves = 0;
    for (const rt::Value records = lists_.activeQuests(); const rt::Value& record : records.items())
        for (const rt::Value conditions = record["complete_conditions"]; const rt::Value& condition : conditions.items())
            haves += condition["have"].number();
    if (haves == 0) Log::i("[Quest] warning, all haves are zero");
    Log::i("[Quest] saveQuestsProgress (SOC)::", lists_.data());
    Connection::questsAll();
}

// -- merging quests from the server and from old files

void QuestMobileLocalStorage::syncFromSave(const rt::Value& liveSave, const rt::Value& serverData) {
    Log::i("[Quest] syncFromSave :: SAVE =", liveSave[questsSaveKey]);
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
    if (!isForCurrentSave() || !rt::storage().exists(currentUserNameSave_)) return;
    const auto bytes = rt::storage().read(currentUserNameSave_);
    if (!bytes) return Log::e("Error load quests data from local save");
    lists_.merge(QuestLists(OldQuestFile::read(*bytes)));
    Log::i("[Quest] migrateFromBinary OK");
    save();
}

} // namespace hollyfen
