#pragma once

#include "data/RequiredItemVO.h"
#include "runtime/data/Value.h"

#include <vector>

namespace hollyfen {

struct QuestConditionsData {
    RequiredItemVO item;        // the target: what the player must collect or remove, and how many
    int questCurrentValue = -1; // how many items the player has collected; -1: unknown
};

// Prepares the targets of a level for the dialogs that show them.
class QuestConditionsStat {
public:
    QuestConditionsStat() = delete;
    // Returns the targets that have a picture, in the order in which the level displays them.
    // `collected`: a list of records {id, count}. `id` is the key of a target.
    static std::vector<QuestConditionsData> getConditionsDataList(const rt::Value& level, const rt::Value& collected = {});
};

} // namespace hollyfen
