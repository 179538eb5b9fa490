#pragma once

#include "Packing.h"

#include "runtime/gpu/Bitmap.h"

#include <string>

namespace assetc {

// A region as it is copied to the texture: without its transparent borders, but it remembers its original size. All in pixels.
class AtlasPicture {
public:
    // `width` and `height` may be fractions. `density`: 2 means twice as many pixels per unit as usual in this atlas.
    AtlasPicture(std::string name, rt::Bitmap pixels, double width, double height, double density = 1);

    void trim();
    bool empty() const { return empty_; } // valid after trim()
    bool looksLike(const AtlasPicture& other) const;
    Cell cell() const; // the space that it needs on the texture
    void copyTo(rt::Bitmap& texture, const Cell& cell) const;
    std::string describe(const Cell& cell) const; // its line in the atlas's descriptor

private:
    std::string name_;
    rt::Bitmap pixels_;
    int left_ = 0, top_ = 0; // pixels that trim() removed
    bool empty_ = false;
    double width_, height_, density_;
};

} // namespace assetc
