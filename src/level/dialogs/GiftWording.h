#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// The texts and the picture that a dialog shows for gifts from the server. All members are empty for a single gift of an unknown
// type.
struct GiftWording {
    static GiftWording of(const rt::Value& gifts); // `gifts`: a list with at least one gift

    std::string name, description, count;
    std::string pictureName; // name of a picture in the icon atlas
};

} // namespace hollyfen
