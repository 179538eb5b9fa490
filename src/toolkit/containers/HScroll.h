#pragma once

#include "toolkit/containers/PagedList.h"

namespace hollyfen {

// The scroll bar of a horizontal list. The list's items are in another container, which is passed to `setContent`.
class HScroll : public PagedList {
public:
    using PagedList::PagedList;

    // Shows the children of `content` as a list inside `container`. Call scrollTo(0) after this function.
    // - `step`: distance between two scroll positions; 0: use the width of a column
    // - `customW`, `customH`: size of the space for one item; 0: size of the first item
    // - `margin`: added to the y of each item
    // - `placeContentEvenlyOnY`: true: centres each item vertically in its cell; false: puts each item below the previous item
    void setContent(rt::Sprite& container, rt::Sprite& content, double step = 0, int customW = 0, int customH = 0, int margin = 0,
                    bool placeContentEvenlyOnY = true);
    void setContentPosition(); // after adding or removing items, call this function first and then scrollTo()
    bool isVertical() const override { return false; }
    void destruct() override; // does not dispose `content`, which belongs to the caller

protected:
    void buildFromLayout(LayoutRecordPtr record = {}) override;
    void showScrollPosition() override;
    double snapSeconds() const override { return 0.7; }

private:
    void onThumbTouch(rt::TouchEvent& event);
    void setBarVisible(bool on);
    void updateItemVisibility();
    // Returns the offset from the item's upper left corner to its position: half the item's size if `pivotIsInCenter` is true,
    // otherwise {0, 0}.
    rt::Point pivotOffset(const rt::DisplayObject& item) const;
    rt::Point cornerOfItem(int index) const;
    double trackLength() const; // length of the bar along which the thumb moves
    // These functions return the size of the space for one item.
    int widthPerItem() const { return customW_ ? customW_ : itemWidth_; }
    int heightPerItem() const { return customH_ ? customH_ : itemHeight_; }
    // Returns 0 for a vertical list, because it always scrolls by whole rows.
    double customScrollStep() const { return isVertical() ? 0 : requestedScrollStep_; }

    rt::Weak<rt::DisplayObject> thumb_; // the part of the scroll bar that the player can drag; null: none
    int thumbLength_ = 26;
    int itemWidth_ = 0, itemHeight_ = 0; // size of the first item
    // The arguments of `setContent`.
    double requestedScrollStep_ = 0;
    int customW_ = 0, customH_ = 0, margin_ = 0;
    bool placeContentEvenlyOnY_ = true;
};

} // namespace hollyfen
