#pragma once

#include "runtime/display/DisplayObject.h"

#include <string>
#include <vector>

namespace rt {

enum class Align { Left, Center, Right, Top = Left, Bottom = Right };
// Shrink reduces the font size until the text fits. GrowWidthAndHeight and GrowHeight adapt the box to the text.
enum class TextFit { None, Shrink, GrowWidthAndHeight, GrowHeight };

struct TextFormat {
    std::string font; // a name registered with registerFont, or an installed font family
    double size = 12;
    Color color = 0;
    bool bold = false;
    bool italic = false;
    int weight = 0;            // 100 to 900; 0: the font's own weight, but at least 700 if `bold` is true
    Align align = Align::Left; // horizontal
    Align verticalAlign = Align::Top;
    double extraLineSpacing = 0;
    bool wrap = true;
    bool operator==(const TextFormat&) const = default;
};

// An outline, glow or shadow of the letters of a text. If a text has several effects, each effect surrounds the letters and all
// earlier effects.
struct TextEffect {
    enum class Kind { Outline, Glow, Shadow } kind = Kind::Glow;
    Color color = 0;
    double alpha = 1;
    double blurX = 0, blurY = 0;    // for an outline, blurX is the width of the outline
    double strength = 1;            // multiplies a glow's alpha; with blur 2 and strength 10, the glow looks like a hard outline
    double distance = 0, angle = 0; // offset of a shadow; the angle is in degrees: 0 = to the right, 90 = down
    struct GradientStop {
        double position; // 0: where the effect fades out; 1: where it is strongest
        Color color;
        double alpha;
        bool operator==(const GradientStop&) const = default;
    };
    // Colour gradient of a glow or shadow, sorted by position. Empty: the whole effect has the colour `color`.
    std::vector<GradientStop> gradient;
    bool onlyInsideShape = false; // draws the glow inside the letters, starting at their edges
    bool operator==(const TextEffect&) const = default;
};

class TextLayout;

// A text in a vector font, laid out in a box. Letters that extend beyond the box are not cut off.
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
    void setBoxSize(double width, double height);
    Rect textBounds() const; // bounds of the text's lines, relative to the box
    bool fits() const;       // false if letters extend beyond the box

    // Returns the text's box. With TextFit::GrowWidthAndHeight and GrowHeight, the box adapts to the text.
    Rect localBounds() const override;
    void paint(Painter& painter) const override;

private:
    struct RenderCache;
    const TextLayout& textLayout() const;
    bool isInClipRectangle(const Painter& painter) const;
    void discardLines();   // lays out the text again when it is needed
    void discardTexture(); // draws the texture again in the next frame
    std::string text_;
    TextFormat format_;
    std::vector<TextEffect> effects_;
    TextFit fit_ = TextFit::None;
    double width_, height_;
    std::shared_ptr<RenderCache> renderCache_; // shared, because the action for Texture::onRestore needs a weak_ptr to it
};

// Registers a font file (TTF, OTF) under a name.
// - letterSpacing: additional space between letters, as a fraction of the font size
// - boldStroke: width of a stroke that makes the letters bolder, as a fraction of the font size
void registerFont(std::string name, std::string file, double letterSpacing = 0, double boldStroke = 0);

// Bitmap fonts are registered by name. If another font gets the same name, texts switch to the new font. Unregistering a font
// does not change existing texts.
class BitmapFont;
// `descriptorXml` is a font description in the AngelCode XML format. Logs a warning and returns null if the description is
// invalid or the texture is missing.
std::shared_ptr<BitmapFont> makeBitmapFont(TexturePtr texture, std::string_view descriptorXml);
void registerBitmapFont(std::string name, std::shared_ptr<BitmapFont> font);
void unregisterBitmapFont(std::string_view name);
bool hasBitmapFont(std::string_view name);

// A text in a bitmap font. It can share a draw call with neighbouring pictures. With size -1, the text has the font's own size.
class BitmapText : public DisplayObject {
public:
    BitmapText(double width, double height, std::string text, std::string font, double size = -1, Color color = 0xffffff);
    const std::string& text() const { return text_; }
    void setText(std::string text);
    void setColor(Color color) { color_ = color; }
    void setFontSize(double size);
    void setAlign(Align horizontal, Align vertical);
    void setFit(TextFit fit);
    Rect textBounds() const;
    Rect localBounds() const override;
    void paint(Painter& painter) const override;

private:
    struct TextLines;
    const TextLines& lines() const;
    TextLines layOutLines() const;
    mutable std::shared_ptr<const TextLines> lines_;  // null: the text must be laid out again
    mutable std::shared_ptr<BitmapFont> currentFont_; // the font in use; a shared_ptr, because the font may be unregistered
    std::string text_, font_;
    double width_, height_, fontSize_;
    Color color_;
    Align horizontalAlign_ = Align::Center, verticalAlign_ = Align::Center;
    TextFit fit_ = TextFit::None;
};

} // namespace rt
