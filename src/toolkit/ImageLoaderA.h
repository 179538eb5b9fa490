#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/gpu/Bitmap.h"

#include <functional>
#include <string>

namespace hollyfen {

// Downloads pictures, one at a time from each server. Repeats a failed download, unless the server says that the picture does not
// exist.
class ImageLoaderA {
public:
    using OnLoaded = std::function<void(const rt::Bitmap&)>;

    // Replaces the contents of `container` with the avatar. If the person has no avatar, shows a default picture.
    static void loadAva(const std::string& url, rt::Sprite& container);
    // Downloads a picture and passes it to `callback`. `callback` is not called if the picture does not exist, or if `isWanted`
    // returns false.
    static void addLoading(const std::string& url, OnLoaded callback, std::function<bool()> isWanted);
};

} // namespace hollyfen
