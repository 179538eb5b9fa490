#pragma once

#include "runtime/display/Text.h"
#include "runtime/gpu/Bitmap.h"

#include <memory>

namespace rt {

// Line metrics as fractions of the font size. They are the same for all fonts, so that a name in another script does not move the
// lines around it.
struct LineMetrics {
    static constexpr double ascent = 0.95, descent = 0.25, pitch = ascent + descent;
};

// A text laid out in lines within its box. It can be drawn at any scale. Lengths are in the units of the box.
class Lettering {
public:
    Lettering(const std::string& text, const TextFormat& format, TextFit fit, double width, double height);
    ~Lettering();

    const Rect& bounds() const { return bounds_; } // from the first line's top to the last line's bottom
    double size() const { return size_; }          // the font size after shrinking
    bool fits() const { return fits_; }
    bool empty() const; // true if the text is blank

    // The largest area that the letters and their effects can cover.
    Rect inked(const std::vector<TextEffect>& effects, double scale) const;
    // `corner` is the position of the bitmap's top left pixel in the box.
    void draw(Bitmap& into, Point corner, const std::vector<TextEffect>& effects, double scale) const;

private:
    void drawColoured(Bitmap& into, Point corner, double scale) const;
    struct Lines;
    std::unique_ptr<Lines> lines_;
    Rect bounds_;
    double size_;
    bool fits_ = true;
    Color color_;
};

} // namespace rt
