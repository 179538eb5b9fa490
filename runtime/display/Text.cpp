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

// While a text grows or shrinks, its texture is stretched by factors from `minStretch` to `maxStretch`. Beyond these factors, the
// texture is redrawn. For a growing text, the new texture is larger than needed by the factor `oversizeFactor`.
constexpr double maxStretch = 1.35, minStretch = 0.4, oversizeFactor = 1.5;

} // namespace

// The laid out lines and the texture of a text, which are kept between frames.
struct Text::RenderCache : std::enable_shared_from_this<Text::RenderCache> {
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

    // Must be called whenever the text is painted. Returns true if the text is growing or shrinking: its scale is different from
    // the last frame.
    bool detectScaleChange(double paintedScale) {
        const Ticks time = gameTime();
        const bool wasInLastFrame = lastPaintedScale > 0 && time - lastPaintTime <= 2 * ticksPerGameStep;
        const bool isChanging = wasInLastFrame && std::abs(paintedScale / lastPaintedScale - 1) > 1e-4;
        lastPaintedScale = paintedScale;
        lastPaintTime = time;
        return isChanging;
    }

    // Must be called whenever the text is painted. Redraws the texture if the text has changed, or if the texture would look
    // blurred at this scale.
    void updateTexture(const std::vector<TextEffect>& newEffects, double paintedScale) {
        const bool isScaleChanging = detectScaleChange(paintedScale);
        const double stretch = paintedScale / scale;
        // While the text grows or shrinks, nobody notices that its texture is stretched a little.
        const bool isSharp = isScaleChanging ? stretch >= minStretch && stretch <= maxStretch : std::abs(stretch - 1) <= 1e-3;
        if (isSharp && !needsRedraw) return;
        // A text that has grown this much probably keeps growing. Draw it larger than needed, so that the texture lasts longer.
        const bool keepsGrowing = !needsRedraw && paintedScale > scale * maxStretch;
        effects = newEffects;
        redrawTexture(keepsGrowing ? paintedScale * oversizeFactor : paintedScale);
    }

    Bitmap renderedText() const {
        Bitmap bitmap(width, height);
        textLayout->draw(bitmap, {area.x, area.y}, effects, scale);
        return bitmap;
    }

    void redrawTexture(double newScale) {
        const Rect paintedBounds = textLayout->paintedBounds(effects, newScale);
        scale = std::min(newScale, maxTextureSide / std::max({paintedBounds.width, paintedBounds.height, 1.0}));
        const int neededWidth = int(std::ceil(paintedBounds.width * scale)) + 1;
        const int neededHeight = int(std::ceil(paintedBounds.height * scale)) + 1;
        // The width of a changing number is different in almost every frame. So reuse the texture as long as the text fits,
        // unless the texture is much too large.
        const bool isLargeEnough = neededWidth <= width && neededHeight <= height;
        const bool isTooLarge = width > 2 * neededWidth + 64 || height > 2 * neededHeight + 64;
        const bool canReuseTexture = texture && isLargeEnough && !isTooLarge;
        if (!canReuseTexture) {
            width = (neededWidth + 15) / 16 * 16; // rounded up, so that the texture can be reused for a slightly wider text
            height = (neededHeight + 7) / 8 * 8;
        }
        // Place the texture at a whole number of pixels from the box's corner, so that the lines do not shake when they are
        // redrawn.
        area = {std::floor(paintedBounds.x * scale) / scale, std::floor(paintedBounds.y * scale) / scale, width / scale,
                height / scale};
        if (canReuseTexture) {
            texture->upload(renderedText());
        } else {
            texture = Texture::fromBitmap(renderedText());
            restoreTextureWhenLost();
        }
        needsRedraw = false;
    }

