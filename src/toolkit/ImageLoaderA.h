#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/gpu/Bitmap.h"

#include <functional>
#include <string>

namespace hollyfen {

// Downloads pictures from web servers, one picture at a time from each server. A failed download is repeated after a pause, which
// grows with every failure. The loader gives up if nobody needs the picture any more, or if the server answers that the picture
// does not exist. Avatars are cropped to a square and stay in memory until the program exits.
class ImageLoaderA {
public:
    using Loaded = std::function<void(const rt::Bitmap&)>;

    // Shows the avatar in `container`, where it replaces the placeholder picture. While the avatar is being downloaded, a spinner
    // is shown. If a person has no avatar, the game's default picture is shown.
    static void loadAva(const std::string& url, rt::Sprite& container);
    // Downloads a picture and passes it to `callback`. `callback` is not called if the picture does not exist, or if `isWanted`
    // returns false.
    static void addLoading(const std::string& url, Loaded callback, std::function<bool()> isWanted);
};

} // namespace hollyfen
