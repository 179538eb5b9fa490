#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// A grid of items of the same size, which the player scrolls along one axis by dragging. When the finger is lifted, the list
// moves on to the next whole column or row. The screen that shows the list creates the viewport and the items' holder.
class PagedList : public Container {
public:
    // Stage pixels that a touch must move along the axis before the list scrolls.
    static constexpr int SCROLLER_THRESHOLD = 2;
    // In interface units. A touch that moves no further than this is a tap on an item. At the end of a drag, movements up to this
    // length do not change the direction in which the list moves on.
    static constexpr double TAP_REACH = 15;

    using Container::Container;
    double scrollMax = 1;
    double scrollPos() const { return position_; } // in columns or rows
    void scrollTo(double position);
    virtual bool isVertical() const = 0;
    void destruct() override;

protected:
    void attach(rt::Sprite& viewport, rt::Sprite& content);
    void measure(double itemWidth, double itemHeight, double step); // calculates how many items are visible at once
    rt::Point cornerOf(int index) const;                            // position at which the item is centred in its cell
    virtual void showPosition() = 0;
    virtual double snapSeconds() const = 0;
    void snap();
    void stopSnap();
    const std::vector<rt::DisplayPtr>& items() const;
    double along(rt::Point point) const { return isVertical() ? point.y : point.x; }
    void placeContent(); // moves the items' holder to the scroll position

    rt::Weak<rt::Sprite> viewport_, content_;
    rt::Rect window_; // visible area, in the viewport's own units
    double step_ = 1; // distance between two scroll positions
    int columns_ = 1, rows_ = 1;
    double direction_ = 0; // direction of the last drag; positive: towards higher scroll positions

private:
    void onViewportTouch(rt::TouchEvent& event);
    void follow(const rt::TouchEvent& event);
    bool isOnControl(const rt::Touch& touch) const;

    double position_ = 0;
    rt::DisplayPtr backing_; // invisible background, which makes the gaps between the items touchable
    // Distance that the finger has moved towards higher scroll positions, in stage pixels. Limited to `TAP_REACH` once the list
    // scrolls.
    double way_ = 0;
    bool scrolling_ = false;
    std::shared_ptr<rt::Tween> snap_;
};

} // namespace hollyfen
