#pragma once

#include <cairo.h>
#include <cstdint>
#include <map>
#include <memory>
#include <tuple>
#include <vector>

namespace rt {

// The shapes of letters as they cover pixels. Kept, because a counter shows the same ten digits in every frame, and stroking one
// costs more than all the rest of drawing it.
class Glyphs {
public:
    struct Mask {
        int x = 0, y = 0, width = 0, height = 0; // from the pixel of the letter's origin
        std::vector<std::uint8_t> coverage;
    };
    static constexpr int phases = 4;     // steps within a pixel across
    static constexpr double apart = 1.5; // weights that stay between a point and its stem, and how far one is lifted at most

    // `scale`: pixels for each unit in which the font is set; `stroke`: pixels, half of them outside the letter. `weight` is the
    // part of it that belongs to the letter; the rest is an outline.
    const Mask& find(cairo_scaled_font_t* font, unsigned long letter, double scale, double weight, double stroke, int phase);

private:
    using Key = std::tuple<cairo_scaled_font_t*, unsigned long, float, float, float, int>;
    struct LetGo {
        void operator()(cairo_scaled_font_t* font) const { cairo_scaled_font_destroy(font); }
    };
    struct Entry {
        std::unique_ptr<cairo_scaled_font_t, LetGo> font; // or another font might come to lie at its address
        Mask mask;
    };
    std::map<Key, Entry> known_;
    std::size_t bytes_ = 0;
};

// Every pixel of a text, covered by letters from 0 to 255.
struct Coverage {
    Coverage(int width, int height) : width(width), height(height), pixels(std::size_t(width) * std::size_t(height)) {}
    void add(const Glyphs::Mask& mask, int x, int y);
    int width, height;
    std::vector<std::uint8_t> pixels;
};

} // namespace rt
