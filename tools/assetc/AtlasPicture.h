#pragma once

#include "Packing.h"

#include "runtime/gpu/Bitmap.h"

#include <string>

namespace assetc {

// A picture that becomes a region of an atlas texture. All lengths are in pixels.
class AtlasPicture {
public:
    // `width` and `height` are the exact size, before rounding up to whole pixels.
    AtlasPicture(std::string name, rt::Bitmap pixels, double width, double height);

    void setPixelDensity(double density) { pixelDensity_ = density; } // 2 means twice as many pixels per game unit as usual
    // Removes the transparent borders. The atlas's XML file still contains the original size.
    void trim();
    bool empty() const { return empty_; } // true if trim() has found no visible pixel
    bool hasSamePixels(const AtlasPicture& other) const;
    AtlasCell cell() const; // returns the size of the space that the picture needs on the texture
    void copyTo(rt::Bitmap& texture, const AtlasCell& cell) const;
    std::string regionXml(const AtlasCell& cell) const; // returns the <region> element for the atlas's XML file

private:
    std::string name_;
    rt::Bitmap pixels_;
    int trimmedLeft_ = 0, trimmedTop_ = 0; // number of pixel columns and rows that trim() has removed at the left and at the top
    bool empty_ = false;
    double width_, height_, pixelDensity_ = 1;
};

} // namespace assetc
