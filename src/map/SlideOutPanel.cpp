#include "map/SlideOutPanel.h"

#include "runtime/anim/Clock.h"
#include "runtime/display/Stage.h"
#include "toolkit/buttons/Button.h"

#include <algorithm>

namespace hollyfen {
namespace {

constexpr double slideSeconds = 0.2;
constexpr int heightCoveredByButton = 115; // height of the panel's lowest part, which stays hidden behind the round button
constexpr int visibleBottomY = 110; // lower edge of the visible area (y coordinate); the panel slides up from below this edge
// Visible space around the panel. The buttons need this space, because a released button becomes larger for a moment.
constexpr int margin = 50;

} // namespace

rt::Sprite& SlideOutPanel::parseContainer() {
    slidingPart_ = add(rt::make<rt::Sprite>());
    return *slidingPart_;
}

void SlideOutPanel::onCreated() {
    Container::onCreated();
    on(ADDED_TO_STAGE, this, &SlideOutPanel::onFirstAddedToStage);
}

void SlideOutPanel::onFirstAddedToStage() {
    off(ADDED_TO_STAGE, this);
    const double width = slidingPart_->width(), height = slidingPart_->height();
    setClip(rt::Rect{-margin, -height - margin, width + 2 * margin, height + margin + visibleBottomY});
    rt::stage().on(TOUCH, this, &SlideOutPanel::onStageTouch);
    resetState();
}

void SlideOutPanel::resetState() {
    rt::clock().removeTweens(slidingPart_.get());
    slidingPart_->setY(0);
    panelShown = isSliding = false;
    setVisible(false);
    removeListenerFromBtn();
    addListenerFromBtn();
}

void SlideOutPanel::placeBehind(const rt::DisplayObject& button, double buttonWidth, double scale) {
    const double openHeight = slidingPart_->height() - heightCoveredByButton; // height of the open panel above the button
    if (openHeight > 0 && button.y() > 0) scale = std::min(scale, button.y() / openHeight);
    setScale(scale);
    setPosition(button.x() + (buttonWidth - slidingPartWidth() * scale) / 2, button.y() + 5 * scale);
}

void SlideOutPanel::removeListenerFromBtn() {
    for (const auto& [name, button] : children) button->off(Button::TRIGGERED, this);
}

// -- sliding

void SlideOutPanel::slideTo(double y, std::function<void()> atEnd) {
    isSliding = true;
    rt::clock().removeTweens(slidingPart_.get());
    rt::clock().tween(slidingPart_.get(), slideSeconds).moveYTo(y).onComplete(this, [this, atEnd = std::move(atEnd)] {
        isSliding = false;
        atEnd();
    });
}

void SlideOutPanel::show() {
    setTouchable(true);
    setVisible(true);
    slideTo(heightCoveredByButton - slidingPart_->height(), [this] { panelShown = true; });
}

void SlideOutPanel::hide() {
    panelShown = false;
    slideTo(0, [this] { setVisible(false); });
}

// Closes the panel when a touch ends outside it. The round button is outside the panel, so a tap on the button also closes the
// panel here. The button then calls toggle(), which does not reopen the panel while it is closing.
void SlideOutPanel::onStageTouch(rt::TouchEvent& event) {
    if (!event.ended()) return;
    const rt::DisplayObject* const target = event.touch.target.get();
    const bool isInsidePanel = target && target->isInside(*slidingPart_);
    if (!isInsidePanel) hide();
}

} // namespace hollyfen
