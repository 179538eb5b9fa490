#include "toolkit/windows/BasePopUp.h"

#include "base/Dim.h"
#include "base/Dispatchers.h"
#include "base/GameApi.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"

namespace hollyfen {

void BasePopUp::show() {
    if (!prepareToShow()) return;
    Log::add("[BasePopUp] show ::", className());
    // Keep this window alive: the delayed call that is removed here may hold the last pointer to the window.
    const auto self = sharedPointer<BasePopUp>();
    rt::clock().remove(pendingShow_.lock());
    pendingShow_ = rt::clock().afterSeconds(SHOW_DELAY, this, [self] { self->showNow(); });
}

// Called shortly after show(). Lets the pop-up appear in front of all other windows.
void BasePopUp::showNow() {
    Log::add("[BasePopUp] showWithDelay ::", className()); // the log keeps the old name of this function
    GameApi::get().freezeAll();                            // disables touches on the map until the pop-up closes

    // Build the pop-up again if it no longer fits, for example because the screen was rotated.
    if (needsRebuild()) rebuildWindow();
    if (isClosingOrClosed()) return; // the pop-up has closed itself while it was built

    // Let the pop-up slide in. Put it in front of a dark area, which covers all other windows.
    topmostPopup_ = this;
    slideIn();        // only starts the animation
    listenToResize(); // keeps the pop-up in the middle of the screen
    darkenWindowsBehind();
    layer()->add(sharedPointer<BasePopUp>());

    addManualToCreatedDialogs(*this); // adds the pop-up to the list of all open windows
    onShow();                         // tells the subclass that the pop-up appears
}

// Lets the pop-up slide from above the screen to the middle of the screen. If show() is called for an open pop-up, it slides in
// again.
void BasePopUp::slideIn() {
    const bool slidesInAgain = state_ == SHOWED; // SHOWED: the pop-up is already open
    state_ = SHOWING;                            // SHOWING: the pop-up slides in

    // Put the pop-up above the screen.
    const rt::Rect bounds = dialogBounds();
    const rt::Point middle{(Dim::guiRect.width - bounds.width) / 2, (Dim::guiRect.height - bounds.height) / 2};
    setVisible(true);
    setPosition(middle.x, middle.y - Dim::guiRect.height);

    // Let it slide down. Then call onShowCompleteHandler(), which subclasses can override. A subclass expects this call only
    // once. So if the pop-up slides in again, only call the function of the base class.
    slide(middle.y, SHOW_TIME, rt::Ease::OutBack, [this, slidesInAgain] {
        if (slidesInAgain)
            Dialog::onShowCompleteHandler();
        else
            onShowCompleteHandler();
    });
}

// Moves the shade, a dark area, in front of all windows that are already open.
void BasePopUp::darkenWindowsBehind() {
    tweenClock().removeTweens(&shade()); // another window may be closing and fading out the shade
    shade().setAlpha(SHADE_ALPHA);
    shade().setTouchable(true);
    enlargeShade();
    layer()->add(shade().sharedPointer<rt::Quad>());
}

void BasePopUp::hide() {
    if (isClosingOrClosed()) return;
    Log::add("[BasePopUp] hide ::", className());
    slideOut(-Dim::guiRect.height, HIDE_TIME, rt::Ease::InBack);
    rt::clock().remove(pendingShow_.lock());
}

// Called when the pop-up has slid out. Removes it from the screen, lets the game continue, and destroys the pop-up.
void BasePopUp::finishHiding() {
    const auto self = sharedPointer<BasePopUp>(); // keeps the pop-up alive until the end of this function
    Log::add("[BasePopUp] onHideTweenComplete ::", className());
    removeFromScreen();
    closeEvenIfSubclassFails();
}

void BasePopUp::closeEvenIfSubclassFails() {
    rt::runGuarded("closing a pop-up", [this] { onHideCompleteHandler(); }); // a subclass can do something else first
    const bool isClosed = state_ == HIDDEN;
    if (!isClosed) BasePopUp::onHideCompleteHandler();
}

// Called when the pop-up has slid out.
void BasePopUp::removeFromScreen() {
    const bool wasTopmost = topmostPopup() == this; // true if no other pop-up was in front of it

    // Stop everything that moves the pop-up, and take it off the screen.
    GameApi::get().applicationDispatcher().off(GameApi::RESIZE_RECALCULATION_COMPLETE, this);
    stopSlide();
    setVisible(false);
    removeFromParent();

    // Another window may be in front now. Move the dark area directly behind it. If no window is left, remove the dark area.
    placeShade();
    if (wasTopmost) topmostPopup_ = topmostWindow<BasePopUp>(); // null if no pop-up is left
}

void BasePopUp::destruct() {
    const auto self = sharedPointer<BasePopUp>();
    const bool wasTopmost = topmostPopup() == this;
    Dialog::destruct();
    if (wasTopmost) topmostPopup_ = topmostWindow<BasePopUp>();
}

// Called when the pop-up has slid out and is no longer on the screen. Lets the game continue, and destroys the pop-up.
void BasePopUp::onHideCompleteHandler() {
    const auto self = sharedPointer<BasePopUp>(); // keeps the pop-up alive until the end of this function
    state_ = HIDDEN;
    removeManualFromCreatedDialogs(*this); // removes the pop-up from `createdDialogs()`, the list of all open windows
    GameApi::get().unfreezeAll();          // lets the map react to touches again

    // Updates of the map are postponed while a window is open. This event starts them.
    Dispatchers::gui().dispatch(GuiEvent(GuiEvent::UI_ON_HIDE_COMPLETE_DIALOG));

    // Let the window behind the pop-up update itself. For example, the shop updates its prices.
    Dialog* const windowBehind = currentWindow(); // null if only pop-ups were open
    if (windowBehind) rt::runGuarded("refreshing the window behind a pop-up", [windowBehind] { windowBehind->refresh(); });

    destruct();
}

} // namespace hollyfen
