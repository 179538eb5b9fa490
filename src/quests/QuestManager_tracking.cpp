#include "quests/QuestManager.h"

#include "quests/QuestEvent.h"
#include "quests/QuestItem.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "server/Connection.h"

#include <fmt/ranges.h>

namespace hollyfen {
namespace {

using MessageKey = QuestMobileLocalStorage::MessageKey;

// Creates a message that reports progress for all active quests that count the event `key`.
rt::Value progressMessage(std::string_view key, int value, int itemId) {
    rt::Value message = rt::Value::record(
        {{MessageKey::ACTION, QuestMobileLocalStorage::UPDATE}, {MessageKey::COUNTED_EVENT, key}, {MessageKey::VALUE, value}});
    if (itemId != -1) message.set(MessageKey::ITEM_ID, itemId);
    return message;
}

// Creates a message that reports progress for a single quest.
rt::Value progressMessage(const QuestItem& quest, const QuestConditionItem& condition, int value) {
    rt::Value message = progressMessage(condition.type, value, condition.item_id);
    message.set(MessageKey::QUEST_ID, quest.quest_id);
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
    if (hasAnyChanged) saveQuestChange(progressMessage(key, value, itemId));
}

// Called when the player has done something that quests can count, for example collected a vegetable. Updates the progress of the
// active quests that count the event `key`. Returns false if no quest has changed.
bool QuestManager::updateActiveQuests(std::string_view key, int value, int itemId) {
    // New progress can end a quest, which changes the lists of quests and conditions. So loop over copies of both lists.
    bool hasAnyChanged = false;
    const Quests quests = active_quests();
    for (const auto& quest : quests) {
        if (quest->state() != QuestItem::STATE_ACTIVE) continue; // for example, the player has already met all conditions
        const QuestItem::Conditions conditions = quest->complete_conditions;
        for (const auto& condition : conditions) {
            if (!condition->countsEvent(key, itemId)) continue;

            // Some conditions add up all values, for example collected vegetables. Others only keep the latest value, for example
            // the player's level.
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
    saveQuestChange(message);
}

// Some quests ask the player to win certain levels, for example to defeat the bosses of these levels. Called when the player has
// won `level`. Adds the win to all quests that ask for this level. `key` is the kind of win, for example a win against a boss.
void QuestManager::trackProgressOnLevel(std::string_view key, int level) {
    if (!areQuestsEnabled("trackProgressOnLevel")) return;
    const Connection::SaveTransaction together; // writes all changes of the save to disk in one step

    // countWin() adds the win to a quest if the quest asks for this level. This can end the quest, which changes the lists of
    // quests and conditions. So loop over copies of both lists.
    const Quests quests = active_quests();
    for (const auto& quest : quests) {
        const QuestItem::Conditions conditions = quest->complete_conditions;
        for (const auto& condition : conditions) {
            if (condition->type == key) countWin(*quest, *condition, level);
        }
    }
}

// The player has won `level`. Counts this win for a quest that requires wins on certain levels. The quest's list of levels can
// contain the same level several times. The win then counts once for each of these entries.
void QuestManager::countWin(const QuestItem& quest, QuestConditionItem& condition, int level) {
    const std::size_t entryCount = condition.levels_required.size();
    for (std::size_t i = 0; i < entryCount; ++i) {
        // Stop if the previous entry has ended the quest.
        const bool hasQuestEnded = quest.state() != QuestItem::STATE_ACTIVE;

        // Find the next entry for this level that was not counted yet, and mark it as counted. Stop if there is none.
        const bool hasFoundEntry = !hasQuestEnded && condition.markLevelAsWon(level);
        if (!hasFoundEntry) return;

        addOneToProgress(quest, condition);
    }
}

void QuestManager::addOneToProgress(const QuestItem& quest, QuestConditionItem& condition) {
    // Create the message first, because setProgress() may complete and destroy the quest.
    rt::Value message = progressMessage(quest, condition, 1);
    message.set(MessageKey::LEVELS, fmt::format("{}", fmt::join(condition.levels_required, ",")));
    condition.setProgress(QuestConditionItem::newProgress(QuestConditionItem::ACCUMULATIVE, condition.progress(), 1));
    saveQuestChange(message);
}

void QuestManager::QueueTrackProgress(std::string_view key, int value, int itemId) {
    const int validItemId = std::max(itemId, -1);
    if (areQuestsEnabled("QueueTrackProgress")) dataToSend_[{std::string(key), validItemId}] += value;
}

void QuestManager::SendQueue() {
    if (areQuestsEnabled("SendQueue")) trackAllProgress(std::exchange(dataToSend_, {}));
}

void QuestManager::queueTrackProgressWinLevel(std::string_view key, int value) {
    if (areQuestsEnabled("queueTrackProgressWinLevel")) dataToSendWinLevel_[{std::string(key), -1}] += value;
}

void QuestManager::sendQueueAfterWin(bool apply) {
    if (!areQuestsEnabled("sendQueueAfterWin")) return;
    const ProgressQueue queue = std::exchange(dataToSendWinLevel_, {});
    if (apply) trackAllProgress(queue);
}

// During a level, the game collects the player's progress for the quests in a queue. Called after the level. Reports this
// progress to the quests.
void QuestManager::trackAllProgress(const ProgressQueue& queue) {
    // Each report changes the save. While `together` exists, these changes stay in memory. At the end of this function, they are
    // written to disk in one step.
    const Connection::SaveTransaction together;

    // Report each entry of the queue. It consists of an event and a sum, for example "collected carrots" and 12.
    for (const auto& [event, sum] : queue) {
        if (event.key == QuestEvent::BOSS_ON_LEVEL) {
            // The player has defeated a boss. Quests ask for the boss of a certain level. So for this event, `itemId` is the
            // number of the level, not the id of an item. `sum` is not needed, because only the first win on a level counts.
            const int levelOfBoss = event.itemId;
            trackProgressOnLevel(event.key, levelOfBoss);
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

// When the player wins a level, the game first stores the progress for the quests in the save. This function moves the progress
// from there to the quests. It is called after the win, and each time the quests are loaded.
void QuestManager::applyPendingProgress() {
    // If the quests are not loaded yet, leave the progress in the save.
    const bool areQuestsLoaded = localStorage_ != nullptr;
    if (!areQuestsLoaded) return;

    // The save also contains the quests. Write all changes of the save to disk in one step, so that no progress is lost if the
    // game is closed in the meantime.
    const Connection::SaveTransaction together;

    // Take the progress out of the save, so that it counts only once.
    rt::Value save = Connection::load();
    const rt::Value wonLevelProgress = save[std::string_view(PENDING_PROGRESS_KEY)]; // stays valid after remove()
    const bool wasStored = save.remove(PENDING_PROGRESS_KEY);
    if (!wasStored) return;
    Connection::save(save);

    // Convert the stored list back to a queue. queuedProgress() has created this list.
    ProgressQueue queue;
    for (const rt::Value& entry : wonLevelProgress.items()) {
        const std::string key = entry[0].text();
        const int sum = entry[1].integer(), itemId = entry[2].integer(-1);
        queue[{key, itemId}] += sum;
    }

    // Report the progress to the quests, which store it in the save.
    trackAllProgress(queue);
}

} // namespace hollyfen
