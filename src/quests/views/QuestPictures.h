#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <string_view>

namespace hollyfen {

class QuestConditionItem;

// What the quests show of the atlas of icons.
class QuestPictures {
public:
    static rt::PicturePtr named(std::string_view name); // or none
    // Squares of that side; empty where there is nothing to show.
    static rt::SpritePtr ofBooster(int id, double side);
    static rt::SpritePtr ofCondition(const QuestConditionItem& condition, double side);
};

} // namespace hollyfen
