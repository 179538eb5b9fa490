#pragma once

#include "level/dialogs/targets/QuestConditionsStat.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows the targets of a level in a row.
class QuestConditions : public rt::Sprite {
public:
    static constexpr int SLOT_WIDTH = 220; // each slot contains one target, which is 190 wide

    // Both functions create a row of targets in the middle of `holder`. The row is disposed together with `holder`.
    static QuestConditions& makeTargetConditions(const std::vector<QuestConditionsData>& list, rt::Sprite& holder);
    static QuestConditions& makeResultsConditions(const std::vector<QuestConditionsData>& list, rt::Sprite& holder);
};

} // namespace hollyfen
