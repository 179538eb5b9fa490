#pragma once

#include "runtime/display/Text.h"
#include "runtime/gpu/Bitmap.h"

#include <memory>

namespace rt {

// All fonts are set on the same lines, so that a name in another script does not push its neighbours about. Shares of the
// letters' size.
struct LineMetrics {
    static constexpr double ascent = 0.95, descent = 0.25, pitch = ascent + descent;
};

// A text set in lines within its box, ready to be drawn at any scale. Lengths are in the units of the box.
class Lettering {
public:
    Lettering(const std::string& text, const TextFormat& format, TextFit fit, double width, double height);
    ~Lettering();

    const Rect& bounds() const { return bounds_; } // from the first line's top to the last line's bottom
    double size() const { return size_; }          // of the letters, after shrinking
    bool fits() const { return fits_; }
    bool empty() const; // no letter is to be seen

    // What the letters and their effects cover at most.
    Rect inked(const std::vector<TextEffect>& effects, double scale) const;
    // `corner` is the place of the bitmap's first pixel.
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
