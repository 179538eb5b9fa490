#pragma once

#include "runtime/display/Text.h"
#include "runtime/gpu/Bitmap.h"

#include <memory>

namespace rt {

struct CoverageMap;
struct LetterStroke;

// The height of a line above and below its baseline, divided by the font size. All fonts use these values, so that all lines are
// equally high.
struct LineMetrics {
    static constexpr double ascentFactor = 0.95, descentFactor = 0.25, lineHeightFactor = ascentFactor + descentFactor;
};

// A text that is laid out in lines within a box. It can be drawn at any scale. All lengths are in the units of the box.
class TextLayout {
public:
    TextLayout(const std::string& text, const TextFormat& format, TextFit fit, double width, double height);
    ~TextLayout();

    const Rect& bounds() const { return bounds_; } // the area that the lines cover, without effects
    double fontSize() const { return fontSize_; }  // after shrinking
    bool fits() const { return fits_; }
    bool empty() const; // true if the text is blank

    // Returns an area that contains all letters with their effects.
    Rect paintedBounds(const std::vector<TextEffect>& effects, double scale) const;
    // Draws the text at `scale` pixels per unit. The bitmap's top left pixel shows the point `corner` of the text box.
    void draw(Bitmap& into, Point corner, const std::vector<TextEffect>& effects, double scale) const;

private:
    CoverageMap letterShape(const Bitmap& picture, Point corner, double scale, const LetterStroke& stroke) const;
    void drawEmoji(Bitmap& into, Point corner, double scale) const;
    struct TextLines;
    std::unique_ptr<TextLines> lines_;
    Rect bounds_;
    double fontSize_;
    bool fits_ = true;
    Color color_;
};

} // namespace rt
