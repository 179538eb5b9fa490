#pragma once

#include "level/dialogs/targets/QuestConditionsStat.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// A row of targets in the middle of `holder`. It is disposed together with the holder.
class QuestConditions : public rt::Sprite {
public:
    static constexpr int SLOT = 220; // width of a target (190) and the gap

    static QuestConditions& makeTargetConditions(const std::vector<QuestConditionsData>& list, rt::Sprite& holder);
    static QuestConditions& makeResultsConditions(const std::vector<QuestConditionsData>& list, rt::Sprite& holder);
};

} // namespace hollyfen
