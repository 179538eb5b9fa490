#include "toolkit/containers/PagedList.h"

#include "toolkit/Root3d.h"
#include "toolkit/buttons/Button.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

void PagedList::attachContent(rt::Sprite& viewport, rt::Sprite& content) {
    viewport_ = &viewport;
    content_ = &content;
    // After the first call of attachContent(), the viewport's bounds also include the items. Only the clip rectangle keeps the
    // original size.
    visibleArea_ = viewport.clip().value_or(viewport.localBounds());
    visibleArea_ = {0, 0, std::floor(visibleArea_.width), std::floor(visibleArea_.height)};
    if (!touchBackground_) {
        touchBackground_ = rt::make<rt::Quad>(visibleArea_.width, visibleArea_.height);
        touchBackground_->setAlpha(0);
        viewport.addAt(touchBackground_, 0);
    }
    viewport.setClip(visibleArea_);
    viewport.add(content.sharedPointer<rt::Sprite>());
    viewport.on(TOUCH, this, &PagedList::onViewportTouch);
}

const std::vector<rt::DisplayPtr>& PagedList::items() const {
    static const std::vector<rt::DisplayPtr> none;
    return content_ ? content_->childList() : none;
}

void PagedList::calculateGrid(double itemWidth, double itemHeight, double step) {
    const auto fitting = [](double room, double size) { return size > 0 ? std::max(1, int(std::lround(room / size))) : 1; };
    columns_ = fitting(visibleArea_.width, itemWidth);
    rows_ = fitting(visibleArea_.height, itemHeight);
    scrollStep_ = step > 0 ? step : isVertical() ? visibleArea_.height / rows_ : visibleArea_.width / columns_;
    const int beyond = int(items().size()) - columns_ * rows_, line = isVertical() ? columns_ : rows_;
    scrollMax = beyond > 0 ? (beyond + line - 1) / line : 0;
}

// Vertical lists are filled row by row, horizontal lists column by column. All items must be as large as the first item.
rt::Point PagedList::itemPosition(int index) const {
    const int column = isVertical() ? index % columns_ : index / rows_, row = isVertical() ? index / columns_ : index % rows_;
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
    isVertical() ? content_->setY(offset) : content_->setX(offset);
}

void PagedList::onViewportTouch(rt::TouchEvent& event) {
    if (event.began()) {
        stopSnap();
        draggedDistance_ = 0;
        isScrolling_ = false;
    } else if (event.moved()) {
        followTouch(event);
    } else if (event.ended()) {
        snap();
    }
}

void PagedList::followTouch(const rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;
    const double tremor = MAX_TAP_MOVEMENT * Root3d::instance->scaleX();
    draggedDistance_ -= scrollCoordinate(touch.globalPosition - touch.previousGlobalPosition);
    if (!isScrolling_ && std::abs(draggedDistance_) <= (beganOnControl(touch) ? tremor : SCROLLER_THRESHOLD)) return;
    isScrolling_ = true;
    stopSnap();
    // The sign of the dragged distance `draggedDistance_` is the direction of the drag. Limit this distance to `tremor`, a few
    // pixels. Otherwise, after a long drag, the finger would have to move all the way back before the direction changes.
    draggedDistance_ = std::clamp(draggedDistance_, -tremor, tremor);
    dragDirection_ = draggedDistance_;
    scrollTo(scrollPosition_ - scrollCoordinate(touch.movementIn(*viewport_.get())) / scrollStep_);
    // A drag must not click the button under the finger. The button cannot detect the drag, because it moves with the finger.
    Button* const pressed = dynamic_cast<Button*>(event.target);
    if (pressed && pressed->isDown) pressed->reset();
}

// Returns true if the touch began on an element that listens to touches itself, for example a button.
bool PagedList::beganOnControl(const rt::Touch& touch) const {
    const rt::DisplayObject* under = touch.target.get();
    while (under && under != viewport_.get() && !under->hasListener(TOUCH)) under = under->parent();
    return under != viewport_.get();
}

void PagedList::snap() {
    stopSnap();
    const double target = dragDirection_ > 0   ? std::ceil(scrollPosition_)
                          : dragDirection_ < 0 ? std::floor(scrollPosition_)
                                               : std::floor(scrollPosition_ + 0.5);
    rt::Tween& tween = rt::clock().tween(this, snapSeconds(), rt::Ease::OutQuad);
    tween.to([this] { return scrollPosition_; }, [this](double position) { scrollTo(position); }, target);
    tween.onComplete([this] { snapTween_.reset(); });
    snapTween_ = tween.shared_from_this();
}

void PagedList::stopSnap() {
    rt::clock().remove(snapTween_);
    snapTween_.reset();
}

void PagedList::destruct() {
    if (isParsed_) {
        stopSnap();
        if (touchBackground_) touchBackground_->dispose();
        touchBackground_.reset();
        if (viewport_) {
            viewport_->off(TOUCH, this, &PagedList::onViewportTouch);
            viewport_->removeChildren(true);
        }
        viewport_ = content_ = {};
    }
    Container::destruct();
}

} // namespace hollyfen
