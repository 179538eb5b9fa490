#pragma once

#include <cairo.h>
#include <cstdint>
#include <map>
#include <memory>
#include <tuple>
#include <vector>

namespace rt {

// A line along the edges of a letter. It makes the letter bolder, and can also form an outline around the letter. All widths are
// in pixels.
struct LetterStroke {
    double boldWidth;              // the part of the line that makes the letter itself bolder
    double totalWidth = boldWidth; // the whole line
    // Adds twice the width, because half of the line lies inside the letter.
    void addOutline(double outlineWidth) { totalWidth += 2 * outlineWidth; }
};

// A cache of rasterised letters. It saves time because most texts use the same letters again and again, and drawing the outlines
// of letters is slow.
class GlyphCache {
public:
    struct Mask {
        int x = 0, y = 0, width = 0, height = 0; // in pixels; x and y are relative to the letter's origin
        int bytesPerRow = 0;                     // length of a row in `coverage`; can be larger than `width`
        std::vector<std::uint8_t> coverage;      // how much of each pixel the letter covers, from 0 to 255
    };
    static constexpr int subpixelPositionCount = 4; // number of positions within a pixel at which a letter can start
    // A line along the edges makes a letter bolder. So that this line does not close the gap between the dot and the stem of an
    // "i", the dot is moved up by at most `dotShiftFactor` times the line's width.
    static constexpr double dotShiftFactor = 1.5;

    // Returns a letter from the cache, or rasterises it.
    // - scale: factor for the font's size
    // - subpixelPosition: the letter's position within a pixel, from 0 to `subpixelPositionCount` - 1
    const Mask& findOrRasterise(cairo_scaled_font_t* font, unsigned long letter, double scale, const LetterStroke& stroke,
                                int subpixelPosition);

private:
    using Key = std::tuple<cairo_scaled_font_t*, unsigned long, float, float, float, int>;
    struct ReleaseFont {
        void operator()(cairo_scaled_font_t* font) const { cairo_scaled_font_destroy(font); }
    };
    struct Entry {
        std::unique_ptr<cairo_scaled_font_t, ReleaseFont> font; // keeps the font alive, because the key contains its address
        Mask mask;
    };
    std::map<Key, Entry> cache_;
    std::size_t cachedBytes_ = 0;
};

// Stores for each pixel of a text how much of the pixel is covered by letters, from 0 to 255.
struct CoverageMap {
    CoverageMap(int width, int height) : width(width), height(height), pixels(std::size_t(width) * std::size_t(height)) {}
    void add(const GlyphCache::Mask& mask, int x, int y);
    int width, height;
    std::vector<std::uint8_t> pixels;
};

} // namespace rt
