#include "toolkit/containers/HScroll.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

void HScroll::buildFromLayout(LayoutRecordPtr record) {
    PagedList::buildFromLayout(std::move(record));
    thumb_ = findChild("btn");
    if (!thumb_) return;
    const rt::Rect bounds = thumb_->bounds();
    // The thumb needs the same margin at both ends of the bar.
    thumbLength_ = int(isVertical() ? bounds.height + 2 * bounds.y : bounds.width + 2 * bounds.x);
    thumb_->on(TOUCH, this, &HScroll::onThumbTouch);
}

// Shows the children of `content` as the items of this list. `container` is the area of the screen in which the list is visible.
void HScroll::setContent(rt::Sprite& container, rt::Sprite& content, double step, int customW, int customH, int margin,
                         bool placeContentEvenlyOnY) {
    // The distance by which the list scrolls at once; 0: a whole column or row. A vertical list always scrolls by whole rows.
    customStep_ = isVertical() ? 0 : step;
    // The size of the space for one item; 0: use the size of the first item.
    customW_ = customW;
    customH_ = customH;
    margin_ = margin;                               // added to the y of each item
    placeContentEvenlyOnY_ = placeContentEvenlyOnY; // true: centres each item vertically in its space
    attachContent(container, content);              // adds `content` to `container` and lets the player drag it
    setContentPosition();                           // places the items
    setBarVisible(false);                           // scrollTo() shows the bar if the list is long enough
}

// Places all items.
void HScroll::setContentPosition() {
    if (!items().empty()) {
        itemWidth_ = int(items().front()->width());
        itemHeight_ = int(items().front()->height());
    }
    calculateGrid(widthPerItem(), heightPerItem(), customStep_);
    for (int i = 0; i < int(items().size()); ++i) {
        rt::DisplayObject& item = *items()[std::size_t(i)];
        const rt::Point corner = cornerOfItem(i);
        const rt::Point pivot = pivotOffset(item); // {0, 0}, unless the item's position is the position of its centre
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

// Hides the items outside the visible area, so that they are not drawn.
void HScroll::updateItemVisibility() {
    if (!content_ || !viewport_) return;
    const rt::Matrix contentToViewport = content_->matrixTo(*viewport_.get());
    const double visibleLength = isVertical() ? visibleArea_.height : visibleArea_.width;
    const double itemLength = isVertical() ? itemHeight_ : itemWidth_;
    for (const rt::DisplayPtr& item : items()) {
        const rt::Point corner = contentToViewport.apply(item->position() - pivotOffset(*item));
        const double itemStart = scrollCoordinate(corner);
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

void HScroll::showScrollPosition() {
    const bool canScroll = scrollMax > 0;
    setBarVisible(canScroll);
    if (thumb_ && canScroll) {
        const double thumbPosition = (trackLength() - thumbLength_) * scrollPos() / scrollMax;
        if (isVertical())
            thumb_->setY(thumbPosition);
        else
            thumb_->setX(thumbPosition);
    }
    placeContent();
    updateItemVisibility();
}

void HScroll::onThumbTouch(rt::TouchEvent& event) {
    const double thumbRange = trackLength() - thumbLength_; // how far the thumb can move
    if (event.moved() && thumbRange > 0) {
        stopSnap();
        dragDirection_ = 0; // after the touch, the list moves to the nearest column or row
        // Do not calculate the position from the thumb's coordinates, because these are truncated to whole units.
        const double thumbMovement = scrollCoordinate(event.touch.movementIn(*this));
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
