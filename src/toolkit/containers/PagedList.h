#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Touch.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The base class of all lists. The player drags a grid of items, which always stops at a whole column or row.
class PagedList : public Container {
public:
    // The list scrolls as soon as a touch has moved by more than this many screen pixels. If the touch began on a button, it must
    // move farther, see MAX_TAP_MOVEMENT.
    static constexpr int SCROLLER_THRESHOLD = 2;
    // A touch that moves by at most this many interface units is a tap on an item.
    static constexpr double MAX_TAP_MOVEMENT = 15;

    using Container::Container;
    double scrollMax = 1;                                // the last scroll position
    double scrollPos() const { return scrollPosition_; } // number of columns or rows by which the list is scrolled
    void scrollTo(double position);
    virtual bool isVertical() const = 0;
    void destruct() override;

protected:
    // `viewport` is the visible area of the list. The children of `content` are the items.
    void attachContent(rt::Sprite& viewport, rt::Sprite& content);
    // Calculates how many items are visible at once. `step`: distance between two scroll positions; 0: use the size of a column
    // or row.
    void calculateGrid(double itemWidth, double itemHeight, double step);
    rt::Point itemPosition(int index) const; // the item is centred in its cell
    virtual void showScrollPosition() = 0;
    virtual double snapSeconds() const = 0;
    void snap(); // slowly moves the list to a whole column or row
    void stopSnap();
    const std::vector<rt::DisplayObjectPtr>& items() const;
    double coordinateInScrollDirection(rt::Point point) const { return isVertical() ? point.y : point.x; }
    void placeContent(); // moves the content to the scroll position

    rt::Weak<rt::Sprite> viewport_, content_;
    rt::Rect visibleArea_;  // in the viewport's own coordinates
    double scrollStep_ = 1; // distance by which the items move when the scroll position changes by 1
    int columns_ = 1, rows_ = 1;
    double snapDirection_ = 0; // where snap() moves the list; above 0: towards its end; 0: to the nearest column or row

private:
    void onViewportTouch(rt::TouchEvent& event);
    void followTouch(const rt::TouchEvent& event);
    void updateDraggedDistance(const rt::Touch& touch);
    bool mayBeTap(const rt::Touch& touch) const;
    void updateSnapDirection();
    bool beganOnControl(const rt::Touch& touch) const;
    double snapPosition() const;

    double scrollPosition_ = 0;
    rt::DisplayObjectPtr invisibleBackground_; // makes the gaps between the items touchable
    // How far the current touch has dragged the list, in screen pixels, but at most MAX_TAP_MOVEMENT. Positive if the list
    // scrolls towards its end, negative if it scrolls towards its beginning.
    double draggedDistance_ = 0;
    bool isScrolling_ = false;
    std::shared_ptr<rt::Tween> snapTween_;
};

} // namespace hollyfen
