#include "quests/QuestItem.h"

#include "base/log/Log.h"
#include "quests/QuestEvent.h"
#include "quests/views/QuestDialog.h"
#include "social/PellSocApi.h"

#include <algorithm>

namespace hollyfen {
namespace {

bool areAllMet(const QuestItem::Conditions& list) { return std::ranges::all_of(list, &QuestConditionItem::isMet); }

} // namespace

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

void QuestItem::setData(const rt::Value& record) {
    const auto self = shared_from_this(); // keeps this quest alive, because a listener may release it
    quest_id = record["quest_id"].integer();
    skipPrice = record["skipPrice"].integer();
    title = record["title"].text(title);
    description = record["description"].text(description);
    giver = record["giver"].text(giver);
    needSocialConnect = record["needSocialConnect"].boolean(needSocialConnect);
    quest_need_connect_soc = record["quest_need_connect_soc"].boolean(quest_need_connect_soc); // not used at present
    const rt::Value newReward = record["reward"];
    if (newReward.isRecord())
        reward = {newReward["type"].text("seeds"), newReward["count"].integer(-1), newReward["id"].integer(-1)};
    // Set the state before the conditions. Otherwise, if all conditions are met, checkComplete() would set the state to
    // STATE_DONE, although the record may contain a later state.
    if (record.has("state")) setState(record["state"].integer(state_));
    mergeConditions(record["start_conditions"], start_conditions);
    mergeConditions(record["complete_conditions"], complete_conditions);
}

void QuestItem::mergeConditions(const rt::Value& records, Conditions& list) {
    const rt::Value::Items unchangedRecords = records.items(); // a copy, because a listener may change the original list
    for (const rt::Value& record : unchangedRecords) {
        if (isDestroyed()) return; // by a listener of an earlier condition
        const auto found = std::ranges::find(list, record["id"].integer(), &QuestConditionItem::id);
        if (found != list.end()) {
            const std::shared_ptr<QuestConditionItem> condition = *found; // a listener may remove the condition from `list`
            condition->setData(record);
        } else if (record.isRecord()) {
            list.push_back(QuestConditionItem::create(record));
        }
    }
}

void QuestItem::setState(int state) {
    const bool isLower = state < state_, isSame = state == state_;
    if (isLower || (isSame && !forceUpdate)) return;
    const auto self = shared_from_this(); // keeps this quest alive, because QuestManager releases completed quests
    const int id = quest_id;
    forceUpdate = false;
    Log::i("[Quest]", id, "state", state_, "->", state, PellSocApi::network());
    state_ = state;
    dispatch(QuestEvent::QUEST_STATE_CHANGE);
    if (QuestDialog::hasInstance()) QuestDialog::instance().updateQuestStatus(id, state);
}

std::string QuestItem::firstConditionType() const { return complete_conditions.empty() ? "" : complete_conditions.front()->type; }

void QuestItem::waitForStart() {
    for (const auto& condition : start_conditions) condition->on(QuestConditionItem::CHANGE, this, &QuestItem::checkStart);
}

void QuestItem::waitForComplete() {
    stopListeningToConditions();
    for (const auto& condition : complete_conditions) condition->on(QuestConditionItem::CHANGE, this, &QuestItem::checkComplete);
}

void QuestItem::checkStart() {
    if (areAllMet(start_conditions)) setState(STATE_NEW);
}

void QuestItem::checkComplete() {
    if (state_ != STATE_ACTIVE || isDestroyed() || !areAllMet(complete_conditions)) return;
    stopListeningToConditions();
    Log::i("[Quest]", quest_id, "is done");
    setState(STATE_DONE);
}

void QuestItem::stopListeningToConditions() {
    for (const Conditions* const list : {&start_conditions, &complete_conditions})
        for (const auto& condition : *list) condition->off(QuestConditionItem::CHANGE, this);
}

void QuestItem::destroy() {
    const auto self = shared_from_this(); // keeps this quest alive, because a listener may release it
    quest_id = -1;
    dispatch(QuestEvent::QUEST_DESTROY);
    stopListeningToConditions();
    for (Conditions* const list : {&start_conditions, &complete_conditions})
        for (const auto& condition : std::exchange(*list, {})) condition->destroy();
    title = description = giver = {};
    reward = {};
}

} // namespace hollyfen
