#include "toolkit/containers/PagedList.h"

#include "toolkit/Root3d.h"
#include "toolkit/buttons/Button.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {
namespace {

double maxTapMovementInPixels() { return PagedList::MAX_TAP_MOVEMENT * Root3d::instance->scaleX(); }

} // namespace

// Puts the items into the list, and lets the player scroll the list with a finger. `viewport`: the visible area of the list.
// `content`: contains the items, and can be larger than the visible area.
void PagedList::attachContent(rt::Sprite& viewport, rt::Sprite& content) {
    viewport_ = &viewport;
    content_ = &content;

    // Measure the visible area, and hide everything outside it. Do this only once, because the viewport later also contains the
    // items, which can extend beyond this area.
    const bool isMeasured = viewport.clip().has_value();
    if (!isMeasured) {
        const rt::Rect bounds = viewport.localBounds();
        viewport.setClip(rt::Rect{0, 0, std::floor(bounds.width), std::floor(bounds.height)});
    }
    visibleArea_ = *viewport.clip();

    // Add an invisible background, so that the player can also drag the list at the gaps between the items.
    if (!invisibleBackground_) {
        invisibleBackground_ = rt::make<rt::Quad>(visibleArea_.width, visibleArea_.height);
        invisibleBackground_->setAlpha(0);
        viewport.addAt(invisibleBackground_, 0);
    }

    // Add the items in front of this background, and listen to touches.
    viewport.add(content.sharedPointer<rt::Sprite>());
    viewport.on(TOUCH, this, &PagedList::onViewportTouch);
}

const std::vector<rt::DisplayObjectPtr>& PagedList::items() const {
    static const std::vector<rt::DisplayObjectPtr> none;
    return content_ ? content_->childList() : none;
}

// Called when the list gets its items. Calculates how many columns and rows are visible at once, and how far the list can scroll.
// `step`: how far the items move when the list scrolls by one position; 0: by a whole column or row.
void PagedList::calculateGrid(double itemWidth, double itemHeight, double step) {
    // Divide the visible area into columns and rows. Their number is rounded to the nearest whole number: 2.9 becomes 3.
    const auto howManyFit = [](double available, double size) {
        return size > 0 ? std::max(1, int(std::lround(available / size))) : 1;
    };
    columns_ = howManyFit(visibleArea_.width, itemWidth);
    rows_ = howManyFit(visibleArea_.height, itemHeight);

    // `scrollStep_` is a distance: the items move by this distance when the list scrolls by one position.
    if (step > 0)
        scrollStep_ = step;
    else
        scrollStep_ = isVertical() ? visibleArea_.height / rows_ : visibleArea_.width / columns_;

    // `scrollMax` is the last scroll position. At position 0, the first items are visible. Each further position shows one more
    // row of a vertical list, or one more column of a horizontal list. Example: if 5 items are hidden and a row has 2 items, the
    // last position is 3.
    const int hiddenItems = int(items().size()) - columns_ * rows_;
    const int itemsPerStep = isVertical() ? columns_ : rows_;
    scrollMax = hiddenItems > 0 ? (hiddenItems + itemsPerStep - 1) / itemsPerStep : 0; // rounded up
}

// Vertical lists are filled row by row, horizontal lists column by column. All items must be as large as the first item.
rt::Point PagedList::itemPosition(int index) const {
    const int column = isVertical() ? index % columns_ : index / rows_;
    const int row = isVertical() ? index / columns_ : index % rows_;
    const int cellWidth = int(visibleArea_.width / columns_), cellHeight = int(visibleArea_.height / rows_);
    const rt::Rect bounds = items().front()->localBounds();
    return {column * cellWidth + (cellWidth - bounds.width) / 2 - bounds.x,
            row * cellHeight + (cellHeight - bounds.height) / 2 - bounds.y};
}

void PagedList::scrollTo(double position) {
    scrollMax = std::max(0.0, scrollMax);
    scrollPosition_ = std::clamp(position, 0.0, scrollMax);
    showScrollPosition();
}

void PagedList::placeContent() {
    if (!content_) return;
    const double offset = -scrollStep_ * scrollPosition_;
    if (isVertical())
        content_->setY(offset);
    else
        content_->setX(offset);
}

