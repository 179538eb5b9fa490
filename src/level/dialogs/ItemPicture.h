#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// Scales a picture to fit into the window's child `holder` and adds it there. Returns the picture; null if there is no texture.
inline rt::Picture* showItemPicture(const Container& window, rt::TexturePtr texture, const char* holder = "booster_image") {
    if (!texture) return nullptr;
    const auto picture = rt::make<rt::Picture>(std::move(texture));
    UIParser::fitIn(picture, window.getChild<rt::Sprite>(holder));
    return picture.get();
}

} // namespace hollyfen
