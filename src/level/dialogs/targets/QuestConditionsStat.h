#pragma once

#include "data/RequiredItemVO.h"
#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

struct QuestConditionsData {
    RequiredItemVO item;        // the target: its key, its piece or cell, and the required number
    int questCurrentValue = -1; // number of collected items; -1: unknown
};

// Prepares the targets of a level for the dialogs that show them.
class QuestConditionsStat {
public:
    QuestConditionsStat() = delete;
    // Returns the targets in the order of the level's counters, without targets that have no picture. `collected`: list of {id,
    // count}.
    static std::vector<QuestConditionsData> getConditionsDataList(const rt::Value& level, const rt::Value& collected = {});
};

} // namespace hollyfen
