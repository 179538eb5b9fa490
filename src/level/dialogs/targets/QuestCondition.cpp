#include "level/dialogs/targets/QuestCondition.h"

#include "base/lang/LangManager.h"
#include "level/dialogs/targets/QuestConditionsStat.h"
#include "level/hud/TargetIcon.h"

namespace hollyfen {

void QuestCondition::setData(const QuestConditionsData& data) {
    // QuestConditionCollected shows one of these two texts instead of the number.
    setTextOf("ready", "");
    setTextOf("curr_count", "");
    constexpr const char* gapAtRightEdge = " "; // the number is right-aligned
    setTextOf("count", std::to_string(data.item.requiredCount) + gapAtRightEdge);

    const rt::SpritePtr icon = makeTargetIcon(data.item);
    rt::Sprite& box = getChild<rt::Sprite>("icon");
    const rt::Point middle = box.localBounds().centre();
    UIParser::fitIn(icon, box); // scales the icon and adds it to the box
    icon->setPosition(middle.x, middle.y);
}

void QuestConditionCollected::setData(const QuestConditionsData& data) {
    QuestCondition::setData(data);
    setTextOf("count", "");
    if (data.questCurrentValue >= data.item.requiredCount)
        setTextOf("ready", LangManager::get("ready_text"));
    else
        setTextOf("curr_count", std::to_string(data.questCurrentValue) + "/" + std::to_string(data.item.requiredCount));
}

} // namespace hollyfen