// Called whenever a finger touches the list, moves or is lifted. The player scrolls the list by dragging it.
void PagedList::onViewportTouch(rt::TouchEvent& event) {
    if (event.began()) {
        stopSnap(); // the list may still be moving after the previous touch
        draggedDistance_ = 0;
        isScrolling_ = false; // the touch may also become a tap on an item
    } else if (event.moved()) {
        followTouch(event); // scrolls the list
    } else if (event.ended()) {
        snap(); // slowly moves the list to a whole column or row
    }
}

// Called whenever the finger has moved. Moves the list with the finger, unless the touch may still become a tap.
void PagedList::followTouch(const rt::TouchEvent& event) {
    // Do nothing as long as the finger has hardly moved since the beginning of the touch.
    const rt::Touch& touch = event.touch;
    updateDraggedDistance(touch);
    if (!isScrolling_ && mayBeTap(touch)) return;
    isScrolling_ = true;

    stopSnap();
    updateSnapDirection(); // after the touch, the list will continue to move in this direction

    // Scroll the list. The scroll position counts columns or rows, so convert the finger's movement. The minus sign is needed
    // because a finger that moves up or to the left shows later items.
    const double movement = coordinateInScrollDirection(touch.movementIn(*viewport_.get()));
    const double movedColumnsOrRows = movement / scrollStep_;
    scrollTo(scrollPosition_ - movedColumnsOrRows);

    // A drag must not click the button under the finger. The button cannot detect the drag, because it moves with the finger.
    Button* const button = dynamic_cast<Button*>(event.target);
    if (button && button->isDown) button->reset();
}

void PagedList::updateDraggedDistance(const rt::Touch& touch) {
    // Subtract the movement: when the finger moves up or to the left, the list scrolls towards its end.
    draggedDistance_ -= coordinateInScrollDirection(touch.globalPosition - touch.previousGlobalPosition);
}

// Returns true if the finger has hardly moved. On a button, it can move farther than elsewhere before the list scrolls.
bool PagedList::mayBeTap(const rt::Touch& touch) const {
    const double maxMovement = beganOnControl(touch) ? maxTapMovementInPixels() : SCROLLER_THRESHOLD;
    return std::abs(draggedDistance_) <= maxMovement;
}

// After the touch, the list continues to move in the direction of the drag.
void PagedList::updateSnapDirection() {
    snapDirection_ = draggedDistance_; // only the sign matters
    // Forget the rest of a long drag. Otherwise, the finger would have to go the whole way back before the direction changes.
    draggedDistance_ = std::clamp(draggedDistance_, -maxTapMovementInPixels(), maxTapMovementInPixels());
}

// Returns true if the touch began on an element that listens to touches itself, for example a button.
bool PagedList::beganOnControl(const rt::Touch& touch) const {
    const rt::DisplayObject* touched = touch.target.get();
    while (touched && touched != viewport_.get() && !touched->hasListener(TOUCH)) touched = touched->parent();
    return touched != viewport_.get();
}

// Returns the whole column or row at which the list stops after a drag.
double PagedList::snapPosition() const {
    if (snapDirection_ > 0) return std::ceil(scrollPosition_);
    if (snapDirection_ < 0) return std::floor(scrollPosition_);
    return std::floor(scrollPosition_ + 0.5); // the nearest column or row
}

void PagedList::snap() {
    stopSnap();
    rt::Tween& tween = rt::clock().tween(this, snapSeconds(), rt::Ease::OutQuad);
    tween.to([this] { return scrollPosition_; }, [this](double position) { scrollTo(position); }, snapPosition());
    tween.onComplete([this] { snapTween_.reset(); });
    snapTween_ = tween.shared_from_this();
}

void PagedList::stopSnap() {
    rt::clock().remove(snapTween_);
    snapTween_.reset();
}

// Removes the list for good. Called when the window with the list is destroyed or rebuilt.
void PagedList::destruct() {
    if (!isParsed_) return; // the list was already removed
    stopSnap();             // the list may still be moving

    // Remove the invisible background, which makes the gaps between the items touchable.
    if (invisibleBackground_) invisibleBackground_->dispose();
    invisibleBackground_.reset();

    // Remove everything else in the visible area of the list, and stop listening to touches.
    if (viewport_) {
        viewport_->off(TOUCH, this, &PagedList::onViewportTouch);
        viewport_->disposeChildren();
    }
    viewport_ = content_ = {};

    Container::destruct(); // removes the scroll bar or the page dots, and sets `isParsed_` to false
}

} // namespace hollyfen
