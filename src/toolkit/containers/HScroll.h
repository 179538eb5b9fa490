#pragma once

#include "toolkit/containers/PagedList.h"

namespace hollyfen {

// A horizontal list with a scroll bar. It scrolls by whole columns. The element itself is the scroll bar: its picture is the
// track, and its child "btn" is the thumb. Items outside the visible area are not drawn.
class HScroll : public PagedList {
public:
    using PagedList::PagedList;

    // `step`: distance between two scroll positions; 0: one column. `customW`, `customH`: size of a cell; 0: size of the first
    // item. `margin` is added to each item's y. Call scrollTo(0) afterwards, which shows the scroll bar if it is needed.
    void setContent(rt::Sprite& container, rt::Sprite& content, double step = 0, int customW = 0, int customH = 0, int margin = 0,
                    bool placeContentEvenlyOnY = true);
    void setContentPosition(); // must be called after items were added or removed, and before scrollTo(0)
    bool isVertical() const override { return false; }
    void destruct() override; // does not dispose the items' holder

protected:
    void parse(ParseRecordPtr record = {}) override;
    void showPosition() override;
    double snapSeconds() const override { return 0.7; }

private:
    void onThumbTouch(rt::TouchEvent& event);
    void showBar(bool on);
    void hideWhatIsOutside();
    // Returns the distance from an item's upper left corner to its centre if the item is placed by its centre; otherwise 0.
    rt::Point middleOf(const rt::DisplayObject& item) const;
    double trackLength() const;

    rt::Weak<rt::DisplayObject> thumb_;
    int thumbLength_ = 26;
    double givenStep_ = 0;
    int customW_ = 0, customH_ = 0, margin_ = 0, itemWidth_ = 0, itemHeight_ = 0;
    bool placeContentEvenlyOnY_ = true;
};

} // namespace hollyfen
