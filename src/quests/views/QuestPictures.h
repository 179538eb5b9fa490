#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

#include <string_view>

namespace hollyfen {

class QuestConditionItem;

// Creates the pictures for quests from the icon atlas.
class QuestPictures {
public:
    static rt::PicturePtr createPicture(std::string_view name); // returns null if the atlas does not contain this picture
    // `createBoosterPicture` and `createConditionPicture` return a square sprite with sides of the length `side`. Pictures that
    // are missing in the atlas are left out.
    static rt::SpritePtr createBoosterPicture(int id, double side);
    static rt::SpritePtr createConditionPicture(const QuestConditionItem& condition, double side);
};

} // namespace hollyfen
