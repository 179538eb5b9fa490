#include "toolkit/windows/BasePopUp.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/Dim.h"
#include "base/log/Log.h"
#include "toolkit/effects/MagicRays.h"

namespace hollyfen {

void BasePopUp::show() {
    if (hiding || disposed()) return;
    Log::add("[BasePopUp] show ::", className());
    onScreen = true;
    const auto self = shared<BasePopUp>(); // the call that is taken back may hold the last pointer
    rt::clock().remove(pendingShowing_.lock());
    pendingShowing_ = rt::clock().after(SHOW_DELAY, this, [self] { self->showWithDelay(); });
}

void BasePopUp::showWithDelay() {
    Log::add("[BasePopUp] showWithDelay ::", className());
    Display::freezeAll();
    const rt::Rect bounds = dialogBounds();
    const rt::Point place{(Dim::guiRect.width - bounds.width) / 2, (Dim::guiRect.height - bounds.height) / 2};
    popup = this;
    setVisible(true);
    setPosition(place.x, place.y - Dim::guiRect.height);
    showing = true;
    slide(place.y, SHOW_TIME, rt::Ease::OutBack, [this] { onShowCompleteHandler(); });
    tweenClock().removeTweens(&shade()); // a dialog may be on its way out
    shade().setAlpha(SHADE_ALPHA);
    shade().setTouchable(true);
    sizeShadeForShowing();
    if (Main::instance) Main::instance->on(Main::RESIZE_RECALCULATION_COMPLETE, this, &BasePopUp::onResize);
    layer()->add(shade().shared<rt::Quad>());
    layer()->add(shared<BasePopUp>());
    removeManualFromCreatedDialogs(*this); // shown once more
    addManualToCreatedDialogs(*this);
    onShow();
    if (isForAnotherScreen()) onResize();
}

void BasePopUp::hide() {
    if (hiding || disposed()) return;
    Log::add("[BasePopUp] hide ::", className());
    keepWhileHiding();
    rt::clock().remove(pendingShowing_.lock());
    hiding = true;
    setTouchable(false);
    onScreen = false;
    if (magicRays_) magicRays_->hide();
    slide(-Dim::guiRect.height, HIDE_TIME, rt::Ease::InBack, [this] { onHideTweenComplete(); });
}

void BasePopUp::onHideTweenComplete() {
    const auto self = shared<BasePopUp>();
    Log::add("[BasePopUp] onHideTweenComplete ::", className());
    if (Main::instance) Main::instance->off(Main::RESIZE_RECALCULATION_COMPLETE, this);
    stopSlide();
    setVisible(false);
    removeFromParent();
    if (Dialog* const left = highest<Dialog>())
        putShadeBelow(*left);
    else
        cleanAll();
    if (popup.get() == this) popup = highest<BasePopUp>(); // the back key closes that one next
    onHideCompleteHandler();
}

void BasePopUp::destruct() {
    const auto self = shared<BasePopUp>();
    const bool newest = popup.get() == this && !rebuilding();
    Dialog::destruct();
    if (newest) popup = highest<BasePopUp>();
}

void BasePopUp::onHideCompleteHandler() {
    const auto self = shared<BasePopUp>();
    hiding = false;
    currentState = HIDDEN;
    removeManualFromCreatedDialogs(*this);
    Display::unfreezeAll();
    if (current_) current_->refresh();
    destruct();
}

} // namespace hollyfen
