#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The base class of all lists. The player drags a grid of items, which always stops at a whole column or row.
class PagedList : public Container {
public:
    // The list scrolls as soon as a touch has moved by more than this many screen pixels. If the touch began on a button, it must
    // move farther, see TAP_REACH.
    static constexpr int SCROLLER_THRESHOLD = 2;
    // A touch that moves by at most this many interface units is a tap on an item.
    static constexpr double TAP_REACH = 15;

    using Container::Container;
    double scrollMax = 1;
    double scrollPos() const { return position_; } // the scroll position, in columns or rows
    void scrollTo(double position);
    virtual bool isVertical() const = 0;
    void destruct() override;

protected:
    // `viewport` is the visible area of the list. The children of `content` are the items.
    void attach(rt::Sprite& viewport, rt::Sprite& content);
    void measure(double itemWidth, double itemHeight, double step); // calculates how many items are visible at once
    rt::Point cornerOf(int index) const; // returns where to place the item, so that it is centred in its cell
    virtual void showPosition() = 0;
    virtual double snapSeconds() const = 0;
    void snap();
    void stopSnap();
    const std::vector<rt::DisplayPtr>& items() const;
    double along(rt::Point point) const { return isVertical() ? point.y : point.x; }
    void placeContent(); // moves the content to the scroll position

    rt::Weak<rt::Sprite> viewport_, content_;
    rt::Rect window_; // visible area, in the viewport's own coordinates
    double step_ = 1; // distance by which the items move when the scroll position changes by 1
    int columns_ = 1, rows_ = 1;
    double direction_ = 0; // direction of the last drag; above 0: towards the end of the list

private:
    void onViewportTouch(rt::TouchEvent& event);
    void follow(const rt::TouchEvent& event);
    bool isOnControl(const rt::Touch& touch) const;

    double position_ = 0;
    rt::DisplayPtr backing_; // invisible background, which makes the gaps between the items touchable
    // How far the current touch has dragged the list, in screen pixels, but at most TAP_REACH. Positive if the list scrolls
    // towards its end, negative if it scrolls towards its beginning.
    double way_ = 0;
    bool scrolling_ = false;
    std::shared_ptr<rt::Tween> snap_;
};

} // namespace hollyfen
