#pragma once

#include "runtime/data/CallbackOwner.h"
#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/Texture.h"

#include <functional>
#include <variant>

namespace hollyfen {

// Loads the player's avatar: the photo from the social network, or else the stored photo, or else the game's default picture.
class MobileAvaLoader {
public:
    using Picture = std::variant<rt::Bitmap, rt::TexturePtr>; // a photo, or the default picture
    using OnLoaded = std::function<void(const Picture&)>;

    // Calls `callback` with the avatar, immediately or after a download. `callback` is not called if the download fails or a
    // newer download begins.
    static void loadAva(rt::CallbackOwner* owner, const OnLoaded& callback);
    // Immediately calls `callback` with the stored photo, or with the default picture if no photo is stored.
    static void loadFromSO(const OnLoaded& callback);
};

} // namespace hollyfen
