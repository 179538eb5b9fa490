#include "map/SlideOut.h"

#include "runtime/anim/Clock.h"
#include "runtime/display/Stage.h"
#include "toolkit/buttons/Button.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr double slideSeconds = 0.2;
constexpr int hiddenHeight = 115;  // height of the panel's lowest part, which stays hidden behind the round button
constexpr int visibleBottom = 110; // lower edge of the visible area (y coordinate); the panel slides up from below this edge
// Visible space around the panel. The buttons need this space, because a released button becomes larger for a moment.
constexpr int margin = 50;

} // namespace

rt::Sprite& SlideOut::parseContainer() {
    board_ = add(rt::make<rt::Sprite>());
    return *board_;
}

void SlideOut::onCreated() {
    Container::onCreated();
    on(ADDED_TO_STAGE, this, &SlideOut::onFirstAddedToStage);
}

void SlideOut::onFirstAddedToStage() {
    off(ADDED_TO_STAGE, this);
    const double width = board_->width(), height = board_->height();
    setClip(rt::Rect{-margin, -height - margin, width + 2 * margin, height + margin + visibleBottom});
    rt::stage().on(TOUCH, this, &SlideOut::onStageTouch);
    resetState();
}

void SlideOut::resetState() {
    rt::clock().removeTweens(board_.get());
    board_->setY(0);
    panelShown = isSliding = false;
    setVisible(false);
    removeListenerFromBtn();
    addListenerFromBtn();
}

void SlideOut::placeBehind(const rt::DisplayObject& button, double buttonWidth, double scale) {
    const double rise = board_->height() - hiddenHeight;
    if (rise > 0 && button.y() > 0) scale = std::min(scale, button.y() / rise);
    setScale(scale);
    setPosition(button.x() + (buttonWidth - boardWidth() * scale) / 2, button.y() + 5 * scale);
}

void SlideOut::removeListenerFromBtn() {
    for (const auto& [name, button] : children) button->off(Button::TRIGGERED, this);
}

// -- sliding

void SlideOut::slideTo(double y, std::function<void()> atEnd) {
    isSliding = true;
    rt::clock().removeTweens(board_.get());
    rt::clock().tween(board_.get(), slideSeconds).moveYTo(y).onComplete(this, [this, atEnd = std::move(atEnd)] {
        isSliding = false;
        atEnd();
    });
}

void SlideOut::show() {
    setTouchable(true);
    setVisible(true);
    slideTo(hiddenHeight - board_->height(), [this] { panelShown = true; });
}

void SlideOut::hide() {
    panelShown = false;
    slideTo(0, [this] { setVisible(false); });
}

// Closes the panel when a touch ends outside it. The round button is outside the panel, so a tap on the button also closes the
// panel here. The button then calls toggle(), which does not reopen the panel while it is closing.
void SlideOut::onStageTouch(rt::TouchEvent& event) {
    if (!event.ended()) return;
    const rt::DisplayObject* const target = event.touch.target.get();
    if (!target || !target->isInside(*board_)) hide();
}

} // namespace hollyfen
