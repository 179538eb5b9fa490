#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// What the window says of gifts from the server. Of a gift that the game does not know it says nothing.
struct GiftWording {
    static GiftWording of(const rt::Value& gifts); // a list of at least one

    std::string name, description, count;
    std::string picture; // in the atlas of icons
};

} // namespace hollyfen
