#include "runtime/display/Text.h"

#include "runtime/anim/Time.h"
#include "runtime/display/TextLayout.h"
#include "runtime/gpu/Painter.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace rt {

namespace {

constexpr double maxTextureSide = 2048; // longest side of a text's texture in pixels; larger texts get a lower resolution

// While a text's scale changes, its texture is stretched by factors from `minStretch` to `maxStretch`. Beyond these factors, the
// texture is redrawn.
constexpr double maxStretch = 1.35, minStretch = 0.4, scaleReserveForGrowth = 1.5;

} // namespace

// The laid out lines and the texture of a text, which are kept between frames.
struct Text::RenderCache {
    std::optional<TextLayout> textLayout;
    std::vector<TextEffect> effects;
    TexturePtr texture;
    int width = 0, height = 0; // size of the texture in pixels
    Rect area;                 // position and size of the texture, in the text's units
    double scale = 0;          // pixels of the texture per unit of the text
    bool needsRedraw = true;   // true if the texture must be redrawn
    double lastPaintedScale = 0;
    Ticks lastPaintTime = 0;
    Matrix lastPaintedMatrix; // matrixToRoot() when the text was last painted

    bool needsTextureAtNewScale(double wanted) {
        const Ticks time = gameTime();
        const bool moves =
            lastPaintedScale > 0 && std::abs(wanted / lastPaintedScale - 1) > 1e-4 && time - lastPaintTime <= 2 * ticksPerStep;
        lastPaintedScale = wanted;
        lastPaintTime = time;
        const double ratio = wanted / scale;
        return moves ? ratio > maxStretch || ratio < minStretch : std::abs(ratio - 1) > 1e-3;
    }

    // Returns where to draw the texture. Alignment with the screen's pixels keeps the letters of a resting text sharp, but would
    // make a moving text jerky.
    Rect drawingAreaFor(const Matrix& place) {
        const bool rests = std::exchange(lastPaintedMatrix, place) == place;
        return rests ? place.alignedToPixels(area) : area;
    }

    Bitmap renderedText() const {
        Bitmap bitmap(width, height);
        textLayout->draw(bitmap, {area.x, area.y}, effects, scale);
        return bitmap;
    }

    void redrawTexture(double wanted) {
        const Rect paintedBounds = textLayout->paintedBounds(effects, wanted);
        scale = std::min(wanted, maxTextureSide / std::max({paintedBounds.width, paintedBounds.height, 1.0}));
        const int neededWidth = int(std::ceil(paintedBounds.width * scale)) + 1,
                  neededHeight = int(std::ceil(paintedBounds.height * scale)) + 1;
        // The width of a changing number is different in almost every frame. So reuse the texture as long as the text fits.
        const bool reused = texture && neededWidth <= width && neededHeight <= height && width <= 2 * neededWidth + 64 &&
                            height <= 2 * neededHeight + 64;
        if (!reused) width = (neededWidth + 15) / 16 * 16, height = (neededHeight + 7) / 8 * 8;
        // Place the texture at a whole number of pixels from the box's corner, so that the lines do not shake when they are
        // redrawn.
        area = {std::floor(paintedBounds.x * scale) / scale, std::floor(paintedBounds.y * scale) / scale, width / scale,
                height / scale};
        if (reused)
            texture->upload(renderedText());
        else
            texture = Texture::fromBitmap(renderedText());
        needsRedraw = false;
    }
};

Text::Text(double width, double height, std::string text, TextFormat format)
    : text_(std::move(text)), format_(std::move(format)), width_(width), height_(height),
      renderCache_(std::make_shared<RenderCache>()) {}

void Text::invalidate(bool lines) {
    if (lines) renderCache_->textLayout.reset();
    renderCache_->needsRedraw = true;
}

void Text::setText(std::string text) {
    if (text == text_) return;
    text_ = std::move(text);
    invalidate();
}

void Text::setFormat(TextFormat format) {
    if (format == format_) return;
    format_ = std::move(format);
    invalidate();
}

void Text::setTextColor(Color color) {
    TextFormat format = format_;
    format.color = color;
    setFormat(std::move(format));
}

void Text::setFontSize(double size) {
    TextFormat format = format_;
    format.size = size;
    setFormat(std::move(format));
}

void Text::setEffects(std::vector<TextEffect> effects) {
    if (effects == effects_) return;
    effects_ = std::move(effects);
    invalidate(false);
}

void Text::setFit(TextFit fit) {
    if (fit == fit_) return;
    fit_ = fit;
    invalidate();
}

void Text::setBoxSize(double width, double height) {
    if (width == width_ && height == height_) return;
    width_ = width, height_ = height;
    invalidate();
}

const TextLayout& Text::textLayout() const {
    if (!renderCache_->textLayout) renderCache_->textLayout.emplace(text_, format_, fit_, width_, height_);
    return *renderCache_->textLayout;
}

Rect Text::textBounds() const { return textLayout().bounds(); }
bool Text::fits() const { return textLayout().fits(); }

Rect Text::localBounds() const {
    switch (fit_) {
    case TextFit::None:
    case TextFit::Shrink: return {0, 0, width_, height_};
    case TextFit::GrowHeight: return {0, 0, width_, textBounds().height};
    case TextFit::GrowBoth: return {0, 0, textBounds().width, textBounds().height};
    }
    return {};
}

void Text::paint(Painter& painter) const {
    const double scale = painter.pixelsPerUnit();
    if (!(scale > 1e-3)) return;
    // Do not draw a text that is outside the clip rectangle. With TextFit::Shrink, the text lies within its box. Check only this
    // box then, because textBounds() would first have to lay out the lines.
    const Rect lines = fit_ == TextFit::Shrink ? localBounds() : textBounds();
    double reach = format_.size;
    for (const TextEffect& effect : effects_) reach += std::max(effect.blurX, effect.blurY) + std::abs(effect.distance);
    if (!painter.isAreaVisible({lines.x - reach, lines.y - reach, lines.width + 2 * reach, lines.height + 2 * reach})) return;
    if (textLayout().empty()) return;
    RenderCache& drawn = *renderCache_;
    const bool outOfScale = drawn.needsTextureAtNewScale(scale);
    if (drawn.needsRedraw || outOfScale) {
        const bool grows = !drawn.needsRedraw && drawn.scale > 0 && scale > drawn.scale * maxStretch;
        drawn.effects = effects_;
        const TexturePtr before = drawn.texture;
        // Draw a growing text larger than needed, so that the texture can be used for longer.
        drawn.redrawTexture(grows ? scale * scaleReserveForGrowth : scale);
        if (drawn.texture != before)
            drawn.texture->onRestore([weak = std::weak_ptr(renderCache_)](const Texture& texture) {
                if (const auto lost = weak.lock();
                    lost && lost->texture && lost->texture->storage() == texture.storage() && lost->textLayout)
                    texture.upload(lost->renderedText());
            });
    }
    painter.drawQuad(*drawn.texture, drawn.drawingAreaFor(matrixToRoot()));
}

} // namespace rt
