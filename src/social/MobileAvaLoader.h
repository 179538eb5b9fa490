#pragma once

#include "runtime/data/Owner.h"
#include "runtime/gpu/Bitmap.h"
#include "runtime/gpu/Texture.h"

#include <functional>
#include <variant>

namespace hollyfen {

// The player's own picture: that of his social profile, the one stored from an earlier download, or the game's.
class MobileAvaLoader {
public:
    using Picture = std::variant<rt::Bitmap, rt::TexturePtr>; // a photo, or the game's picture
    using Loaded = std::function<void(const Picture&)>;

    // At once, or after a download. Then no call comes when that fails, the owner has ended, or another download has begun.
    static void loadAva(rt::Owner* owner, const Loaded& callback);
    static void loadFromSO(const Loaded& callback); // at once
};

} // namespace hollyfen
