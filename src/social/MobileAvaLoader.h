#pragma once

#include "runtime/data/Owner.h"
#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/Texture.h"

#include <functional>
#include <variant>

namespace hollyfen {

// Loads the player's avatar: the photo from the social profile, the photo stored by an earlier download, or the game's default
// picture.
class MobileAvaLoader {
public:
    using Picture = std::variant<rt::Bitmap, rt::TexturePtr>; // a photo, or the default picture
    using Loaded = std::function<void(const Picture&)>;

    // Calls back immediately or after a download. There is no callback if the download fails, the owner is destroyed or a newer
    // download has begun.
    static void loadAva(rt::Owner* owner, const Loaded& callback);
    static void loadFromSO(const Loaded& callback); // calls back immediately
};

} // namespace hollyfen
