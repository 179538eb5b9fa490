#pragma once

#include "base/Dim.h"
#include "runtime/display/Stage.h"
#include "toolkit/buttons/Button.h"

#include <gtest/gtest.h>

namespace hollyfen {

// Checks that all texts and buttons in `object` are on the screen and readable. Objects in a clipped list may be outside the
// screen.
inline void expectReadable(const rt::DisplayObject& object, bool clipped = false) {
    if (!object.isVisible() || object.name() == "top_holder") return;
    const auto* const text = dynamic_cast<const rt::Text*>(&object);
    if (!clipped && (text || dynamic_cast<const Button*>(&object))) {
        const rt::Rect place = object.boundsIn(rt::stage());
        EXPECT_TRUE(place.left() >= 0 && place.top() >= 0 && place.right() <= Dim::pixelWidth &&
                    place.bottom() <= Dim::pixelHeight)
            << object.name() << " must be completely on the screen";
    }
    if (text) {
        EXPECT_TRUE(text->fits() && text->text().find('{') == std::string::npos)
            << "this text must fit into its box and must not contain a placeholder: " << text->text();
    }
    if (const auto* const parent = dynamic_cast<const rt::Sprite*>(&object))
        for (const rt::DisplayObjectPtr& child : parent->childList()) expectReadable(*child, clipped || parent->clip());
}

} // namespace hollyfen
