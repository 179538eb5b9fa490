#include "quests/QuestManager.h"

#include "quests/QuestEvent.h"
#include "quests/QuestItem.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "server/Connection.h"

#include <fmt/ranges.h>

namespace hollyfen {
namespace {

rt::Value progressMessage(std::string_view key, int value, int itemId) {
    rt::Value message = rt::Value::record({{"a", QuestMobileLocalStorage::UPDATE}, {"et", key}, {"c", value}});
    if (itemId != -1) message.set("ii", itemId);
    return message;
}

// Creates a message that reports the progress of a single quest to QuestMobileLocalStorage. The message contains the quest's id.
// Without this id, QuestMobileLocalStorage would change all active quests with the same condition.
rt::Value progressMessage(const QuestItem& quest, const QuestConditionItem& condition, int value) {
    rt::Value message = progressMessage(condition.type, value, condition.item_id);
    message.set("id", quest.quest_id);
    return message;
}

} // namespace

void QuestManager::trackStart(std::string_view key, int value, int itemId) {
    if (!areQuestsEnabled("trackStart")) return;
    for (const auto& quest : Quests(inActiveQuests_))
        for (const auto& condition : QuestItem::Conditions(quest->start_conditions))
            if (condition->countsEvent(key, itemId)) condition->updateProgress(value);
}

void QuestManager::trackProgress(std::string_view key, int value, int itemId) {
    if (!areQuestsEnabled("trackProgress")) return;
    const Connection::SaveTransaction together;
    bool changed = false;
    for (const auto& quest : active_quests()) {
        if (quest->state() != QuestItem::STATE_ACTIVE) continue;
        for (const auto& condition : QuestItem::Conditions(quest->complete_conditions)) {
            if (!condition->countsEvent(key, itemId)) continue;
            changed |= condition->track_type == QuestConditionItem::ACCUMULATIVE || condition->progress() != value;
            condition->updateProgress(value);
        }
    }
    // Store the progress in the save. If updateProgress() has finished a quest, all quests were reloaded from the save, which did
    // not contain the new progress yet. This message makes QuestManager reload them again.
    if (changed) sendToStorage(progressMessage(key, value, itemId));
}

void QuestManager::trackProgressOf(const QuestItem& quest, QuestConditionItem& condition, int value) {
    if (!areQuestsEnabled("trackProgress") || quest.state() != QuestItem::STATE_ACTIVE) return;
    const Connection::SaveTransaction together;
    const rt::Value message = progressMessage(quest, condition, value);
    condition.updateProgress(value);
    sendToStorage(message);
}

void QuestManager::trackProgressOnLevel(std::string_view key, int level) {
    if (!areQuestsEnabled("trackProgressOnLevel")) return;
    const Connection::SaveTransaction together;
    for (const auto& quest : active_quests()) {
        for (const auto& condition : QuestItem::Conditions(quest->complete_conditions)) {
            // If `levels_required` contains a level twice, one win on this level counts twice.
            for (std::size_t left = condition->type == key ? condition->levels_required.size() : 0; left > 0; --left) {
                if (quest->state() != QuestItem::STATE_ACTIVE || !condition->markLevelAsCounted(level)) break;
                rt::Value message = progressMessage(*quest, *condition, 1);
                message.set("l", fmt::format("{}", fmt::join(condition->levels_required, ",")));
                condition->setProgress(
                    QuestConditionItem::newProgress(QuestConditionItem::ACCUMULATIVE, condition->progress(), 1));
                sendToStorage(message);
            }
        }
    }
}

void QuestManager::QueueTrackProgress(std::string_view key, int value, int itemId) {
    if (areQuestsEnabled("QueueTrackProgress")) dataToSend_[{std::string(key), std::max(itemId, -1)}] += value;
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

void QuestManager::applyQueue(const ProgressQueue& queue) {
    const Connection::SaveTransaction together;
    for (const auto& [what, sum] : queue) // for BOSS_ON_LEVEL, `what.second` is the number of the level
        what.first == QuestEvent::BOSS_ON_LEVEL ? trackProgressOnLevel(what.first, what.second)
                                                : trackProgress(what.first, sum, what.second);
}

rt::Value QuestManager::queuedProgress() const {
    rt::Value counts = rt::Value::list();
    for (const ProgressQueue& queue : {dataToSend_, dataToSendWinLevel_})
        for (const auto& [what, sum] : queue) counts.push(rt::Value::list({what.first, sum, what.second}));
    return counts;
}

void QuestManager::clearQueues() {
    dataToSend_.clear();
    dataToSendWinLevel_.clear();
}

void QuestManager::applyWonLevelProgress() {
    if (!localStorage_) return;
    const Connection::SaveTransaction together;
    rt::Value save = Connection::load();
    const rt::Value counts = save[std::string_view(WON_LEVEL_PROGRESS_KEY)];
    if (!save.remove(WON_LEVEL_PROGRESS_KEY)) return;
    Connection::save(save);
    ProgressQueue queue;
    for (const rt::Value& count : counts.items()) queue[{count[0].text(), count[2].integer(-1)}] += count[1].integer();
    applyQueue(queue);
}

} // namespace hollyfen
