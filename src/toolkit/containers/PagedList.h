#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// A grid of equal items behind a window, dragged along one axis; released, it settles on a whole column or row. The window and
// the holder of the items belong to the screen that shows the list.
class PagedList : public Container {
public:
    static constexpr int SCROLLER_THRESHOLD = 2; // stage pixels along the axis that a touch must travel before the list moves
    static constexpr double TAP_REACH = 15;      // interface units that a finger strays while it taps on an item or comes to rest

    using Container::Container;
    double scrollMax = 1;
    double scrollPos() const { return position_; } // in columns or rows
    void scrollTo(double position);
    virtual bool isVertical() const = 0;
    void destruct() override;

protected:
    void attach(rt::Sprite& viewport, rt::Sprite& content);
    void measure(double itemWidth, double itemHeight, double step); // how many items the window holds
    rt::Point cornerOf(int index) const;                            // of an item's cell-centred bounds
    virtual void showPosition() = 0;
    virtual double snapSeconds() const = 0;
    void snap();
    void stopSnap();
    const std::vector<rt::DisplayPtr>& items() const;
    double along(rt::Point point) const { return isVertical() ? point.y : point.x; }
    void placeContent(); // by the position

    rt::Weak<rt::Sprite> viewport_, content_;
    rt::Rect window_; // in the viewport's own units
    double step_ = 1; // from one position to the next
    int columns_ = 1, rows_ = 1;
    double direction_ = 0; // of the last drag: above 0 towards higher positions

private:
    void onViewportTouch(rt::TouchEvent& event);
    void follow(const rt::TouchEvent& event);
    bool isOnControl(const rt::Touch& touch) const;

    double position_ = 0;
    rt::DisplayPtr backing_; // lets touches between the items reach the viewport
    double way_ = 0; // of the finger, in stage pixels towards higher positions; once it scrolls, only the last `TAP_REACH`
    bool scrolling_ = false;
    std::shared_ptr<rt::Tween> snap_;
};

} // namespace hollyfen
