#pragma once

#include "toolkit/containers/PagedList.h"

namespace hollyfen {

// A list with a scroll bar that scrolls by whole columns. The element itself is the bar: its picture is the track, its child
// "btn" the thumb. Items outside the window are not drawn.
class HScroll : public PagedList {
public:
    using PagedList::PagedList;

    // `step` 0: a column. `customW`, `customH`: size of a cell, 0 for the first item's. `margin` is added to each item's y.
    // Follow it with scrollTo(0), which shows the bar.
    void setContent(rt::Sprite& container, rt::Sprite& content, double step = 0, int customW = 0, int customH = 0, int margin = 0,
                    bool placeContentEvenlyOnY = true);
    void setContentPosition(); // after items came or went; then scrollTo(0)
    bool isVertical() const override { return false; }
    void destruct() override; // the items' holder stays with its owner

protected:
    void parse(ParseRecordPtr record = {}) override;
    void showPosition() override;
    double snapSeconds() const override { return 0.7; }

private:
    void onThumbTouch(rt::TouchEvent& event);
    void showBar(bool on);
    void hideWhatIsOutside();
    rt::Point
    middleOf(const rt::DisplayObject& item) const; // from its corner to its own place, for those that turn about their middle
    double trackLength() const;

    rt::Weak<rt::DisplayObject> thumb_;
    int thumbLength_ = 26;
    double givenStep_ = 0;
    int customW_ = 0, customH_ = 0, margin_ = 0, itemWidth_ = 0, itemHeight_ = 0;
    bool placeContentEvenlyOnY_ = true;
};

} // namespace hollyfen
