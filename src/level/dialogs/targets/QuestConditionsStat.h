#pragma once

#include "data/RequiredItemVO.h"
#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

struct QuestConditionsData {
    RequiredItemVO item;        // its key, its piece or cell, and how many are asked for
    int questCurrentValue = -1; // collected; -1: not told
};

// The targets of a level as its windows show them.
class QuestConditionsStat {
public:
    QuestConditionsStat() = delete;
    // In the order of the level's counters, without those that have no picture. `collected`: list of {id, count}.
    static std::vector<QuestConditionsData> getConditionsDataList(const rt::Value& level, const rt::Value& collected = {});
};

} // namespace hollyfen
