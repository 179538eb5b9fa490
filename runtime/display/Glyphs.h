#pragma once

#include <cairo.h>
#include <cstdint>
#include <map>
#include <memory>
#include <tuple>
#include <vector>

namespace rt {

// A cache of rasterised letters. A counter shows the same ten digits in every frame, and stroking a digit costs more than all
// other steps of drawing it.
class Glyphs {
public:
    struct Mask {
        int x = 0, y = 0, width = 0, height = 0; // x and y: relative to the pixel of the letter's origin
        std::vector<std::uint8_t> coverage;
    };
    static constexpr int phases = 4; // number of horizontal subpixel positions
    // The gap that should remain between a dot and its stem, as a multiple of `weight`. This is also the furthest
    // that a part of a letter is moved.
    static constexpr double apart = 1.5;

    // `scale`: pixels per unit of the font size. `stroke`: width in pixels of the line along the letter's edge; half of the line
    // lies outside the letter. `weight`: the part of `stroke` that makes the letter bolder; the rest is an outline. `phase`: the
    // subpixel position, from 0 to `phases` - 1.
    const Mask& find(cairo_scaled_font_t* font, unsigned long letter, double scale, double weight, double stroke, int phase);

private:
    using Key = std::tuple<cairo_scaled_font_t*, unsigned long, float, float, float, int>;
    struct LetGo {
        void operator()(cairo_scaled_font_t* font) const { cairo_scaled_font_destroy(font); }
    };
    struct Entry {
        std::unique_ptr<cairo_scaled_font_t, LetGo> font; // keeps the font alive, because the key contains its address
        Mask mask;
    };
    std::map<Key, Entry> known_;
    std::size_t bytes_ = 0;
};

// How much of each pixel of a text is covered by letters, from 0 to 255.
struct Coverage {
    Coverage(int width, int height) : width(width), height(height), pixels(std::size_t(width) * std::size_t(height)) {}
    void add(const Glyphs::Mask& mask, int x, int y);
    int width, height;
    std::vector<std::uint8_t> pixels;
};

} // namespace rt
