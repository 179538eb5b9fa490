#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// A plant that grows from its origin along a line of cells. It grows to the right, unless it is rotated. A plain Vine whips out,
// throws its leaves, draws back and disposes itself.
class Vine : public rt::Sprite {
public:
    static constexpr const char* COMPLETE = "complete"; // sent by a plain Vine when it has grown

    explicit Vine(int cells) : cells_(cells) {}
    virtual void spread(); // call it after setting the position and the rotation

protected:
    static rt::TexturePtr textureNamed(std::string_view name);
    // Stretches the picture over `cells` cells, and then over one more cell while the picture fades.
    void grow(const rt::PicturePtr& picture, int cells, double seconds, double fadeSeconds);

    const int cells_;

private:
    double lay(const rt::PicturePtr& picture); // returns the x scale at which the picture is one cell long
    void throwLeaves();
};

} // namespace hollyfen
