#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/gpu/Bitmap.h"

#include <functional>
#include <string>

namespace hollyfen {

// Pictures from the network, one download at a time from each host. What does
// not come is asked for again, with a growing pause and while there is a
// network, until nobody waits for it any more; only what the server does not
// have is given up. Avatars become square and are kept for the rest of the run.
class ImageLoaderA {
public:
    using Loaded = std::function<void(const rt::Bitmap&)>;

    // Shows the avatar in the holder, whose first child is its placeholder
    // picture: at once or, behind a spinner, when it has arrived. Who has none
    // gets the game's own.
    static void loadAva(const std::string& url, rt::Sprite& container);
    // No call when there is no such picture, or once `isWanted` says no.
    static void addLoading(const std::string& url, Loaded callback, std::function<bool()> isWanted);
};

} // namespace hollyfen
