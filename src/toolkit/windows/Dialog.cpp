#include "toolkit/windows/Dialog.h"

#include "base/Dim.h"
#include "base/Dispatchers.h"
#include "base/GuiEvent.h"
#include "base/Shell.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "runtime/data/Guard.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/effects/MagicRays.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>
#include <cstdlib>
#include <cxxabi.h>
#include <typeinfo>

namespace hollyfen {

namespace {

// Milliseconds until a window that cannot appear now tries again:
// - `blockedRetryDelay`: no window can appear now, for example because the loading screen is shown
// - `otherScreenRetryDelay`: this window cannot appear on the current screen, for example because canShowOnScreen() returns false
constexpr double blockedRetryDelay = 100, otherScreenRetryDelay = 3000;
constexpr double shadeFadeSeconds = 0.5;

struct Shared {
    rt::SpritePtr layer;
    std::shared_ptr<rt::Quad> shade;
    std::shared_ptr<rt::Clock> clock;
};
Shared& sharedByAllWindows() {
    static Shared all;
    return all;
}

void onShadeAdded() {
    Log::add("[Dialog] onBlur");
    Shell::get().onShadeToggled(true);
}

void onShadeRemoved() {
    Log::add("[Dialog] onUnBlur");
    Shell::get().onShadeToggled(false);
}

bool areAllWindowsBlocked() {
    return LevelLoadingPanel::onScreen || LevelLoadingPanel::isSpinnerHeld() || Shell::get().blocksNewWindows();
}

} // namespace

// -- functions that concern all windows

const rt::SpritePtr& Dialog::layer() {
    rt::SpritePtr& layer = sharedByAllWindows().layer;
    if (!layer || layer->isDisposed()) {
        layer = rt::make<rt::Sprite>();
        layer->setName("dialogs");
        resizeLayer();
    }
    return layer;
}

void Dialog::resizeLayer() {
    if (sharedByAllWindows().layer) sharedByAllWindows().layer->setScale(Dim::guiScale);
}

rt::Clock& Dialog::tweenClock() {
    std::shared_ptr<rt::Clock>& clock = sharedByAllWindows().clock;
    if (!clock) clock = std::make_shared<rt::Clock>();
    rt::clock().add(clock); // does nothing if the global clock already runs this clock
    return *clock;
}

bool Dialog::hasAnyDialog() {
    Log::add("hasAnyDialog:", createdDialogs_.size());
    return !createdDialogs_.empty();
}

void Dialog::addManualToCreatedDialogs(Dialog& dialog) { createdDialogs_.push_back(dialog.sharedPointer<Dialog>()); }

void Dialog::removeManualFromCreatedDialogs(const Dialog& dialog) {
    std::erase_if(createdDialogs_, [&dialog](const auto& listed) { return listed.get() == &dialog; });
}

void Dialog::cleanAll() {
    if (sharedByAllWindows().shade) sharedByAllWindows().shade->removeFromParent();
}

void Dialog::clearQueue() {
    const List windows = std::exchange(queue_, {}); // empty the queue first, because destruct() would show the next window
    for (const auto& window : windows)
        if (window->state_ == WAITING) window->destruct();
}

void Dialog::hideAll() {
    Log::add("Hide All");
    if (Shell::get().blocksHidingAllWindows()) return;
    if (current_) current_->onCloseTriggeredHandler(); // as if the player had pressed the close button
    closeQueuedWindows();
    Shell::get().onAllWindowsHidden();
}

// Destroys the windows that have not appeared yet, and closes the windows that are open. The queue contains both kinds.
void Dialog::closeQueuedWindows() {
    const List windows = queue_;
    clearQueue(); // only destroys the windows that have not appeared yet
    for (const auto& window : windows)
        if (window->onScreen()) window->hide();
}

rt::Quad& Dialog::shade() {
    std::shared_ptr<rt::Quad>& shade = sharedByAllWindows().shade;
    if (!shade || shade->isDisposed()) {
        shade = rt::make<rt::Quad>(1, 1, 0x000000);
        shade->setName("shade");
        shade->setAlpha(SHADE_ALPHA);
        shade->on(ADDED_TO_STAGE, rt::permanentOwner(), [] { onShadeAdded(); });
        shade->on(REMOVED_FROM_STAGE, rt::permanentOwner(), [] { onShadeRemoved(); });
    }
    return *shade;
}

// Makes the shade larger than the screen, so that the shade still covers the whole screen while the screen is being rotated.
void Dialog::enlargeShade() {
    const double side = 1.5 * std::max(Dim::guiRect.width, Dim::guiRect.height);
    shade().setSize(side, side);
    shade().setPosition((Dim::guiRect.width - side) / 2, (Dim::guiRect.height - side) / 2);
}

void Dialog::putShadeBelow(rt::DisplayObject& window) {
    layer()->add(shade().sharedPointer<rt::Quad>());
    layer()->setIndexOf(shade(), layer()->indexOf(window));
}

void Dialog::placeShade() {
    if (Dialog* const topmost = topmostWindow<Dialog>())
        putShadeBelow(*topmost);
    else
        cleanAll(); // removes the shade
}

void Dialog::showShadow() {
    layer()->add(shade().sharedPointer<rt::Quad>()); // in front of the windows that are already open
    shade().setAlpha(0);
    shade().setTouchable(true);
    tweenClock().removeTweens(&shade());
    tweenClock().tween(&shade(), shadeFadeSeconds, rt::Ease::OutQuad).alphaTo(SHADE_ALPHA);
}

void Dialog::addTweedShadowHide() {
    tweenClock().removeTweens(&shade());
    tweenClock().tween(&shade(), shadeFadeSeconds, rt::Ease::OutQuad).alphaTo(0);
}

// -- life cycle of a window

void Dialog::onCreated() {
    Container::onCreated();
    Shell::get().freezeAll();
    Shell::get().applicationDispatcher().on(Shell::SCREEN_CLOSED, this, &Dialog::onScreenClosed);
    initBounds();
    initDialog();
}

// Returns for example "ShopDialog".
std::string Dialog::className() const {
    const std::unique_ptr<char, decltype(&std::free)> demangled(
        abi::__cxa_demangle(typeid(*this).name(), nullptr, nullptr, nullptr), &std::free);
    const std::string nameWithNamespace = demangled ? demangled.get() : "";
    return nameWithNamespace.substr(nameWithNamespace.rfind(':') + 1);
}

// Measures the window. Most layouts contain an invisible rectangle with the name "gizmo", which marks the window's bounds. In the
// other layouts, the background picture is as large as the window.
void Dialog::initBounds() {
    if (rt::DisplayObject* const boundsMarker = findChild(GIZMO)) {
        dialogBounds_ = boundsMarker->bounds();
        boundsMarker->removeAndDispose(); // no longer needed
        children.erase(GIZMO);            // findChild() must not return the disposed object
    } else if (bg) {
        dialogBounds_ = bg->bounds();
    }
}

void Dialog::initDialog() {
    buttonClose_ = hasChild("close_button") ? findChild("close_button") : findChild("btnClose");
    const bool isInWindow = buttonClose_ && buttonClose_->parent();
    if (isInWindow) buttonClose_->parent()->add(buttonClose_->sharedPointer<>()); // move the button to the front
    Shell::get().onWindowBuilt();
}

void Dialog::show() { showLater(isAlwaysShownNext() ? QueuePlace::Second : QueuePlace::Last); }
// Like show(), but puts the window right after the current window, before all windows that are already waiting.
void Dialog::showShifted() { showLater(QueuePlace::Second); }

// The first call writes the window's texts and connects its buttons. If this fails with an exception, the window still appears,
// so that the player can close it. Returns false if the window is closing or closed.
bool Dialog::prepareToShow() {
    const bool isFirstCall = state_ == CREATED;
    if (isFirstCall) {
        state_ = WAITING;
        if (needsRebuild())
            rebuildWindow(); // also calls fillLayout()
        else
            rt::runGuarded("filling a window", [this] { fillLayout(); });
    }
    return !isClosingOrClosed();
}

void Dialog::showLater(QueuePlace place) {
    if (!prepareToShow()) return;
    // The callback holds a pointer to the window. Without this pointer, the window could be destroyed before it appears.
    rt::clock().afterSeconds(SHOW_DELAY, this, [self = sharedPointer<Dialog>(), place] { self->tryToShow(place); });
}

// Called shortly after show(). Lets the window appear, if possible. Only one window appears at a time, so the others wait in a
// queue. `place`: the window's place in this queue.
void Dialog::tryToShow(QueuePlace place) {
    if (state_ != WAITING) return; // the window is already on the screen or closed

    // If the window cannot appear now, call this function again later.
    const bool isBlocked = areAllWindowsBlocked(); // for example because the game is loading
    const bool fitsScreen = canAppearOnCurrentScreen();
    if (isBlocked || !fitsScreen) {
        if (!fitsScreen) leaveQueue(); // lets the windows behind this window appear first
        return tryToShowLater(place, isBlocked ? blockedRetryDelay : otherScreenRetryDelay);
    }

    // Put the window into the queue. If other windows come first, this window appears when they have closed.
    const bool isFirstInQueue = enterQueue(place);
    if (isFirstInQueue) appearAndNotify();
}

void Dialog::tryToShowLater(QueuePlace place, double milliseconds) {
    rt::timers().afterMilliseconds(milliseconds, this, [self = sharedPointer<Dialog>(), place] { self->tryToShow(place); });
}

bool Dialog::canAppearOnCurrentScreen() const {
    // A window from the map must not interrupt a level that the player has started in the meantime.
    const bool wouldInterruptLevel = isBuiltForOldScreen_ && Shell::get().isPlaying();
    return !wouldInterruptLevel && canShowOnScreen();
}

// Windows appear one after the other. The first window in the queue is on the screen, and the others wait. Called when this
// window wants to appear. Returns true if it may appear now, and false if it must wait.
bool Dialog::enterQueue(QueuePlace place) {
    const auto self = sharedPointer<Dialog>();

    // If the window is already in the queue, it has waited. This function is called again because the windows before it have
    // closed. So it becomes the first in the queue and may appear.
    const bool hasWaited = std::ranges::find(queue_, self) != queue_.end();
    if (hasWaited) {
        std::erase(queue_, self);
        queue_.insert(queue_.begin(), self);
        return true;
    }

    // Otherwise, the window is new. Add it at the end of the queue, or directly behind the window that is on the screen. It may
    // appear now if no other window is in the queue.
    const bool wasQueueEmpty = queue_.empty();
    const bool goesToSecondPlace = place == QueuePlace::Second && !wasQueueEmpty;
    queue_.insert(goesToSecondPlace ? queue_.begin() + 1 : queue_.end(), self);
    return wasQueueEmpty;
}

// Lets the window slide in, and tells the window itself and the rest of the game about it.
void Dialog::appearAndNotify() {
    // Until the window has slid in, the screen must not rotate, and the window ignores touches.
    Dim::autoOrient = false;
    setTouchable(false);
    appear();
    rt::runGuarded("showing a window", [this] {
        beforeShow();
        onShow();
    });
    SoundManager::playSound(MSound::DIALOG_SHOW);

    // beforeShow() and onShow() may have destroyed the window, or closed it again.
    if (isDisposed()) return;
    Shell::get().onWindowShown();
    if (!isClosingOrClosed()) current_ = this;
    // Add the window to the list of all windows on the screen. A closing window is also on the screen until it has slid out.
    addManualToCreatedDialogs(*this);
}

void Dialog::appear() {
    if (needsRebuild()) rebuildWindow();
    state_ = SHOWING;
    if (topmostPopup_ && topmostPopup_->isVisible()) topmostPopup_->hide(); // closes it, because this window would cover it
    // Fade in the shade, the dark area behind the window.
    enlargeShade();
    showShadow();
    layer()->add(sharedPointer<Dialog>());
    setVisible(true);
    setAlpha(1);
    startSlidingIn();
    listenToResize();
}

void Dialog::listenToResize() {
    Shell::get().applicationDispatcher().on(Shell::RESIZE_RECALCULATION_COMPLETE, this, &Dialog::onResize);
}

rt::Point Dialog::centredPosition(const rt::Rect& bounds) {
    return {(Dim::guiRect.width - bounds.width) / 2 - bounds.x, (Dim::guiRect.height - bounds.height) / 2 - bounds.y};
}

void Dialog::setStartDefaultPosAndTween() {
    const rt::Rect bounds = dialogBounds();
    const rt::Point place = centredPosition(bounds);
    setPosition(place.x, -bounds.height - bounds.y);
    slide(place.y, SHOW_TIME, rt::Ease::OutBack, [this] { onShowCompleteHandler(); });
}

void Dialog::slide(double y, double seconds, rt::Ease ease, std::function<void()> atEnd) {
    stopSlide();
    slideTween_ = rt::clock().tween(this, seconds, ease).moveYTo(y).onComplete(std::move(atEnd)).shared_from_this();
}

void Dialog::stopSlide() {
    rt::clock().remove(slideTween_);
    slideTween_.reset();
}

void Dialog::onShow() {
    if (magicRays_) magicRays_->show();
}

void Dialog::onShowCompleteHandler() {
    stopSlide();
    state_ = SHOWED;
    Dim::autoOrient = true;
    setTouchable(true);
    finishShowing();
}

void Dialog::finishShowing() {
    if (buttonClose_) buttonClose_->on(Button::TRIGGERED, this, &Dialog::onCloseTriggeredHandler);
    dispatch(WAS_SHOWN);
}

void Dialog::onCloseTriggeredHandler() {
    Log::add("onCloseTriggeredHandler");
    setTouchable(false);
    hide();
}

// Lets the window slide out. Afterwards, onHideCompleteHandler() lets the screen rotate again and shows the next window.
void Dialog::hide() {
    if (isClosingOrClosed()) return;
    const bool isBehindOtherWindow = !queue_.empty() && queue_.front().get() != this;
    if (isBehindOtherWindow) return Log::add("| ... not top"); // only the window in front can close
    Dim::autoOrient = false;                                   // do not rotate the screen while the window slides out
    slideOut(-Dim::guiRect.height, HIDE_TIME, rt::Ease::InBack);
    SoundManager::playSound(MSound::DIALOG_HIDE);
    addTweedShadowHide(); // fades out the dark area behind the window
    current_ = {};        // this window no longer counts as the open window
}

void Dialog::slideOut(double y, double seconds, rt::Ease ease) {
    state_ = HIDING;
    setTouchable(false);
    if (magicRays_) magicRays_->hide();
    slide(y, seconds, ease, [this] { finishHiding(); });
    // This delayed call does nothing, but it owns the window until the slide has ended. A window that is not on the screen may
    // have no other owner, and would be destroyed too early.
    rt::clock().afterSeconds(seconds + 0.1, this, [self = sharedPointer<Dialog>()] {});
}

void Dialog::hideForced() {
    if (onScreen())
        hide();
    else if (!isClosingOrClosed())
        destruct();
}

void Dialog::onScreenClosed() {
    const bool hasNotAppearedYet = state_ == CREATED || state_ == WAITING;
    if (!hasNotAppearedYet) return;
    if (closesWithScreen())
        destruct();
    else
        isBuiltForOldScreen_ = true;
}

void Dialog::finishHiding() {
    const auto self = sharedPointer<Dialog>(); // keeps this window alive until the end of this function
    rt::runGuarded("closing a window", [this] { onHideCompleteHandler(); });
    // If the handler of a subclass has thrown an exception, it may not have called the handler of this class.
    if (state_ != HIDDEN) Dialog::onHideCompleteHandler();
}

// Called when the window has slid out of the screen. Lets the game continue, shows the next window, and destroys this window.
void Dialog::onHideCompleteHandler() {
    const auto self = sharedPointer<Dialog>(); // keeps this window alive until the end of this function
    state_ = HIDDEN;
    Dim::autoOrient = true; // from now on, the screen may rotate again

    // Tell the game that the window has closed. If one of the following functions throws an exception, runGuarded() logs it, and
    // the next steps still run.
    rt::runGuarded("closing a window", [this] { Shell::get().onWindowClosed(className()); });
    leaveScreen(); // also removes the window from the queue, so that the next window becomes the first

    // Call `onHideComplete`, a function that the creator of the window may have set. Set it to null first, so that it is called
    // only once.
    if (const auto call = std::exchange(onHideComplete, nullptr)) rt::runGuarded("onHideComplete of a window", call);

    releaseMap(); // lets the map react to touches again
    rt::runGuarded("showing the next window", [this] { showNextInQueue(); });
    destruct(); // must be the last step, because the other steps still use the window
}

// Removes the window from the screen and from the queue.
void Dialog::leaveScreen() {
    setVisible(false);
    removeFromParent();
    std::erase(queue_, sharedPointer<Dialog>());
    returnToWindowBehind();
    Shell::get().applicationDispatcher().off(Shell::RESIZE_RECALCULATION_COMPLETE, this);
}

// Called when this window no longer covers the map. Enables touches on the map, and starts its postponed updates.
void Dialog::releaseMap() {
    removeManualFromCreatedDialogs(*this); // the map is not updated while the list `createdDialogs()` contains a window
    if (unfreezesMap_) Shell::get().unfreezeAll();
    Dispatchers::gui().dispatch(GuiEvent(GuiEvent::UI_ON_HIDE_COMPLETE_DIALOG)); // starts the postponed updates
}

// Called when a window has closed. If there is an open window behind it, this window is now in front.
void Dialog::returnToWindowBehind() {
    placeShade(); // moves the shade, a dark area, behind the window that is now in front, or removes it if no window is left
    Dialog* const windowInFront = topmostWindow<Dialog>();
    const bool isWindowOpen = windowInFront && !windowInFront->isSlidingOut();
    if (!isWindowOpen) return;

    // A pop-up is never in the queue, and never becomes the current window.
    const bool isFirstInQueue = !queue_.empty() && queue_.front().get() == windowInFront;
    if (isFirstInQueue) current_ = windowInFront;
    // The shade may have faded out with the closed window. Fade it in again, unless another window is already doing this.
    const bool isShadeFading = tweenClock().hasTweens(&shade());
    if (!isShadeFading) tweenClock().tween(&shade(), shadeFadeSeconds, rt::Ease::OutQuad).alphaTo(SHADE_ALPHA);
}

void Dialog::showNextInQueue() {
    if (queue_.empty()) return;
    const auto next = queue_.front();
    if (next->state_ == WAITING) next->show();
    Log::add("[Dialog] queue:", queue_.size());
    for (const auto& waiting : queue_) Log::add("|", waiting->className());
}

// When the player leaves a screen, the screen's pictures are freed. Therefore, a window that was built for this screen must be
// rebuilt before it can appear.
bool Dialog::needsRebuild() const {
    const std::string neededLayout = parseUIClass(); // may be different since the screen was rotated
    const bool hasWrongLayout = layoutRecord_ && !neededLayout.empty() && neededLayout != layoutRecord_->classPath;
    return isBuiltForOldScreen_ || hasWrongLayout;
}

void Dialog::onResize() {
    // Resize the dark area behind the windows. It belongs to all windows, so do this even if this window no longer exists.
    shade().setSize(Dim::guiRect.width + 2, Dim::guiRect.height + 2);
    shade().setPosition(-1, -1);
    if (isDisposed()) return;
    // If the window is sliding out, only centre it horizontally, so that it continues to slide.
    if (isSlidingOut()) return setX(centredPosition(dialogBounds()).x);
    if (needsRebuild()) return rebuildWindow(); // many windows have a second layout for the other orientation of the screen
    if (isSlidingIn())
        startSlidingIn(); // starts again, because the window now slides to another place
    else
        moveToMiddleOfScreen();
}

void Dialog::moveToMiddleOfScreen() {
    const rt::Point place = centredPosition(dialogBounds());
    setPosition(place.x, place.y);
}

// Builds the window again from its layout, for example after a rotation of the screen.
void Dialog::rebuildWindow() {
    if (isClosingOrClosed()) return;
    isBuiltForOldScreen_ = false;
    const bool hadRays = magicRays_ != nullptr; // the rays of light behind the window
    magicRays_ = nullptr;

    // Replace all children of the window, including the rays. Then measure the new children and find the new close button.
    rebuild();
    setAlpha(1);
    initBounds();
    initDialog();

    // Write the texts into the new children and connect the buttons. This may also close the window or add new rays.
    rt::runGuarded("filling a window", [this] { fillRebuiltLayout(); });
    if (isClosingOrClosed()) return;
    if (hadRays && !magicRays_) addMagicRays();

    if (hasAppeared()) showRebuiltContent(); // otherwise, the window appears later
}

void Dialog::fillRebuiltLayout() {
    if (state_ == CREATED) return; // the first call of show() will fill the window
    fillLayout();
    if (hasAppeared()) beforeShow();
}

// Called when the window was rebuilt while it was on the screen.
void Dialog::showRebuiltContent() {
    if (magicRays_) magicRays_->show();
    moveToMiddleOfScreen();
    if (isSlidingIn())
        onShowCompleteHandler(); // ends the slide immediately, and also calls finishShowing()
    else
        finishShowing(); // connects the new close button
}

void Dialog::addMagicRays() {
    if (!Dim::HD) return;
    magicRays_ = rt::make<MagicRays>();
    const rt::Point middle = dialogBounds().centre();
    magicRays_->setPosition(middle.x, middle.y);
    addAt(magicRays_, 0);
}

void Dialog::leaveQueue() {
    const auto self = sharedPointer<Dialog>();
    const bool wasFirst = !queue_.empty() && queue_.front() == self;
    std::erase(queue_, self);
    if (wasFirst) showNextInQueue();
}

void Dialog::destruct() {
    const auto self = sharedPointer<Dialog>(); // keeps this window alive until the end of this function
    if (isParsed_) removeFromScreenAndQueue();
    Container::destruct();
}

// Called when the window is destroyed. Usually, the window has closed before. But the game can also destroy a window that is
// still on the screen or waits in the queue.
void Dialog::removeFromScreenAndQueue() {
    const bool hasClosedBefore = state_ == HIDDEN;
    const bool wasFirstInQueue = !queue_.empty() && queue_.front().get() == this;
    state_ = HIDDEN;
    removeManualFromCreatedDialogs(*this); // removes the window from `createdDialogs()`, the list of all open windows
    std::erase(queue_, sharedPointer<Dialog>());
    if (hasClosedBefore) return; // the steps below were already done when the window closed

    const bool isOnScreen = parent() == layer().get();
    if (isOnScreen) {
        Dim::autoOrient = true; // the screen may rotate again, which is disabled while a window slides
        removeFromParent();
        returnToWindowBehind();
    }
    if (isOnScreen || wasFirstInQueue) showNextInQueue(); // the next window was waiting for this window
    unfreezeIfNoWindowIsLeft();                           // lets the map react to touches again
}

void Dialog::unfreezeIfNoWindowIsLeft() {
    if (createdDialogs_.empty() && queue_.empty()) Shell::get().unfreezeAll();
}

Dialog::~Dialog() {
    // Creating the window has frozen the map. If `isParsed_` is still true, destruct() was not called, so unfreeze the map here.
    if (isParsed_) unfreezeIfNoWindowIsLeft();
}

} // namespace hollyfen
