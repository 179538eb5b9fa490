#include "quests/QuestManager.h"

#include "quests/QuestEvent.h"
#include "quests/QuestItem.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "server/Connection.h"

#include <fmt/ranges.h>

namespace hollyfen {
namespace {

using Message = QuestMobileLocalStorage::Message;

// Creates a message that reports progress for all active quests that count the event `key`.
rt::Value progressMessage(std::string_view key, int value, int itemId) {
    rt::Value message =
        rt::Value::record({{Message::ACTION, QuestMobileLocalStorage::UPDATE}, {Message::EVENT, key}, {Message::VALUE, value}});
    if (itemId != -1) message.set(Message::ITEM_ID, itemId);
    return message;
}

// Creates a message that reports progress for a single quest.
rt::Value progressMessage(const QuestItem& quest, const QuestConditionItem& condition, int value) {
    rt::Value message = progressMessage(condition.type, value, condition.item_id);
    message.set(Message::QUEST_ID, quest.quest_id);
    return message;
}

} // namespace

void QuestManager::trackStart(std::string_view key, int value, int itemId) {
    if (!areQuestsEnabled("trackStart")) return;
    for (const auto& quest : Quests(inActiveQuests_))
        for (const auto& condition : QuestItem::Conditions(quest->start_conditions))
            if (condition->countsEvent(key, itemId)) condition->updateProgress(value);
}

// Each active quest exists twice: as a QuestItem, and as a record in the save. Adds the progress to both.
void QuestManager::trackProgress(std::string_view key, int value, int itemId) {
    if (!areQuestsEnabled("trackProgress")) return;
    const Connection::SaveTransaction together; // writes all changes of the save to disk in one step
    const bool hasAnyChanged = updateActiveQuests(key, value, itemId);
    if (hasAnyChanged) sendToStorage(progressMessage(key, value, itemId));
}

// Updates the conditions that count the event `key`. Returns false if this changes nothing.
bool QuestManager::updateActiveQuests(std::string_view key, int value, int itemId) {
    bool hasAnyChanged = false;
    for (const auto& quest : active_quests()) {
        if (quest->state() != QuestItem::STATE_ACTIVE) continue;
        for (const auto& condition : QuestItem::Conditions(quest->complete_conditions)) {
            if (!condition->countsEvent(key, itemId)) continue;
            const bool addsValue = condition->track_type == QuestConditionItem::ACCUMULATIVE;
            if (addsValue || condition->progress() != value) hasAnyChanged = true;
            condition->updateProgress(value);
        }
    }
    return hasAnyChanged;
}

void QuestManager::trackProgressOf(const QuestItem& quest, QuestConditionItem& condition, int value) {
    if (!areQuestsEnabled("trackProgress") || quest.state() != QuestItem::STATE_ACTIVE) return;
    const Connection::SaveTransaction together;
    const rt::Value message = progressMessage(quest, condition, value);
    condition.updateProgress(value);
    sendToStorage(message);
}

// The player has won `level`. Counts this win for all quests that count wins of the kind `key`, for example wins against a boss.
void QuestManager::trackProgressOnLevel(std::string_view key, int level) {
    if (!areQuestsEnabled("trackProgressOnLevel")) return;
    const Connection::SaveTransaction together; // writes all changes of the save to disk in one step
    // Use copies of both lists, because countWin() can end a quest, which changes the lists.
    const Quests quests = active_quests();
    for (const auto& quest : quests) {
        const QuestItem::Conditions conditions = quest->complete_conditions;
        for (const auto& condition : conditions) {
            if (condition->type == key) countWin(*quest, *condition, level);
        }
    }
}

// The player has won `level`. A condition can list the same level several times, and the win then counts for each of these
// entries.
void QuestManager::countWin(const QuestItem& quest, QuestConditionItem& condition, int level) {
    const std::size_t entryCount = condition.levels_required.size();
    for (std::size_t i = 0; i < entryCount; ++i) {
        const bool hasQuestEnded = quest.state() != QuestItem::STATE_ACTIVE; // counting an entry can end the quest
        const bool hasFoundEntry = !hasQuestEnded && condition.markNextEntryAsCounted(level);
        if (!hasFoundEntry) return;
        countWonLevel(quest, condition);
    }
}

void QuestManager::countWonLevel(const QuestItem& quest, QuestConditionItem& condition) {
    // Create the message first, because setProgress() may complete and destroy the quest.
    rt::Value message = progressMessage(quest, condition, 1);
    message.set(Message::LEVELS, fmt::format("{}", fmt::join(condition.levels_required, ",")));
    condition.setProgress(QuestConditionItem::newProgress(QuestConditionItem::ACCUMULATIVE, condition.progress(), 1));
    sendToStorage(message);
}

void QuestManager::QueueTrackProgress(std::string_view key, int value, int itemId) {
    const int validItemId = std::max(itemId, -1);
    if (areQuestsEnabled("QueueTrackProgress")) dataToSend_[{std::string(key), validItemId}] += value;
}

void QuestManager::SendQueue() {
    if (areQuestsEnabled("SendQueue")) applyQueue(std::exchange(dataToSend_, {}));
}

void QuestManager::queueTrackProgressWinLevel(std::string_view key, int value) {
    if (areQuestsEnabled("queueTrackProgressWinLevel")) dataToSendWinLevel_[{std::string(key), -1}] += value;
}

void QuestManager::sendQueueAfterWin(bool apply) {
    if (!areQuestsEnabled("sendQueueAfterWin")) return;
    const ProgressQueue queue = std::exchange(dataToSendWinLevel_, {});
    if (apply) applyQueue(queue);
}

// Reports the collected progress to the quests.
void QuestManager::applyQueue(const ProgressQueue& queue) {
    const Connection::SaveTransaction together; // until it is destroyed, changes of the save are not written to disk
    for (const auto& [event, sum] : queue) {
        if (event.key == QuestEvent::BOSS_ON_LEVEL) {
            const int levelOfBoss = event.itemId;         // this event is about a level, not about an item
            trackProgressOnLevel(event.key, levelOfBoss); // without `sum`, because only the first win on a level counts
        } else {
            trackProgress(event.key, sum, event.itemId);
        }
    }
}

rt::Value QuestManager::queuedProgress() const {
    rt::Value entries = rt::Value::list();
    for (const ProgressQueue& queue : {dataToSend_, dataToSendWinLevel_})
        for (const auto& [event, sum] : queue) entries.push(rt::Value::list({event.key, sum, event.itemId}));
    return entries;
}

void QuestManager::clearQueues() {
    dataToSend_.clear();
    dataToSendWinLevel_.clear();
}

// Reports the progress from a won level to the quests. This progress waits in the save until the quests are loaded.
void QuestManager::applyWonLevelProgress() {
    const bool areQuestsLoaded = localStorage_ != nullptr;
    if (!areQuestsLoaded) return;
    const Connection::SaveTransaction together; // saves all changes at the same time, so that no progress is lost
    rt::Value save = Connection::load();
    const rt::Value wonLevelProgress = save[std::string_view(WON_LEVEL_PROGRESS_KEY)];
    const bool wasStored = save.remove(WON_LEVEL_PROGRESS_KEY);
    if (!wasStored) return;
    Connection::save(save);
    ProgressQueue queue;
    for (const rt::Value& entry : wonLevelProgress.items()) { // queuedProgress() has created these entries
        const std::string key = entry[0].text();
        const int sum = entry[1].integer(), itemId = entry[2].integer(-1);
        queue[{key, itemId}] += sum;
    }
    applyQueue(queue);
}

} // namespace hollyfen
