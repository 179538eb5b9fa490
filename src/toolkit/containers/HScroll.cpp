#include "toolkit/containers/HScroll.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

void HScroll::parse(LayoutRecordPtr record) {
    PagedList::parse(std::move(record));
    thumb_ = findChild("btn");
    if (!thumb_) return;
    const rt::Rect bounds = thumb_->bounds();
    thumbLength_ = int(isVertical() ? bounds.height + 2 * bounds.y : bounds.width + 2 * bounds.x);
    thumb_->on(TOUCH, this, &HScroll::onThumbTouch);
}

void HScroll::setContent(rt::Sprite& container, rt::Sprite& content, double step, int customW, int customH, int margin,
                         bool placeContentEvenlyOnY) {
    customStep_ = isVertical() ? 0 : step; // a vertical list always scrolls by whole rows
    customW_ = customW, customH_ = customH, itemOffsetY_ = margin, placeContentEvenlyOnY_ = placeContentEvenlyOnY;
    attachContent(container, content);
    setContentPosition();
    setBarVisible(false);
}

void HScroll::setContentPosition() {
    if (!items().empty()) {
        itemWidth_ = int(items().front()->width());
        itemHeight_ = int(items().front()->height());
    }
    calculateGrid(customW_ ? customW_ : itemWidth_, customH_ ? customH_ : itemHeight_, customStep_);
    for (int i = 0; i < int(items().size()); ++i) {
        rt::DisplayObject& item = *items()[std::size_t(i)];
        const rt::Point corner = itemPosition(i), middle = pivotOffset(item);
        const double y = placeContentEvenlyOnY_ ? corner.y : i * (customH_ ? customH_ : itemHeight_);
        item.setPosition(std::floor(corner.x) + middle.x, std::floor(y + itemOffsetY_) + middle.y);
    }
    updateItemVisibility();
}

rt::Point HScroll::pivotOffset(const rt::DisplayObject& item) const {
    const auto* const element = dynamic_cast<const Container*>(&item);
    if (!element || !element->pivotIsInCenter) return {};
    return {double((customW_ ? customW_ : itemWidth_) / 2), double((customH_ ? customH_ : itemHeight_) / 2)};
}

void HScroll::updateItemVisibility() {
    if (!content_ || !viewport_) return;
    const rt::Matrix place = content_->matrixTo(*viewport_.get());
    for (const rt::DisplayPtr& item : items()) {
        const rt::Point corner = place.apply(item->position() - pivotOffset(*item));
        const double from = scrollCoordinate(corner), length = isVertical() ? itemHeight_ : itemWidth_;
        item->setVisible(from + length > 0 && from < (isVertical() ? visibleArea_.height : visibleArea_.width));
    }
}

double HScroll::trackLength() const { return bg ? (isVertical() ? bg->height() : bg->width()) : 0; }

void HScroll::setBarVisible(bool on) {
    if (bg) bg->setVisible(on);
    if (thumb_) thumb_->setVisible(on);
}

void HScroll::showScrollPosition() {
    setBarVisible(scrollMax > 0);
    if (thumb_ && scrollMax > 0) {
        const double place = (trackLength() - thumbLength_) * scrollPos() / scrollMax;
        isVertical() ? thumb_->setY(place) : thumb_->setX(place);
    }
    placeContent();
    updateItemVisibility();
}

void HScroll::onThumbTouch(rt::TouchEvent& event) {
    const double way = trackLength() - thumbLength_;
    if (event.moved() && way > 0) {
        stopSnap();
        dragDirection_ = 0;
        // Do not calculate the position from the thumb's coordinates, because these are truncated to whole units.
        scrollTo(scrollPos() + scrollCoordinate(event.touch.movementIn(*this)) * scrollMax / way);
    } else if (event.ended()) {
        snap();
    }
}

void HScroll::destruct() {
    if (isParsed_ && content_) content_->removeFromParent();
    PagedList::destruct();
}

} // namespace hollyfen
