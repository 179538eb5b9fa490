#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <string_view>

namespace hollyfen {

class QuestConditionItem;

// Creates the pictures for quests from the icon atlas.
class QuestPictures {
public:
    static rt::PicturePtr named(std::string_view name); // null: the atlas has no such picture
    // Both functions return a sprite with a square picture, whose sides have the length `side`. The sprite is empty if there is
    // no picture.
    static rt::SpritePtr ofBooster(int id, double side);
    static rt::SpritePtr ofCondition(const QuestConditionItem& condition, double side);
};

} // namespace hollyfen
