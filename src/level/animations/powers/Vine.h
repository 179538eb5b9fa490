#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// What grows from its origin along a line of cells: to the right, until it is turned.
class Vine : public rt::Sprite {
public:
    explicit Vine(int cells) : cells_(cells) {}

protected:
    static rt::TexturePtr textureNamed(std::string_view name);
    // The picture stretches over so many cells, then over one more while it fades.
    void grow(const rt::PicturePtr& picture, int cells, double seconds, double fadeSeconds);

    const int cells_;
};

} // namespace hollyfen
