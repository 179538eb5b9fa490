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

// Returns a copy of `record`. If a condition has a higher progress in `other`, which describes the same quest, the copy gets this
// progress. It consists of the number "have" and the list "levels_required", in which the won levels are marked.
rt::Value withHigherProgress(const rt::Value& record, const rt::Value& other) {
    const rt::Value result = record.copy();
    const rt::Value conditions = result["complete_conditions"], otherConditions = other["complete_conditions"];
    for (std::size_t i = 0; i < std::min(conditions.size(), otherConditions.size()); ++i) {
        rt::Value condition = conditions[i]; // shares its data with `result`
        const rt::Value otherCondition = otherConditions[i];
        if (otherCondition["have"].number() <= condition["have"].number()) continue;
        for (const std::string_view member : {"have", "levels_required"})
            if (otherCondition.has(member)) condition.set(member, otherCondition[member]);
    }
    return result;
}

} // namespace

QuestLists::QuestLists(rt::Value data) : data_(data.isRecord() ? std::move(data) : rt::Value::record()) {
    // Build both lists again, because the stored lists may contain unreadable, completed or repeated quests.
    const rt::Value storedQuests = activeQuests(), storedPassedIds = passedQuests();
    data_.set("activeQuests", rt::Value::list());
    data_.set("passedQuests", rt::Value::list());
    for (const rt::Value& id : storedPassedIds.items())
        if (id.integer(-1) >= 0) markPassed(id.integer());
    for (const rt::Value& record : storedQuests.items()) {
        if (!isReadable(record)) {
            Log::e("Error read byttes data of current state of quests. Error state: unreadable quest", idOf(record));
        } else if (stateOf(record) == QuestItem::STATE_COMPLETE) {
            markPassed(idOf(record));
        } else if (!isPassed(idOf(record))) {
            removeActiveQuest(idOf(record)); // if two records have the same id, the later record is kept
            addActiveQuest(record);
        }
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

void QuestLists::merge(const QuestLists& other) {
    const rt::Value otherPassedQuests = other.passedQuests(), otherActiveQuests = other.activeQuests();
    for (const rt::Value& id : otherPassedQuests.items()) markPassed(id.integer());

    rt::Value ownActiveQuests = activeQuests(); // not a copy: changes to this list also change `data_`
    for (const rt::Value& otherRecord : otherActiveQuests.items()) {
        if (isPassed(idOf(otherRecord))) continue;
        const auto ownRecord = std::ranges::find(ownActiveQuests.items(), idOf(otherRecord), idOf);
        if (ownRecord == ownActiveQuests.items().end()) {
            ownActiveQuests.push(otherRecord);
        } else if (stateOf(otherRecord) == stateOf(*ownRecord)) {
            *ownRecord = withHigherProgress(otherRecord, *ownRecord);
        } else if (stateOf(otherRecord) > stateOf(*ownRecord)) {
            *ownRecord = otherRecord;
        }
    }
}

} // namespace hollyfen
