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

// If a condition has made more progress in `other`, copies this progress to `record`. Both are records of the same quest.
void copyHigherProgress(const rt::Value& record, const rt::Value& other) {
    const rt::Value conditions = record["complete_conditions"], others = other["complete_conditions"];
    for (std::size_t i = 0; i < std::min(conditions.size(), others.size()); ++i) {
        if (others[i]["have"].number() <= conditions[i]["have"].number()) continue;
        for (const std::string_view member : {"have", "levels_required"})
            if (others[i].has(member)) conditions[i].set(member, others[i][member]);
    }
}

} // namespace

QuestLists::QuestLists(rt::Value data) : data_(data.isRecord() ? std::move(data) : rt::Value::record()) {
    const rt::Value records = activeQuests(), ids = passedQuests();
    data_.set("activeQuests", rt::Value::list());
    data_.set("passedQuests", rt::Value::list());
    for (const rt::Value& id : ids.items())
        if (id.integer(-1) >= 0) markPassed(id.integer());
    for (const rt::Value& record : records.items()) {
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
    for (const rt::Value ids = other.passedQuests(); const rt::Value& id : ids.items()) markPassed(id.integer());
    rt::Value list = activeQuests();
    for (const rt::Value records = other.activeQuests(); const rt::Value& theirs : records.items()) {
        if (isPassed(idOf(theirs))) continue;
        const auto own = std::ranges::find(list.items(), idOf(theirs), idOf);
        if (own == list.items().end()) {
            list.push(theirs);
        } else if (stateOf(theirs) >= stateOf(*own)) {
            if (stateOf(theirs) == stateOf(*own)) copyHigherProgress(theirs, *own);
            *own = theirs;
        }
    }
}

} // namespace hollyfen
