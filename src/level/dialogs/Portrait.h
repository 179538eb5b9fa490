#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// A person in a window: the photo in its holder, and the badge of a subscriber over it.
struct Portrait {
    std::string photo;
    bool vip = false;

    static Portrait ofPlayer();
    void showIn(const Container& window, const char* holder, const char* sticker) const;
};

} // namespace hollyfen
