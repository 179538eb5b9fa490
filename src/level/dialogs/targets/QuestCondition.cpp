#include "level/dialogs/targets/QuestCondition.h"

#include "base/lang/LangManager.h"
#include "level/dialogs/targets/QuestConditionsStat.h"
#include "level/hud/TargetIcon.h"

namespace hollyfen {

// Shows a target of a level before the level starts: a picture of the item, and how many of these items the player must collect.
void QuestCondition::setData(const QuestConditionsData& data) {
    // These two text fields are only used after the level, see QuestConditionCollected.
    setTextOf("ready", "");
    setTextOf("curr_count", "");

    // Write the number. It is right-aligned, so the space keeps it away from the right edge.
    constexpr const char* gapAtRightEdge = " ";
    setTextOf("count", std::to_string(data.item.requiredCount) + gapAtRightEdge);

    // Show the picture in the middle of its box.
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
