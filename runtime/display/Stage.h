#pragma once

#include "display/Sprite.h"
#include "display/Touch.h"

namespace rt {

// The top of the display tree, in device pixels. `content` holds the game, `above` the plain layer for launcher, alerts and web view:
// it is drawn and touched first.
class Stage : public Sprite {
public:
    static constexpr const char* RESIZE = "resize"; // the screen has another size

    Stage();
    int pixelWidth() const { return width_; }
    int pixelHeight() const { return height_; }
    Sprite& content() { return *content_; }
    Sprite& above() { return *above_; }
    Color color() const { return color_; }
    void setColor(Color color) { color_ = color; }
    Bitmap snapshot(const DisplayObject* of = nullptr); // what the player sees, or one object at its place, drawn by the real renderer

    // From the window or the driver.
    void resize(int width, int height);
    void touch(int id, TouchPhase phase, Point at); // hover: id 0
    void cancelTouches();
    void pinch(Point centre, double factor, bool ended);
    bool touching() const;
    void sendFrame();

private:
    int width_ = 0, height_ = 0;
    Color color_ = 0;
    SpritePtr content_, above_;
    std::vector<Touch> touches_;
    std::vector<std::pair<int, Point>> pinch_;
};

Stage& stage();

} // namespace rt
