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
    Sprite& overlay() { return *overlay_; } // a layer in front of the game, for the launcher, alerts and the web view
    Color backgroundColor() const { return backgroundColor_; }
    void setBackgroundColor(Color color) { backgroundColor_ = color; }
    // Returns an image of the whole stage as the player sees it. If `of` is not null, the image shows only that object.
    Bitmap snapshot(const DisplayObject* of = nullptr);

    // The game window and the tests report input with the following functions.
    void resize(int width, int height);
    // If the touched object leaves the stage, the touch continues with its nearest ancestor on the stage. So a list keeps
    // scrolling when the touched row is removed.
    void touch(int id, TouchPhase phase, Point position); // `id` is ignored if `phase` is Hover
    void cancelTouches();
    void simulatePinch(Point centre, double factor); // for the mouse wheel: sends the events of a short pinch
    bool hasTouches() const { return !fingers_.empty(); }
    void sendFrameEvents(); // sends FRAME to every object on the stage that listens for it
    void clear();           // for shutDown(): disposes of all objects and removes all listeners

protected:
    void onCreated() override;

private:
    // An object under a finger or the mouse pointer, and all its ancestors.
    using ObjectAndAncestors = std::vector<Weak<DisplayObject>>;
    struct Finger { // a finger or the mouse button that is pressed
        Touch touch;
        ObjectAndAncestors touchedObjects;
    };
    struct Pinch {
        Weak<DisplayObject> target; // null: there is no pinch
        int firstFingerId = 0, secondFingerId = 0;
        double startDistance = 0, distance = 0; // distance between the fingers, at the start and now
    };

    ObjectAndAncestors objectAndAncestors(DisplayObject& target);
    DisplayObject& objectAt(Point position);
    Finger* findFinger(int id);
    void beginTouch(int id, Point position);
    void hover(Point position);
    void sendTouch(const Touch& touch);
    void replaceRemovedTarget(int touchId);
    void startPinch();
    void updatePinch(int changedFingerId, TouchPhase phase);

    int width_ = 0, height_ = 0;
    Color backgroundColor_ = 0;
    SpritePtr content_, overlay_;
    std::vector<Finger> fingers_;
    ObjectAndAncestors hoveredObjects_;
    Point hoverPosition_;
    Pinch currentPinch_;
};

Stage& stage();

} // namespace rt
