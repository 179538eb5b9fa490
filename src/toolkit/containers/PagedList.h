#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The base class of all lists. A list is a grid of items with the same size, which the player drags in one direction. When the
// player lifts the finger, the list scrolls on to the next whole column or row. The window that shows the list must create two
// objects: the viewport (the visible area) and the content, whose children are the items.
class PagedList : public Container {
public:
    // Stage pixels that a touch must move before the list scrolls. If the touch began on a button, TAP_REACH is used instead.
    static constexpr int SCROLLER_THRESHOLD = 2;
    // A touch that moves by at most this many interface units is a tap on an item. If the finger moves back by less than this at
    // the end of a drag, the list still scrolls on in the direction of the drag.
    static constexpr double TAP_REACH = 15;

    using Container::Container;
    double scrollMax = 1;
    double scrollPos() const { return position_; } // the scroll position, in columns or rows
    void scrollTo(double position);
    virtual bool isVertical() const = 0;
    void destruct() override;

protected:
    void attach(rt::Sprite& viewport, rt::Sprite& content);
    void measure(double itemWidth, double itemHeight, double step); // calculates how many items are visible at once
    rt::Point cornerOf(int index) const;                            // position at which the item is in the middle of its cell
    virtual void showPosition() = 0;
    virtual double snapSeconds() const = 0;
    void snap();
    void stopSnap();
    const std::vector<rt::DisplayPtr>& items() const;
    double along(rt::Point point) const { return isVertical() ? point.y : point.x; }
    void placeContent(); // moves the content to the scroll position

    rt::Weak<rt::Sprite> viewport_, content_;
    rt::Rect window_; // visible area, in the viewport's own coordinates
    double step_ = 1; // distance between two scroll positions
    int columns_ = 1, rows_ = 1;
    double direction_ = 0; // direction of the last drag; above 0: towards the end of the list

private:
    void onViewportTouch(rt::TouchEvent& event);
    void follow(const rt::TouchEvent& event);
    bool isOnControl(const rt::Touch& touch) const;

    double position_ = 0;
    rt::DisplayPtr backing_; // invisible background, which makes the gaps between the items touchable
    // How far the current touch has dragged the list, in stage pixels. Above 0: towards the end of the list. While the list
    // scrolls, the value is limited to TAP_REACH in both directions.
    double way_ = 0;
    bool scrolling_ = false;
    std::shared_ptr<rt::Tween> snap_;
};

} // namespace hollyfen
