#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"

namespace rt {

// The root of the display tree. Its coordinates are pixels of the screen.
class Stage : public Sprite {
public:
    static constexpr const char* RESIZE = "resize"; // the stage's size has changed

    Stage();
    int pixelWidth() const { return width_; }
    int pixelHeight() const { return height_; }
    Sprite& content() { return *content_; } // contains the game
    Sprite& overlay() { return *above_; }   // a layer in front of the game, for the launcher, alerts and the web view
    Color color() const { return color_; }
    void setColor(Color color) { color_ = color; }
    // Returns an image of the whole stage as the player sees it. If `of` is not null, the image shows only that object.
    Bitmap snapshot(const DisplayObject* of = nullptr);

    // The game window and the tests report input with the following functions.
    void resize(int width, int height);
    // If the touched object leaves the stage, the touch continues with its nearest ancestor on the stage. So a list keeps
    // scrolling when the touched row is removed.
    void touch(int id, TouchPhase phase, Point at); // `id` is ignored if `phase` is Hover
    void cancelTouches();
    void zoom(Point centre, double factor); // for the mouse wheel: sends the events of a short pinch
    bool touching() const { return !fingers_.empty(); }
    void sendFrame(); // sends FRAME to every object on the stage that listens for it
    void clear();     // for shutDown(): disposes of all objects and removes all listeners

protected:
    void created() override;

private:
    using Road = std::vector<Weak<DisplayObject>>; // the object that was touched and all its ancestors
    struct Finger {
        Finger(Touch touch, Road road) : touch(std::move(touch)), road(std::move(road)) {}
        Touch touch;
        Road road;
    };
    struct Pinch {
        Weak<DisplayObject> target;
        int first = 0, second = 0;      // ids of the two fingers
        double start = 0, distance = 0; // distance between the fingers, at the start and now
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
