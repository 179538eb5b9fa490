#pragma once

#include "runtime/display/DisplayObject.h"

#include <string>
#include <vector>

namespace rt {

enum class Align { Left, Center, Right, Top = Left, Bottom = Right };
enum class TextFit { None, Shrink, GrowBoth, GrowHeight }; // smaller letters until they fit, or a box that follows the text

struct TextFormat {
    std::string font; // a name registered with registerFont, else a family of the system
    double size = 12;
    Color color = 0;
    bool bold = false;
    bool italic = false;
    int weight = 0;              // 100 to 900 in place of the font's own; running text on paper: 700
    Align align = Align::Left;   // across
    Align vertical = Align::Top; // down
    double leading = 0;          // added between lines
    bool wrap = true;
    bool operator==(const TextFormat&) const = default;
};

// Baked into the text's picture, in this order, each around the letters and what was baked before.
struct TextEffect {
    enum class Kind { Outline, Glow, Shadow } kind = Kind::Glow;
    Color color = 0;
    double alpha = 1;
    double blurX = 0, blurY = 0;    // Outline: how far it stands out, in blurX
    double strength = 1;            // a glow of blur 2 and strength 10 is a hard rim
    double distance = 0, angle = 0; // Shadow: degrees, 0 = to the right, 90 = down
    // In place of the colour: by the glow's strength from 0 to 1 a colour and its alpha.
    std::vector<std::pair<double, std::pair<Color, double>>> gradient;
    bool inner = false; // within the letters, from their edges
    bool operator==(const TextEffect&) const = default;
};

class Lettering;

// Vector text in a box. Everything can be changed at any time, every frame too; it is drawn again when it is next shown. Missing
// letters fall back to another font. Sharp at the scale at which it rests. Letters that do not fit stand out of the box; they are
// not cut off.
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
    Rect textBounds() const; // of the lines, within the box
    bool fits() const;       // false when letters stand out of the box

    Rect localBounds() const override; // the box, which follows the text when it grows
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
    std::shared_ptr<Drawn> drawn_; // shared with the texture's restore action
};

// `file` is a font file (TTF, OTF); the name may be given again for another file. Shares of the letters' size: `tracking` between
// them, `embolden` the width of a stroke in their own colour. "FontLat", "FontCyr" and "_sans" are the game's lettering from the
// start.
void registerFont(std::string name, std::string file, double tracking = 0, double embolden = 0);

// Bitmap fonts by name; texts that use one stay alive when it is replaced or taken away.
class BitmapFont;
std::shared_ptr<BitmapFont> makeBitmapFont(TexturePtr glyphs, std::string_view descriptorXml); // none and a log line when damaged
void registerBitmapFont(std::string name, std::shared_ptr<BitmapFont> font);
void unregisterBitmapFont(std::string_view name);
bool hasBitmapFont(std::string_view name);

// Text in a bitmap font, drawn in one batch with its surroundings. Size -1: the font's own. Letters that it lacks are left out.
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
    mutable std::shared_ptr<const Lines> lines_; // none: to be set again
    mutable std::shared_ptr<BitmapFont> shown_;  // kept, so that the text outlives the registration
    std::string text_, font_;
    double width_, height_, size_;
    Color color_;
    Align across_ = Align::Center, down_ = Align::Center;
    TextFit fit_ = TextFit::None;
};

} // namespace rt
