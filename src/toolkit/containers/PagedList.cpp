#include "toolkit/containers/PagedList.h"

#include "toolkit/Root3d.h"
#include "toolkit/buttons/Button.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

void PagedList::attach(rt::Sprite& viewport, rt::Sprite& content) {
    viewport_ = &viewport;
    content_ = &content;
    // After the first call of attach(), the viewport's bounds also include the items. Only the clip rectangle keeps the original
    // size.
    window_ = viewport.clip().value_or(viewport.localBounds());
    window_ = {0, 0, std::floor(window_.width), std::floor(window_.height)};
    if (!backing_) {
        backing_ = rt::make<rt::Quad>(window_.width, window_.height);
        backing_->setAlpha(0);
        viewport.addAt(backing_, 0);
    }
    viewport.setClip(window_);
    viewport.add(content.shared<rt::Sprite>());
    viewport.on(TOUCH, this, &PagedList::onViewportTouch);
}

const std::vector<rt::DisplayPtr>& PagedList::items() const {
    static const std::vector<rt::DisplayPtr> none;
    return content_ ? content_->childList() : none;
}

void PagedList::measure(double itemWidth, double itemHeight, double step) {
    const auto fitting = [](double room, double size) { return size > 0 ? std::max(1, int(std::lround(room / size))) : 1; };
    columns_ = fitting(window_.width, itemWidth);
    rows_ = fitting(window_.height, itemHeight);
    step_ = step > 0 ? step : isVertical() ? window_.height / rows_ : window_.width / columns_;
    const int beyond = int(items().size()) - columns_ * rows_, line = isVertical() ? columns_ : rows_;
    scrollMax = beyond > 0 ? (beyond + line - 1) / line : 0;
}

// Vertical lists are filled row by row, horizontal lists column by column. All items must be as large as the first item.
rt::Point PagedList::cornerOf(int index) const {
    const int column = isVertical() ? index % columns_ : index / rows_, row = isVertical() ? index / columns_ : index % rows_;
    const int cellWidth = int(window_.width / columns_), cellHeight = int(window_.height / rows_);
    const rt::Rect bounds = items().front()->localBounds();
    return {column * cellWidth + (cellWidth - bounds.width) / 2 - bounds.x,
            row * cellHeight + (cellHeight - bounds.height) / 2 - bounds.y};
}

void PagedList::scrollTo(double position) {
    scrollMax = std::max(0.0, scrollMax);
    position_ = std::clamp(position, 0.0, scrollMax);
    showPosition();
}

void PagedList::placeContent() {
    if (!content_) return;
    const double offset = -step_ * position_;
    isVertical() ? content_->setY(offset) : content_->setX(offset);
}

void PagedList::onViewportTouch(rt::TouchEvent& event) {
    if (event.began()) {
        stopSnap();
        way_ = 0;
        scrolling_ = false;
    } else if (event.moved()) {
        follow(event);
    } else if (event.ended()) {
        snap();
    }
}

void PagedList::follow(const rt::TouchEvent& event) {
    const rt::Touch& touch = event.touch;
    const double tremor = TAP_REACH * Root3d::instance->scaleX();
    way_ -= along(touch.global - touch.previousGlobal);
    if (!scrolling_ && std::abs(way_) <= (isOnControl(touch) ? tremor : SCROLLER_THRESHOLD)) return;
    scrolling_ = true;
    stopSnap();
    // The sign of the dragged distance `way_` is the direction of the drag. Limit this distance to `tremor`, a few pixels.
    // Otherwise, after a long drag, the finger would have to move all the way back before the direction changes.
    way_ = std::clamp(way_, -tremor, tremor);
    direction_ = way_;
    scrollTo(position_ - along(touch.movementIn(*viewport_.get())) / step_);
    // A drag must not click the button under the finger. The button cannot detect the drag, because it moves with the finger.
    Button* const pressed = dynamic_cast<Button*>(event.target);
    if (pressed && pressed->isDown) pressed->rest();
}

// Returns true if the touch began on an element that listens to touches itself, for example a button.
bool PagedList::isOnControl(const rt::Touch& touch) const {
    const rt::DisplayObject* under = touch.target.get();
    while (under && under != viewport_.get() && !under->hasListener(TOUCH)) under = under->parent();
    return under != viewport_.get();
}

void PagedList::snap() {
    stopSnap();
    const double target = direction_ > 0   ? std::ceil(position_)
                          : direction_ < 0 ? std::floor(position_)
                                           : std::floor(position_ + 0.5);
    rt::Tween& tween = rt::clock().tween(this, snapSeconds(), rt::Ease::OutQuad);
    tween.to([this] { return position_; }, [this](double position) { scrollTo(position); }, target);
    tween.onComplete([this] { snap_.reset(); });
    snap_ = tween.shared_from_this();
}

void PagedList::stopSnap() {
    rt::clock().remove(snap_);
    snap_.reset();
}

void PagedList::destruct() {
    if (isParsed_) {
        stopSnap();
        if (backing_) backing_->dispose();
        backing_.reset();
        if (viewport_) {
            viewport_->off(TOUCH, this, &PagedList::onViewportTouch);
            viewport_->removeChildren(true);
        }
        viewport_ = content_ = {};
    }
    Container::destruct();
}

} // namespace hollyfen
