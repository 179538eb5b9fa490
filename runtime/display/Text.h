#pragma once

#include "runtime/display/DisplayObject.h"

#include <string>
#include <vector>

namespace rt {

enum class Align { Left, Center, Right, Top = Left, Bottom = Right };
// Shrink reduces the font size until the text fits. GrowBoth and GrowHeight adapt the box to the text.
enum class TextFit { None, Shrink, GrowBoth, GrowHeight };

struct TextFormat {
    std::string font; // a name registered with registerFont, or an installed font family
    double size = 12;
    Color color = 0;
    bool bold = false;
    bool italic = false;
    int weight = 0;            // 100 to 900; 0: the font's own weight, but at least 700 if `bold`
    Align align = Align::Left; // horizontal
    Align vertical = Align::Top;
    double leading = 0; // extra space between lines
    bool wrap = true;
    bool operator==(const TextFormat&) const = default;
};

// An effect drawn into the text's texture. Effects are applied in order; each one surrounds the letters and all earlier effects.
struct TextEffect {
    enum class Kind { Outline, Glow, Shadow } kind = Kind::Glow;
    Color color = 0;
    double alpha = 1;
    double blurX = 0, blurY = 0;    // Outline: blurX is its width
    double strength = 1;            // a glow with blur 2 and strength 10 looks like a hard outline
    double distance = 0, angle = 0; // Shadow: degrees, 0 = to the right, 90 = down
    // Replaces `color` in glows and shadows: a list of strengths from 0 to 1, each with its colour and alpha.
    std::vector<std::pair<double, std::pair<Color, double>>> gradient;
    bool inner = false; // draws the glow inside the letters, starting at their edges
    bool operator==(const TextEffect&) const = default;
};

class Lettering;

// Vector text in a box. All properties can be changed at any time, even in every frame; the text is redrawn when it is next
// shown. Letters that the font lacks are taken from another font. The text is sharp at any scale, except while its scale is
// changing. Letters that do not fit extend beyond the box and are not cut off.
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
    Rect textBounds() const; // bounds of the lines, relative to the box
    bool fits() const;       // false if letters extend beyond the box

    Rect localBounds() const override; // the box; GrowBoth and GrowHeight adapt it to the text
    void paint(Painter& painter) const override;

private:
    struct Drawn;
    const Lettering& lettering() const;
    void changed(bool lines = true);
    std::string text_;
    TextFormat format_;
    std::vector<TextEffect> effects_;
    TextFit fit_ = TextFit::None;
    double width_, height_;
    std::shared_ptr<Drawn> drawn_; // the texture's restore action holds a weak_ptr to it
};

// Registers a font file (TTF, OTF) under a name, and replaces the font that had this name. `tracking` is the extra space between
// letters, and `embolden` the width of a stroke that makes them bolder; both are fractions of the font size. The names "FontLat",
// "FontCyr" and "_sans" are preset to the game's default font.
void registerFont(std::string name, std::string file, double tracking = 0, double embolden = 0);

// Bitmap fonts are registered by name. If another font is registered under the same name, texts switch to the new font. If a font
// is unregistered, texts that already use it keep it.
class BitmapFont;
// Logs a warning and returns null if the descriptor is invalid.
std::shared_ptr<BitmapFont> makeBitmapFont(TexturePtr glyphs, std::string_view descriptorXml);
void registerBitmapFont(std::string name, std::shared_ptr<BitmapFont> font);
void unregisterBitmapFont(std::string_view name);
bool hasBitmapFont(std::string_view name);

// Text in a bitmap font. It can share a draw call with neighbouring pictures. Size -1 is the font's own size. Letters that the
// font lacks are skipped.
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
    void paint(Painter& painter) const override;

private:
    struct Lines;
    const Lines& lines() const;
    mutable std::shared_ptr<const Lines> lines_; // null: the text must be laid out again
    mutable std::shared_ptr<BitmapFont> shown_;  // the font in use; stays valid after it is unregistered
    std::string text_, font_;
    double width_, height_, size_;
    Color color_;
    Align across_ = Align::Center, down_ = Align::Center;
    TextFit fit_ = TextFit::None;
};

} // namespace rt
