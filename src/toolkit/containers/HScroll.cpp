#include "toolkit/containers/HScroll.h"

#include <cmath>

namespace hollyfen {

// Called when the scroll bar of a list is created or rebuilt. Finds the thumb, which is the part of the scroll bar that the
// player can drag.
void HScroll::buildFromLayout(LayoutRecordPtr record) {
    PagedList::buildFromLayout(std::move(record));
    thumb_ = findChild("btn");
    if (!thumb_) return;

    // `bounds.x` and `bounds.y` are the small gap between the beginning of the bar and the thumb. There must be the same gap at
    // the end of the bar. So add the gap twice to the thumb's length.
    const rt::Rect bounds = thumb_->bounds();
    thumbLength_ = int(isVertical() ? bounds.height + 2 * bounds.y : bounds.width + 2 * bounds.x);

    thumb_->on(TOUCH, this, &HScroll::onThumbTouch);
}

// Shows a list that the player can scroll. Called when a window with a list is filled. `content` contains the items of the list,
// and `container` is the part of the window in which they are visible. The other parameters are explained below.
void HScroll::setContent(rt::Sprite& container, rt::Sprite& content, double step, int customW, int customH, int margin,
                         bool placeContentEvenlyOnY) {
    // Store the options, because the items are placed again whenever their number changes.
    requestedScrollStep_ = step;                    // distance between two scroll positions; 0: the width of a column
    customW_ = customW;                             // width of the space for one item; 0: the width of the first item
    customH_ = customH;                             // height of this space; 0: the height of the first item
    margin_ = margin;                               // moves all items down by this distance
    placeContentEvenlyOnY_ = placeContentEvenlyOnY; // true: centres each item vertically; false: puts it below the previous item

    // Add the items to the window, let the player drag them, and place them.
    attachContent(container, content);
    setContentPosition();

    // Hide the scroll bar for now. The caller then calls scrollTo(), which shows the bar if the list is long enough.
    setBarVisible(false);
}

// Places all items of the list. Called when the list gets its items, and again after items were added or removed.
void HScroll::setContentPosition() {
    // All items are as large as the first item.
    if (!items().empty()) {
        itemWidth_ = int(items().front()->width());
        itemHeight_ = int(items().front()->height());
    }

    // Calculate how many columns and rows are visible at once, and how far the list can scroll.
    calculateGrid(widthPerItem(), heightPerItem(), customScrollStep());

    // Place each item. For some items, the position is the upper left corner. For others, it is the centre, so pivotOffset()
    // returns half of the item's size.
    for (int i = 0; i < int(items().size()); ++i) {
        rt::DisplayObject& item = *items()[std::size_t(i)];
        const rt::Point corner = cornerOfItem(i);
        const rt::Point pivot = pivotOffset(item);
        item.setPosition(corner.x + pivot.x, corner.y + pivot.y);
    }

    updateItemVisibility(); // hides the items outside the visible area
}

// Returns the place for the upper left corner of an item.
rt::Point HScroll::cornerOfItem(int index) const {
    rt::Point corner = itemPosition(index);                          // the item is in the middle of its cell
    if (!placeContentEvenlyOnY_) corner.y = index * heightPerItem(); // the item is below the previous item, whatever its column
    return {std::floor(corner.x), std::floor(corner.y + margin_)};
}

rt::Point HScroll::pivotOffset(const rt::DisplayObject& item) const {
    const auto* const element = dynamic_cast<const Container*>(&item);
    const bool pivotIsInCenter = element && element->pivotIsInCenter;
    if (!pivotIsInCenter) return {};
    return {double(widthPerItem() / 2), double(heightPerItem() / 2)};
}

// Hides the items outside the visible area, so that they are not drawn. Called whenever the list has scrolled.
void HScroll::updateItemVisibility() {
    if (!content_ || !viewport_) return; // the list has no items yet

    // `viewport_` is the visible area. `content_` contains the items and moves when the list scrolls. This matrix converts
    // coordinates in the content to coordinates in the visible area.
    const rt::Matrix contentToViewport = content_->matrixTo(*viewport_.get());

    // Only the scroll direction matters: the height in a vertical list, and the width in a horizontal list.
    const double visibleLength = isVertical() ? visibleArea_.height : visibleArea_.width;
    const double itemLength = isVertical() ? itemHeight_ : itemWidth_;

    // Show an item if any part of it is inside the visible area. `corner` is the item's upper left corner.
    for (const rt::DisplayObjectPtr& item : items()) {
        const rt::Point corner = contentToViewport.transformedPoint(item->position() - pivotOffset(*item));
        const double itemStart = coordinateInScrollDirection(corner); // y in a vertical list, x in a horizontal list
        item->setVisible(itemStart + itemLength > 0 && itemStart < visibleLength);
    }
}

double HScroll::trackLength() const {
    if (!bg) return 0;
    return isVertical() ? bg->height() : bg->width();
}

void HScroll::setBarVisible(bool on) {
    if (bg) bg->setVisible(on);
    if (thumb_) thumb_->setVisible(on);
}

// Called whenever the scroll position has changed. Moves the items and the thumb of the scroll bar to the new position.
void HScroll::showScrollPosition() {
    // Hide the scroll bar if all items are visible at once.
    const bool canScroll = scrollMax > 0; // `scrollMax` is the last scroll position
    setBarVisible(canScroll);

    // Move the thumb. Example: at position 3 of 12, the thumb has moved by a quarter of its way.
    if (thumb_ && canScroll) {
        const double thumbPosition = (trackLength() - thumbLength_) * scrollPos() / scrollMax;
        if (isVertical())
            thumb_->setY(thumbPosition);
        else
            thumb_->setX(thumbPosition);
    }

    placeContent();         // moves the items
    updateItemVisibility(); // hides the items outside the visible area
}

// Called when the player drags the thumb of the scroll bar. The list scrolls with the thumb.
void HScroll::onThumbTouch(rt::TouchEvent& event) {
    const double thumbRange = trackLength() - thumbLength_; // how far the thumb can move
    if (event.moved() && thumbRange > 0) {
        stopSnap();         // the list may still be moving after the previous touch
        snapDirection_ = 0; // when the touch ends, snap() moves the list to the nearest column or row, in either direction

        // Scroll the list. scrollTo() also moves the thumb. Example: if the finger has moved by a tenth of the thumb's way, the
        // list scrolls by a tenth of its length. Do not use the thumb's coordinates here, because they are truncated to whole
        // units.
        const double thumbMovement = coordinateInScrollDirection(event.touch.movementIn(*this));
        scrollTo(scrollPos() + thumbMovement * scrollMax / thumbRange);
    } else if (event.ended()) {
        snap();
    }
}

void HScroll::destruct() {
    if (isParsed_ && content_) content_->removeFromParent();
    PagedList::destruct();
}

} // namespace hollyfen
