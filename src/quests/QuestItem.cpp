#include "quests/QuestItem.h"

#include "base/log/Log.h"
#include "quests/QuestEvent.h"
#include "quests/views/QuestDialog.h"
#include "social/PellSocApi.h"

#include <algorithm>

namespace hollyfen {
namespace {

bool areAllMet(const QuestItem::Conditions& list) { return std::ranges::all_of(list, &QuestConditionItem::isMet); }

// Returns null if the list does not contain the condition.
std::shared_ptr<QuestConditionItem> findConditionById(const QuestItem::Conditions& list, int id) {
    const auto found = std::ranges::find(list, id, &QuestConditionItem::id);
    return found == list.end() ? nullptr : *found;
}

} // namespace

// Creates a quest from its stored data. Returns null if this data is invalid.
std::shared_ptr<QuestItem> QuestItem::create(const rt::Value& record) {
    if (!record.isRecord()) return nullptr;
    const auto quest = std::make_shared<QuestItem>();
    quest->setData(record);
    return quest;
}

QuestConditionItem* QuestItem::getConditionByType(std::string_view type, const Conditions& list) {
    const auto found = std::ranges::find(list, type, &QuestConditionItem::type);
    return found == list.end() ? nullptr : found->get();
}

// Reads the quest from its stored data. Called when the quest is created, and whenever the stored data may have changed.
void QuestItem::setData(const rt::Value& record) {
    const auto self = shared_from_this(); // keeps this quest alive, because a listener may release it
    readTextsAndReward(record);
    if (record.has("state")) setState(record["state"].integer(state_));

    // Read the conditions for starting and for completing the quest. This must come after the state, because new
    // progress can change the state again.
    mergeConditions(record["start_conditions"], start_conditions);
    mergeConditions(record["complete_conditions"], complete_conditions);
}

// Reads everything except for the quest's state and its conditions. If a value is missing in `record`, the quest keeps its old
// value. Only `quest_id` and `skipPrice` become 0.
void QuestItem::readTextsAndReward(const rt::Value& record) {
    quest_id = record["quest_id"].integer();
    skipPrice = record["skipPrice"].integer(); // the player can pay this price to skip the quest
    title = record["title"].text(title);
    description = record["description"].text(description);
    giver = record["giver"].text(giver); // the character who gives the quest to the player, such as the cat

    // This setting adds a button to the quest's window, for a login or for inviting friends.
    needSocialConnect = record["needSocialConnect"].boolean(needSocialConnect);
    // This setting has no effect at present.
    quest_need_connect_soc = record["quest_need_connect_soc"].boolean(quest_need_connect_soc);

    // "seeds" is an older name for gold.
    const rt::Value newReward = record["reward"];
    if (newReward.isRecord())
        reward = {newReward["type"].text("seeds"), newReward["count"].integer(-1), newReward["id"].integer(-1)};
}

// Updates the quest's conditions from their stored data, and adds new conditions to `list`.
void QuestItem::mergeConditions(const rt::Value& records, Conditions& list) {
    for (const rt::Value& record : records.items()) {
        // New progress of an earlier condition can end the quest. destroy() then empties this object, and it must stay empty.
        if (isDestroyed()) return;

        // Update the condition, or create it.
        const std::shared_ptr<QuestConditionItem> condition = findConditionById(list, record["id"].integer());
        if (condition)
            condition->setData(record);
        else if (record.isRecord())
            list.push_back(QuestConditionItem::create(record));
    }
}

// Changes the state of the quest, for example from "active" to "done", and notifies the rest of the game. The constants STATE_...
// list the states in their order.
void QuestItem::setState(int state) {
    // A quest never returns to an earlier state. It also ignores its current state, unless `forceUpdate` asks for a new
    // notification.
    const bool isEarlier = state < state_, isUnchanged = state == state_ && !forceUpdate;
    if (isEarlier || isUnchanged) return;

    // The listeners below can complete and destroy this quest. So keep the object alive, and remember the id.
    const auto self = shared_from_this();
    const int id = quest_id;

    // Change the state.
    forceUpdate = false;
    Log::i("[Quest]", id, "state", state_, "->", state, PellSocApi::network());
    state_ = state;

    // Notify QuestManager, which stores the new state. Then update the quest's window, if it is open.
    dispatch(QuestEvent::QUEST_STATE_CHANGE);
    if (QuestDialog::hasInstance()) QuestDialog::instance().updateQuestStatus(id, state);
}

std::string QuestItem::firstConditionType() const { return complete_conditions.empty() ? "" : complete_conditions.front()->type; }

void QuestItem::waitForStart() {
    for (const auto& condition : start_conditions)
        condition->on(QuestConditionItem::CHANGE, this, &QuestItem::checkStartConditions);
}

void QuestItem::waitForComplete() {
    removeConditionListeners();
    for (const auto& condition : complete_conditions) condition->on(QuestConditionItem::CHANGE, this, &QuestItem::checkComplete);
}

void QuestItem::checkStartConditions() {
    if (areAllMet(start_conditions)) setState(STATE_NEW);
}

void QuestItem::checkComplete() {
    if (state_ != STATE_ACTIVE || isDestroyed() || !areAllMet(complete_conditions)) return;
    removeConditionListeners();
    Log::i("[Quest]", quest_id, "is done");
    setState(STATE_DONE);
}

void QuestItem::removeConditionListeners() {
    for (const Conditions* const list : {&start_conditions, &complete_conditions})
        for (const auto& condition : *list) condition->off(QuestConditionItem::CHANGE, this);
}

// Called for example when the quest has ended, or when the player has changed to another account. Empties this object. Other code
// may still have a pointer to it, and can check isDestroyed().
void QuestItem::destroy() {
    const auto self = shared_from_this(); // keeps this quest alive, because a listener may release it
    quest_id = -1;                        // from now on, isDestroyed() returns true
    dispatch(QuestEvent::QUEST_DESTROY);  // closes the quest's window

    // Remove the conditions.
    removeConditionListeners();
    for (Conditions* const list : {&start_conditions, &complete_conditions})
        for (const auto& condition : std::exchange(*list, {})) condition->destroy();

    // Remove the texts and the reward.
    title = description = giver = {};
    reward = {};
}

} // namespace hollyfen
