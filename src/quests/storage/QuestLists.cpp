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

// Copies the progress of each condition from `source` to `target` if it is higher in `source`. Both are records of the same
// quest. The progress consists of the number "have" and the list "levels_required", in which the won levels are marked.
void copyHigherProgress(const rt::Value& source, rt::Value target) {
    const rt::Value sourceConditions = source["complete_conditions"], targetConditions = target["complete_conditions"];
    for (std::size_t i = 0; i < std::min(sourceConditions.size(), targetConditions.size()); ++i) {
        const rt::Value from = sourceConditions[i];
        rt::Value to = targetConditions[i];
        if (from["have"].number() <= to["have"].number()) continue;
        for (const std::string_view member : {"have", "levels_required"})
            if (from.has(member)) to.set(member, from[member]);
    }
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
            // If two records have the same id, the later record is kept.
            std::erase(activeQuests().items(), recordOf(idOf(record)));
            activeQuests().push(record);
        }
    }
}

rt::Value QuestLists::recordOf(int id) const {
    const rt::Value records = activeQuests();
    const auto found = std::ranges::find(records.items(), id, idOf);
    return found == records.items().end() ? rt::Value() : *found;
}

void QuestLists::markPassed(int id) {
    std::erase_if(activeQuests().items(), [id](const rt::Value& record) { return idOf(record) == id; });
    if (!isPassed(id)) passedQuests().push(id);
}

void QuestLists::merge(const QuestLists& other) {
    const rt::Value otherPassedQuests = other.passedQuests(), otherActiveQuests = other.activeQuests();
    for (const rt::Value& id : otherPassedQuests.items()) markPassed(id.integer());

    rt::Value ownActiveQuests = activeQuests();
    for (const rt::Value& otherRecord : otherActiveQuests.items()) {
        if (isPassed(idOf(otherRecord))) continue;
        const auto ownRecord = std::ranges::find(ownActiveQuests.items(), idOf(otherRecord), idOf);
        if (ownRecord == ownActiveQuests.items().end()) {
            ownActiveQuests.push(otherRecord);
        } else if (stateOf(otherRecord) == stateOf(*ownRecord)) {
            copyHigherProgress(/*source=*/*ownRecord, /*target=*/otherRecord); // because `otherRecord` replaces `*ownRecord`
            *ownRecord = otherRecord;
        } else if (stateOf(otherRecord) > stateOf(*ownRecord)) {
            *ownRecord = otherRecord;
        }
    }
}

} // namespace hollyfen
