#pragma once

#include "level/dialogs/targets/QuestConditionsStat.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// A row of targets in the middle of a holder, with which it goes.
class QuestConditions : public rt::Sprite {
public:
    static constexpr int SLOT = 220; // a target of 190 and a gap

    static QuestConditions& makeTargetConditions(const std::vector<QuestConditionsData>& list, rt::Sprite& holder);
    static QuestConditions& makeResultsConditions(const std::vector<QuestConditionsData>& list, rt::Sprite& holder);
};

} // namespace hollyfen
