#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// What grows from its origin along a line of cells: to the right, until it is turned. The plain one whips out, throws its leaves
// and draws back; it frees itself.
class Vine : public rt::Sprite {
public:
    static constexpr const char* COMPLETE = "complete"; // the plain one has grown

    explicit Vine(int cells) : cells_(cells) {}
    virtual void spread(); // once it is placed and turned

protected:
    static rt::TexturePtr textureNamed(std::string_view name);
    // The picture stretches over so many cells, then over one more while it fades.
    void grow(const rt::PicturePtr& picture, int cells, double seconds, double fadeSeconds);

    const int cells_;

private:
    double lay(const rt::PicturePtr& picture); // the scale at which it is one cell long
    void throwLeaves();
};

} // namespace hollyfen
