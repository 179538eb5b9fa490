#include "display/Text.h"

namespace rt {

struct Text::Drawn {};

Text::Text(double width, double height, std::string text, TextFormat format)
    : text_(std::move(text)), format_(std::move(format)), width_(width), height_(height) {}
void Text::setText(std::string text) { text_ = std::move(text); }
void Text::setFormat(TextFormat format) { format_ = std::move(format); }
void Text::setTextColor(Color color) { format_.color = color; }
void Text::setFontSize(double size) { format_.size = size; }
void Text::setEffects(std::vector<TextEffect> effects) { effects_ = std::move(effects); }
void Text::setFit(TextFit fit) { fit_ = fit; }
void Text::setBox(double width, double height) { width_ = width, height_ = height; }
Rect Text::textBounds() const { return localBounds(); } // Not built yet.
double Text::shownFontSize() const { return format_.size; } // Not built yet.
bool Text::fits() const { return true; } // Not built yet.
Rect Text::localBounds() const { return {0, 0, width_, height_}; }
DisplayObject* Text::hitTest(Point local) { return hittable() && localBounds().contains(local) ? this : nullptr; }
void Text::paint(Painter&) const {} // Not built yet.

void registerFont(std::string, std::string, double, double) {} // Not built yet.

class BitmapFont {};
std::shared_ptr<BitmapFont> makeBitmapFont(TexturePtr, std::string_view) { return {}; } // Not built yet.
void registerBitmapFont(std::string, std::shared_ptr<BitmapFont>) {} // Not built yet.
void unregisterBitmapFont(std::string_view) {} // Not built yet.
bool hasBitmapFont(std::string_view) { return false; } // Not built yet.

BitmapText::BitmapText(double width, double height, std::string text, std::string font, double size, Color color)
    : text_(std::move(text)), font_(std::move(font)), width_(width), height_(height), size_(size), color_(color) {}
void BitmapText::setText(std::string text) { text_ = std::move(text); }
void BitmapText::setSize(double size) { size_ = size; }
void BitmapText::setAlign(Align across, Align down) { across_ = across, down_ = down; }
void BitmapText::setFit(TextFit fit) { fit_ = fit; }
Rect BitmapText::textBounds() const { return localBounds(); } // Not built yet.
Rect BitmapText::localBounds() const { return {0, 0, width_, height_}; }
DisplayObject* BitmapText::hitTest(Point local) { return hittable() && localBounds().contains(local) ? this : nullptr; }
void BitmapText::paint(Painter&) const {} // Not built yet.

} // namespace rt
