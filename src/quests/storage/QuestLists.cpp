#include "quests/storage/QuestLists.h"

#include "base/log/Log.h"
#include "quests/QuestItem.h"

#include <algorithm>

namespace hollyfen {
namespace {

int idOf(const rt::Value& record) { return record["quest_id"].integer(-1); }
int stateOf(const rt::Value& record) { return record["state"].integer(); }

bool isReadable(const rt::Value& record) {
    const rt::Value conditions = record["complete_conditions"];
    return idOf(record) >= 0 && stateOf(record) >= QuestItem::STATE_NEW && stateOf(record) <= QuestItem::STATE_COMPLETE &&
           !conditions.items().empty() && std::ranges::all_of(conditions.items(), &rt::Value::isRecord);
}

// Called when the same quest comes from two sources, for example from this device and from the server. Returns a copy of `record`
// in which each condition has the higher progress of the two.
rt::Value mergeProgress(const rt::Value& record, const rt::Value& other) {
    rt::Value result = record.copy();
    rt::Value conditions = result["complete_conditions"]; // not a copy: changes to this list also change `result`
    const rt::Value otherConditions = other["complete_conditions"];
    for (std::size_t i = 0; i < std::min(conditions.size(), otherConditions.size()); ++i) {
        rt::Value& condition = conditions.items()[i];
        const rt::Value otherCondition = otherConditions[i];

        // If the other progress is higher, copy it. It consists of a number ("have") and the list of levels that the player must
        // win. This list also says which of these levels were already won.
        if (otherCondition["have"].number() <= condition["have"].number()) continue;
        for (const std::string_view member : {"have", "levels_required"})
            if (otherCondition.has(member)) condition.set(member, otherCondition[member]);
    }
    return result;
}

} // namespace

// Takes over the player's quests from `data`, which comes from a save, the server or an old file. Leaves out all entries that are
// not valid.
QuestLists::QuestLists(rt::Value data) : data_(data.isRecord() ? std::move(data) : rt::Value::record()) {
    // Replace both lists by empty lists.
    const rt::Value receivedActiveQuests = activeQuests(), receivedPassedQuests = passedQuests();
    data_.set("activeQuests", rt::Value::list());
    data_.set("passedQuests", rt::Value::list());

    // Add the valid entries again. The passed quests come first, because a passed quest cannot be active.
    for (const rt::Value& id : receivedPassedQuests.items())
        if (id.integer(-1) >= 0) markPassed(id.integer());
    for (const rt::Value& record : receivedActiveQuests.items()) addReceivedQuest(record);
}

// `record` comes from the list of active quests in a save, on the server or in an old file. If it is valid, adds this quest to
// the right list.
void QuestLists::addReceivedQuest(const rt::Value& record) {
    const int id = idOf(record);
    if (!isReadable(record)) {
        Log::e("Error read byttes data of current state of quests. Error state: unreadable quest", id);
    } else if (stateOf(record) == QuestItem::STATE_COMPLETE) {
        markPassed(id); // the player has completed this quest, so it is no longer active
    } else if (!isPassed(id)) {
        removeActiveQuest(id); // removes an earlier record of the same quest
        activeQuests().push(record);
    }
}

rt::Value QuestLists::recordOf(int id) const {
    const rt::Value records = activeQuests();
    const auto found = std::ranges::find(records.items(), id, idOf);
    return found == records.items().end() ? rt::Value() : *found;
}

void QuestLists::removeActiveQuest(int id) {
    std::erase_if(activeQuests().items(), [id](const rt::Value& record) { return idOf(record) == id; });
}

void QuestLists::markPassed(int id) {
    removeActiveQuest(id);
    if (!isPassed(id)) passedQuests().push(id);
}

// Adds the player's quests from another source, for example from the server. `data_` then contains the quests from both sources.
// For a quest that is in both, the record with more progress counts.
void QuestLists::merge(const QuestLists& other) {
    // First add the passed quests, that is, the quests that the player has completed. If a quest is active here but passed in
    // `other`, markPassed() also removes it from the active quests.
    const rt::Value otherPassedQuests = other.passedQuests(), otherActiveQuests = other.activeQuests();
    for (const rt::Value& id : otherPassedQuests.items()) markPassed(id.integer());

    // Then add the active quests. `ownActiveQuests` is not a copy, so changes to this list also change `data_`.
    rt::Value ownActiveQuests = activeQuests();
    for (const rt::Value& otherRecord : otherActiveQuests.items()) {
        if (isPassed(idOf(otherRecord))) continue;
        const auto ownRecord = std::ranges::find(ownActiveQuests.items(), idOf(otherRecord), idOf);
        if (ownRecord == ownActiveQuests.items().end()) {
            // Only the other source contains this quest.
            ownActiveQuests.push(otherRecord);
        } else if (stateOf(otherRecord) == stateOf(*ownRecord)) {
            // Both have the same state, for example "active". Keep the higher progress.
            *ownRecord = mergeProgress(otherRecord, *ownRecord);
        } else if (stateOf(otherRecord) > stateOf(*ownRecord)) {
            // The states are numbers: a higher number is a later state. The other record has a later state, for example "done"
            // instead of "active". So it replaces the own record.
            *ownRecord = otherRecord;
        }
    }
}

} // namespace hollyfen
