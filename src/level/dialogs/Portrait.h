#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// Shows the photo of the player or of a friend in a dialog. If this person has the VIP subscription, a badge is shown on the
// photo.
struct Portrait {
    std::string photoUrl;
    bool isVip = false;

    static Portrait ofPlayer();
    // `holder` and `sticker` are the names of the window's children for the photo and the badge.
    void showIn(const Container& window, const char* holder, const char* sticker) const;
};

} // namespace hollyfen
