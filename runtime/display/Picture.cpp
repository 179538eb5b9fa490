#include "runtime/display/Picture.h"

#include "runtime/gpu/Painter.h"

namespace rt {

Picture::Picture(TexturePtr texture) { setTextureAndSize(std::move(texture)); }

// Shows another texture. The picture keeps its size and stretches the new texture. But a picture without a texture has no size,
// so it takes the size of its first texture.
void Picture::setTexture(TexturePtr texture) {
    const bool keepsSize = texture && texture_;
    if (keepsSize)
        texture_ = std::move(texture);
    else
        setTextureAndSize(std::move(texture));
}

void Picture::setTextureAndSize(TexturePtr texture) {
    width_ = texture ? texture->width() : 0;
    height_ = texture ? texture->height() : 0;
    texture_ = std::move(texture);
}

Rect Picture::localBounds() const { return {0, 0, width_, height_}; }

void Picture::paint(Painter& painter) const {
    if (texture_) painter.drawQuad(*texture_, {0, 0, width_, height_}, color_, 1, smoothing_);
}

Quad::Quad(double width, double height, Color color) : width_(width), height_(height), color_(color) {}

void Quad::setSize(double width, double height) {
    width_ = width;
    height_ = height;
}

Rect Quad::localBounds() const { return {0, 0, width_, height_}; }
void Quad::paint(Painter& painter) const { painter.drawRect({0, 0, width_, height_}, color_); }

// Returns the smallest rectangle that contains all items. An item is a texture with its own position, scale and rotation.
Rect QuadBatch::localBounds() const {
    Rect all;
    for (const TexturedQuad& item : quads)
        if (item.texture) all = all.united(item.matrix.transformedBounds({0, 0, item.texture->width(), item.texture->height()}));
    return all;
}

void QuadBatch::paint(Painter& painter) const {
    for (const TexturedQuad& item : quads)
        if (item.texture) painter.drawQuad(*item.texture, item.matrix, item.color, item.alpha);
}

} // namespace rt
