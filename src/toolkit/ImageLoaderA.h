#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/gpu/Bitmap.h"

#include <functional>
#include <string>

namespace hollyfen {

// Downloads pictures, one at a time from each host. A failed download is repeated after a growing pause, as long as the picture
// is wanted. It is not repeated if the server answers that there is no such picture. Avatars are cropped to a square and cached
// until the game ends.
class ImageLoaderA {
public:
    using Loaded = std::function<void(const rt::Bitmap&)>;

    // Shows the avatar in `container`, whose first child must be a placeholder picture. While the avatar is being downloaded, a
    // spinner is shown. People without an avatar get the game's default picture.
    static void loadAva(const std::string& url, rt::Sprite& container);
    // `callback` is not called if there is no such picture, or if `isWanted` returns false.
    static void addLoading(const std::string& url, Loaded callback, std::function<bool()> isWanted);
};

} // namespace hollyfen
