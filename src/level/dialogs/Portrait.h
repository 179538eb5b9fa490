#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// Shows a person in a dialog: the photo, and a badge above it if the person is a subscriber.
struct Portrait {
    std::string photo;
    bool vip = false;

    static Portrait ofPlayer();
    void showIn(const Container& window, const char* holder, const char* sticker) const;
};

} // namespace hollyfen
