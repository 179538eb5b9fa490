#pragma once

#include "display/DisplayObject.h"

#include <string>
#include <vector>

namespace rt {

enum class Align { Left, Center, Right, Top = Left, Bottom = Right };
enum class TextFit { None, Shrink, GrowBoth, GrowHeight }; // Shrink: smaller letters until it fits; Grow: the box follows the text

struct TextFormat {
    std::string font; // a name registered with registerFont, else a family of the system
    double size = 12;
    Color color = 0;
    bool bold = false;
    bool italic = false;
    Align align = Align::Left;    // across
    Align vertical = Align::Top;  // down
    double leading = 0;           // added between lines
    bool wrap = true;
    bool operator==(const TextFormat&) const = default;
};

// Baked into the text's picture, in this order, each around the letters and what was baked before.
struct TextEffect {
    enum class Kind { Outline, Glow, Shadow } kind = Kind::Glow;
    Color color = 0;
    double alpha = 1;
    double blurX = 0, blurY = 0; // Outline: the width
    double strength = 1;         // a glow of blur 2 and strength 10 is a hard rim
    double distance = 0, angle = 0; // Shadow: degrees, 0 = to the right, 90 = down
    std::vector<std::pair<double, std::pair<Color, double>>> gradient; // ratio 0..1 from the outside in -> colour, alpha; replaces colour
    bool inner = false;
    bool operator==(const TextEffect&) const = default;
};

// Vector text in a box. Everything can be changed at any time; it is drawn again when it is next shown. Missing letters fall back to
// another font. Sharp at the scale at which it is first shown.
class Text : public DisplayObject {
public:
    Text(double width, double height, std::string text = {}, TextFormat format = {});

    const std::string& text() const { return text_; }
    virtual void setText(std::string text);
    const TextFormat& format() const { return format_; }
    void setFormat(TextFormat format);
    void setTextColor(Color color);
    void setFontSize(double size);
    void setEffects(std::vector<TextEffect> effects);
    const std::vector<TextEffect>& effects() const { return effects_; }
    void setFit(TextFit fit);
    TextFit fit() const { return fit_; }
    double boxWidth() const { return width_; }
    double boxHeight() const { return height_; }
    void setBox(double width, double height);
    Rect textBounds() const;     // of the letters, within the box
    double shownFontSize() const; // after shrinking
    bool fits() const;           // false when letters had to be cut off

    Rect localBounds() const override;
    DisplayObject* hitTest(Point local) override;
    void paint(Painter& painter) const override;

private:
    struct Drawn;
    std::string text_;
    TextFormat format_;
    std::vector<TextEffect> effects_;
    TextFit fit_ = TextFit::None;
    double width_, height_;
    mutable std::shared_ptr<Drawn> drawn_; // none: to be laid out and drawn again
};

// `file` is a font file (TTF, OTF); the name may be given again for another file.
void registerFont(std::string name, std::string file, double tracking = 0, double embolden = 0);

// Bitmap fonts by name; texts that use one stay alive when it is replaced or taken away.
class BitmapFont;
std::shared_ptr<BitmapFont> makeBitmapFont(TexturePtr glyphs, std::string_view descriptorXml); // none and a log line when damaged
void registerBitmapFont(std::string name, std::shared_ptr<BitmapFont> font);
void unregisterBitmapFont(std::string_view name);
bool hasBitmapFont(std::string_view name);

// Text in a bitmap font, drawn in one batch with its surroundings. Size -1: the font's own.
class BitmapText : public DisplayObject {
public:
    BitmapText(double width, double height, std::string text, std::string font, double size = -1, Color color = 0xffffff);
    const std::string& text() const { return text_; }
    void setText(std::string text);
    void setColor(Color color) { color_ = color; }
    void setSize(double size);
    void setAlign(Align across, Align down);
    void setFit(TextFit fit);
    Rect textBounds() const;
    Rect localBounds() const override;
    DisplayObject* hitTest(Point local) override;
    void paint(Painter& painter) const override;

private:
    std::string text_, font_;
    double width_, height_, size_;
    Color color_;
    Align across_ = Align::Center, down_ = Align::Center;
    TextFit fit_ = TextFit::None;
};

} // namespace rt