    // Lets the texture draw itself again if its pixels are lost.
    void restoreTextureWhenLost() {
        texture->onRestore([weakCache = weak_from_this()](const Texture& lostTexture) {
            const auto owner = weakCache.lock(); // null if the text was destroyed
            const bool isStillUsed = owner && owner->texture && owner->texture->pixelStorage() == lostTexture.pixelStorage();
            // If the text has changed, it is not laid out yet. The next frame then draws the texture anyway.
            if (isStillUsed && owner->textLayout) lostTexture.upload(owner->renderedText());
        });
    }
};

Text::Text(double width, double height, std::string text, TextFormat format)
    : text_(std::move(text)), format_(std::move(format)), width_(width), height_(height),
      renderCache_(std::make_shared<RenderCache>()) {}

void Text::discardLines() {
    renderCache_->textLayout.reset();
    discardTexture();
}

void Text::discardTexture() { renderCache_->needsRedraw = true; }

void Text::setText(std::string text) {
    if (text == text_) return;
    text_ = std::move(text);
    discardLines();
}

void Text::setFormat(TextFormat format) {
    if (format == format_) return;
    format_ = std::move(format);
    discardLines();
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
    discardTexture();
}

void Text::setFit(TextFit fit) {
    if (fit == fit_) return;
    fit_ = fit;
    discardLines();
}

void Text::setBoxSize(double width, double height) {
    if (width == width_ && height == height_) return;
    width_ = width;
    height_ = height;
    discardLines();
}

const TextLayout& Text::textLayout() const {
    if (!renderCache_->textLayout) renderCache_->textLayout.emplace(text_, format_, fit_, width_, height_);
    return *renderCache_->textLayout;
}

Rect Text::textBounds() const { return textLayout().bounds(); }
bool Text::fits() const { return textLayout().fits(); }

// Returns the text's box, in the text's own coordinates. Depending on `fit_`, the box keeps its size or adapts to the text.
Rect Text::localBounds() const {
    switch (fit_) {
    case TextFit::None:
    case TextFit::Shrink: return {0, 0, width_, height_}; // the box keeps its size
    case TextFit::GrowHeight: return {0, 0, width_, textBounds().height};
    case TextFit::GrowWidthAndHeight: return {0, 0, textBounds().width, textBounds().height};
    }
    return {};
}

// Returns false if nothing of the text can be seen, because it lies outside the area in which `painter` draws.
bool Text::isInClipRectangle(const Painter& painter) const {
    // A text that shrinks to fit its box stays inside the box. So its lines need not be laid out to find their bounds.
    const Rect lines = fit_ == TextFit::Shrink ? localBounds() : textBounds();
    double margin = format_.size; // letters can extend beyond their lines, and effects beyond the letters
    for (const TextEffect& effect : effects_) margin += std::max(effect.blurX, effect.blurY) + std::abs(effect.distance);
    return painter.isAreaVisible(lines.grown(margin));
}

// Draws the text. The letters are drawn into a texture only if something has changed, for example the text, its size or its
// colour. Each frame then shows this texture.
void Text::paint(Painter& painter) const {
    // Skip the text if the player cannot see it.
    const double scale = painter.pixelsPerUnit(); // pixels of the screen per unit of the text
    const bool isLargeEnough = scale > 1e-3;      // false if `scale` is NaN
    if (!isLargeEnough || !isInClipRectangle(painter) || textLayout().empty()) return;

    // Update the texture with the letters. In most frames, the old texture can be used again.
    RenderCache& cache = *renderCache_;
    cache.updateTexture(effects_, scale);

    // Find out whether the text has moved since the last frame.
    const Matrix matrix = matrixToRoot();
    const bool isMoving = matrix != cache.lastPaintedMatrix;
    cache.lastPaintedMatrix = matrix;

    // Show the texture. `area` is its place in the text's own coordinates, and drawQuad() expects these coordinates. If the text
    // rests, move `area` slightly, so that it begins at a whole pixel of the screen. The text then looks sharp. A moving text
    // would become jerky.
    Rect area = cache.area;
    if (!isMoving) area = matrix.alignedToPixels(area);
    painter.drawQuad(*cache.texture, area);
}

} // namespace rt
