#pragma once

#include "runtime/display/DisplayObject.h"

namespace rt {

// Shows a texture, stretched to the picture's size. Without a texture the picture is empty and has no size.
class Picture : public DisplayObject {
public:
    explicit Picture(TexturePtr texture = {});
    TexturePtr texture() const { return texture_; }
    // Stretches the new texture to the picture's current size. If the picture had no texture, it takes the new texture's size.
    void setTexture(TexturePtr texture);
    void setTextureAndSize(TexturePtr texture); // the picture takes the new texture's size
    Color color() const { return color_; }
    void setColor(Color color) { color_ = color; } // each pixel is multiplied by this colour; white changes nothing
    bool smoothing() const { return smoothing_; }
    void setSmoothing(bool on) { smoothing_ = on; }

    Rect localBounds() const override;
    void paint(Painter& painter) const override;

private:
    TexturePtr texture_;
    double width_ = 0, height_ = 0;
    Color color_ = 0xffffff;
    bool smoothing_ = true;
};
using PicturePtr = std::shared_ptr<Picture>;

// A rectangle of one colour.
class Quad : public DisplayObject {
public:
    Quad(double width, double height, Color color = 0xffffff);
    void setColor(Color color) { color_ = color; }
    Color color() const { return color_; }
    void setSize(double width, double height);
    Rect localBounds() const override;
    void paint(Painter& painter) const override;

private:
    double width_, height_;
    Color color_;
};

// Many quads that share a few textures, usually drawn in one draw call. To change the quads, change `quads`.
class QuadBatch : public DisplayObject {
public:
    struct TexturedQuad {
        TexturePtr texture;
        Matrix matrix; // position, scale and rotation of the texture in the batch
        Color color = 0xffffff;
        float alpha = 1;
    };
    std::vector<TexturedQuad> quads;
    Rect localBounds() const override;
    void paint(Painter& painter) const override;
};

} // namespace rt
