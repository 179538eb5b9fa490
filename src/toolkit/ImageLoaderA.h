#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/gpu/Bitmap.h"

#include <functional>
#include <string>

namespace hollyfen {

// Pictures from the network, one download at a time from each host. Avatars become square and are kept for the rest of the run.
class ImageLoaderA {
public:
    using Loaded = std::function<void(const rt::Bitmap&)>;

    // Shows the avatar in the holder, whose first child is its placeholder picture: at once or, behind a spinner, when it has
    // arrived.
    static void loadAva(const std::string& url, rt::Sprite& container);
    // No call when the picture cannot be had, or once `isWanted` says no: then it is not asked for again either.
    static void addLoading(const std::string& url, Loaded callback, std::function<bool()> isWanted = {});
    static void onRestoreAddLoading(const std::string& url,
                                    Loaded callback); // before all others: its place on the screen is empty
};

} // namespace hollyfen
