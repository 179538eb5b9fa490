#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"

namespace rt {

// The top of the display tree, in device pixels. `content` holds the game, `above` the plain layer for launcher, alerts and web
// view: it lies on top and is touched first.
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
    Bitmap
    snapshot(const DisplayObject* of = nullptr); // what the player sees, or one object at its place, drawn by the real renderer

    // From the window or the driver.
    void resize(int width, int height);
    // A touch whose target leaves the stage goes on with the nearest object above that is still there, marked as cancelled: a
    // list goes on scrolling when the row under the finger is taken away, and nothing takes the end for a tap. The lost target is
    // told an end.
    void touch(int id, TouchPhase phase, Point at); // hover: id 0
    void cancelTouches();
    void zoom(Point centre, double factor); // by the wheel: a pinch of one step
    bool touching() const { return !fingers_.empty(); }
    void sendFrame(); // every object that listens hears FRAME
    void clear();     // frees everything and drops all listeners: a test that starts over

protected:
    void created() override;

private:
    using Road = std::vector<Weak<DisplayObject>>; // from a target up to the stage
    struct Finger {
        Finger(Touch touch, Road road) : touch(std::move(touch)), road(std::move(road)) {}
        Touch touch;
        Road road;
    };
    struct Pinch {
        Weak<DisplayObject> target;
        int first = 0, second = 0;      // fingers
        double start = 0, distance = 0; // between them
    };

    Road roadFrom(DisplayObject* target);
    DisplayObject& under(Point at);
    Finger* finger(int id);
    void hover(Point at);
    void send(const Touch& touch);
    void follow(int id);
    void startPinch();
    void movePinch(int id, bool ended);

    int width_ = 0, height_ = 0;
    Color color_ = 0;
    SpritePtr content_, above_;
    std::vector<Finger> fingers_;
    Road hovered_;
    Point hoverAt_;
    Pinch fingerPinch_;
};

Stage& stage();

} // namespace rt
