#pragma once

#include "Packing.h"

#include "runtime/gpu/Bitmap.h"

#include <string>

namespace assetc {

// A region as it goes onto its texture: without its transparent borders, but with the size that it had with them. All in pixels.
class AtlasPicture {
public:
    // `width` and `height` may end within the last pixel. `density`: how many pixels it has for one of its surroundings.
    AtlasPicture(std::string name, rt::Bitmap pixels, double width, double height, double density = 1);

    void trim();
    bool empty() const { return empty_; } // once it is trimmed
    bool looksLike(const AtlasPicture& other) const;
    Cell cell() const; // the room that it needs
    void copyTo(rt::Bitmap& texture, const Cell& cell) const;
    std::string describe(const Cell& cell) const; // a line of the atlas's descriptor

private:
    std::string name_;
    rt::Bitmap pixels_;
    int left_ = 0, top_ = 0; // what was trimmed
    bool empty_ = false;
    double width_, height_, density_;
};

} // namespace assetc
