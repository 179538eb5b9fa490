#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// Adds a picture to the window's child `holder`, and scales the picture so that it covers this child. Returns the picture, or
// null if `texture` is null.
inline rt::Picture* showItemPicture(const Container& window, rt::TexturePtr texture, const char* holder = "booster_image") {
    if (!texture) return nullptr;
    const auto picture = rt::make<rt::Picture>(std::move(texture));
    UIParser::fitIn(picture, window.getChild<rt::Sprite>(holder));
    return picture.get();
}

} // namespace hollyfen
