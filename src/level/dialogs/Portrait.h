#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// Shows a person's photo in a dialog, with a badge for VIP subscribers.
struct Portrait {
    std::string photo;
    bool vip = false;

    static Portrait ofPlayer();
    // `holder` and `sticker` are the names of the window's children for the photo and the badge.
    void showIn(const Container& window, const char* holder, const char* sticker) const;
};

} // namespace hollyfen
