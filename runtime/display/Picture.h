#pragma once

#include "runtime/display/DisplayObject.h"

namespace rt {

// A texture region as it is, or stretched. Without a texture it is empty and has no size.
class Picture : public DisplayObject {
public:
    explicit Picture(TexturePtr texture = {});
    TexturePtr texture() const { return texture_; }
    void setTexture(TexturePtr texture, bool takeSize = false); // keeps its present untransformed size unless told
    Color color() const { return color_; }
    void setColor(Color color) { color_ = color; } // multiplies the pixels; white leaves them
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

// Many quads of few textures, drawn in one call. The quads are set anew whenever they change.
class Batch : public DisplayObject {
public:
    struct Item {
        TexturePtr texture;
        Matrix place; // from the texture's own units
        Color color = 0xffffff;
        float alpha = 1;
    };
    std::vector<Item> items;
    Rect localBounds() const override;
    void paint(Painter& painter) const override;
};

} // namespace rt
