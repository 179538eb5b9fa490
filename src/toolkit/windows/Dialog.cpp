#include "toolkit/windows/Dialog.h"

#include "base/Dim.h"
#include "base/Dispatchers.h"
#include "base/GameApi.h"
#include "base/GuiEvent.h"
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
// - `wrongScreenRetryDelay`: this window cannot appear on the current screen, for example because canShowOnScreen() returns false
constexpr double blockedRetryDelay = 100, wrongScreenRetryDelay = 3000;
constexpr double shadeFadeSeconds = 0.5;

struct SharedWindowParts {
    rt::SpritePtr layer;
    std::shared_ptr<rt::Quad> shade;
    std::shared_ptr<rt::Clock> clock;
};
SharedWindowParts& sharedWindowParts() {
    static SharedWindowParts all;
    return all;
}

void onShadeAdded() {
    Log::add("[Dialog] onBlur");
    GameApi::get().onScreenDimmingChanged(true);
}

void onShadeRemoved() {
    Log::add("[Dialog] onUnBlur");
    GameApi::get().onScreenDimmingChanged(false);
}

bool areAllWindowsBlocked() {
    return LevelLoadingPanel::onScreen || LevelLoadingPanel::isSpinnerKeptVisible() || GameApi::get().blocksNewWindows();
}

} // namespace

// -- functions that concern all windows

// Returns the layer that contains all windows and the dark area behind them. Creates the layer if it does not exist.
const rt::SpritePtr& Dialog::layer() {
    rt::SpritePtr& layer = sharedWindowParts().layer;
    if (!layer || layer->isDisposed()) {
        layer = rt::make<rt::Sprite>();
        layer->setName("dialogs");
        resizeLayer(); // scales the layer to the size of the screen
    }
    return layer;
}

void Dialog::resizeLayer() {
    if (sharedWindowParts().layer) sharedWindowParts().layer->setScale(Dim::guiScale);
}

rt::Clock& Dialog::tweenClock() {
    std::shared_ptr<rt::Clock>& clock = sharedWindowParts().clock;
    if (!clock) clock = std::make_shared<rt::Clock>();
    rt::clock().add(clock); // does nothing if the global clock already runs this clock
    return *clock;
}

bool Dialog::hasAnyDialog() {
    Log::add("hasAnyDialog:", createdDialogs_.size());
    return !createdDialogs_.empty();
}

void Dialog::addManualToCreatedDialogs(Dialog& dialog) {
    removeManualFromCreatedDialogs(dialog); // a pop-up is already in the list if it is shown again
    createdDialogs_.push_back(dialog.sharedPointer<Dialog>());
}

void Dialog::removeManualFromCreatedDialogs(const Dialog& dialog) {
    std::erase_if(createdDialogs_, [&dialog](const auto& listed) { return listed.get() == &dialog; });
}

void Dialog::cleanAll() {
    if (sharedWindowParts().shade) sharedWindowParts().shade->removeFromParent();
}

void Dialog::clearQueue() {
    const DialogList windows = std::exchange(queue_, {}); // empty the queue first, because destruct() would show the next window
    for (const auto& window : windows)
        if (window->state_ == WAITING_TO_SHOW) window->destruct();
}

void Dialog::hideAll() {
    Log::add("Hide All");
    if (GameApi::get().mustKeepWindowsOpen()) return;
    if (currentWindow_) currentWindow_->onCloseTriggeredHandler(); // as if the player had pressed the close button
    closeQueuedWindows();
    GameApi::get().onAllWindowsHidden();
}

// Destroys the windows that have not appeared yet, and closes the windows that are open. The queue contains both kinds.
void Dialog::closeQueuedWindows() {
    const DialogList windows = queue_;
    clearQueue(); // only destroys the windows that have not appeared yet
    for (const auto& window : windows)
        if (window->onScreen()) window->hide();
}

// Returns the shade, the dark area behind the topmost window. All windows share it. Creates the shade if it does not exist.
rt::Quad& Dialog::shade() {
    std::shared_ptr<rt::Quad>& shade = sharedWindowParts().shade;
    if (!shade || shade->isDisposed()) {
        shade = rt::make<rt::Quad>(1, 1, 0x000000); // enlargeShade() later makes it larger than the screen
        shade->setName("shade");
        shade->setAlpha(SHADE_ALPHA);

        // Tell the game when the shade appears and disappears. The countdown of a level stops while the shade is visible.
        shade->on(ADDED_TO_STAGE, rt::permanentCallbackOwner(), [] { onShadeAdded(); });
        shade->on(REMOVED_FROM_STAGE, rt::permanentCallbackOwner(), [] { onShadeRemoved(); });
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
    GameApi::get().freezeAll();
    GameApi::get().applicationDispatcher().on(GameApi::SCREEN_CLOSED, this, &Dialog::onScreenClosed);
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

// Measures the window. Called when the window was created or rebuilt.
void Dialog::initBounds() {
    // Most layouts contain an invisible rectangle with the name "gizmo" (the constant GIZMO). It only marks how large the window
    // is.
    if (rt::DisplayObject* const boundsMarker = findChild(GIZMO)) {
        dialogBounds_ = boundsMarker->bounds();
        boundsMarker->removeAndDispose(); // the rectangle is no longer needed, so take it out of the window
        children.erase(GIZMO);            // also take it out of the list in which findChild() looks for names
    } else if (bg) {
        dialogBounds_ = bg->bounds(); // in the other layouts, the background picture is as large as the window
    }
}

void Dialog::initDialog() {
    buttonClose_ = hasChild("close_button") ? findChild("close_button") : findChild("btnClose");
    const bool isInWindow = buttonClose_ && buttonClose_->parent();
    if (isInWindow) buttonClose_->parent()->add(buttonClose_->sharedPointer<>()); // move the button to the front
    GameApi::get().onWindowBuilt();
}

void Dialog::show() { showLater(isAlwaysNextInQueue() ? QueuePlace::Second : QueuePlace::Last); }
// Like show(), but puts the window right after the current window, before all windows that are already waiting.
void Dialog::showShifted() { showLater(QueuePlace::Second); }

// Called whenever show() is called. Returns false if the window is closing or closed, so that it cannot appear any more.
bool Dialog::prepareToShow() {
    const bool isFirstCall = state_ == CREATED;
    if (isFirstCall) {
        state_ = WAITING_TO_SHOW; // from now on, the window waits until it can appear
        fillNewWindow();          // writes the window's texts and connects its buttons
    }
    return !isClosingOrClosed();
}

// Writes the texts of a new window and connects its buttons. fillLayout() does this for each kind of window.
void Dialog::fillNewWindow() {
    // If the screen was rotated since the window was created, the window needs another layout. rebuildWindow() creates and fills
    // this layout.
    if (needsRebuild()) return rebuildWindow();

    rt::runGuarded("filling a window", [this] { fillLayout(); }); // after an exception, the window still appears
}

void Dialog::showLater(QueuePlace place) {
    if (!prepareToShow()) return;
    // The callback holds a pointer to the window. Without this pointer, the window could be destroyed before it appears.
    rt::clock().afterSeconds(SHOW_DELAY, this, [self = sharedPointer<Dialog>(), place] { self->tryToShow(place); });
}

// Called shortly after show(). Lets the window appear, if possible. Windows appear one after the other, and wait in a queue until
// it is their turn. Then this function is called again. `place`: where a new window joins the queue.
void Dialog::tryToShow(QueuePlace place) {
    if (state_ != WAITING_TO_SHOW) return; // the window is already on the screen or closed

    // Find out whether the window can appear now.
    const bool isBlocked = areAllWindowsBlocked();      // for example while the game is loading
    const bool fitsScreen = canAppearOnCurrentScreen(); // for example, windows of the map do not fit a level

    // The other windows need not wait until the player goes to the right screen for this window.
    if (!fitsScreen) leaveQueue();

    // If the window cannot appear now, try again later.
    if (isBlocked || !fitsScreen) return tryToShowLater(place, isBlocked ? blockedRetryDelay : wrongScreenRetryDelay);

    // Put the window into the queue. If other windows are before it, it appears when they have closed.
    const bool isItsTurn = enterQueue(place);
    if (isItsTurn) openNow();
}

void Dialog::tryToShowLater(QueuePlace place, double milliseconds) {
    rt::timers().afterMilliseconds(milliseconds, this, [self = sharedPointer<Dialog>(), place] { self->tryToShow(place); });
}

bool Dialog::canAppearOnCurrentScreen() const {
    // A window from the map must not interrupt a level that the player has started in the meantime.
    const bool wouldInterruptLevel = isBuiltForOldScreen_ && GameApi::get().isPlaying();
    return !wouldInterruptLevel && canShowOnScreen();
}

// Windows appear one after the other: the first window in the queue is on the screen, and the others wait. Called for each new
// window, and again when it is the window's turn. Returns true if the window appears now, or false if it must wait.
bool Dialog::enterQueue(QueuePlace place) {
    const auto self = sharedPointer<Dialog>();

    // If the window has already waited in the queue, it is the window's turn now. Move the window to the front of the queue.
    const bool hasWaited = std::erase(queue_, self) > 0;
    if (hasWaited) {
        queue_.insert(queue_.begin(), self);
        return true;
    }

    // The window is new. Add it at the end of the queue, or directly behind the window that is on the screen.
    const bool wasQueueEmpty = queue_.empty();
    const bool goesToSecondPlace = place == QueuePlace::Second && !wasQueueEmpty;
    queue_.insert(goesToSecondPlace ? queue_.begin() + 1 : queue_.end(), self);
    return wasQueueEmpty;
}

// Called when it is this window's turn to appear. Lets the window slide in, and tells the window itself and the rest of the game
// about it.
void Dialog::openNow() {
    // Until the window has slid in, the screen must not rotate, and the window ignores touches.
    Dim::autoOrient = false;
    setTouchable(false);
    appear(); // starts the slide

    // Tell the subclass. It can close or even destroy the window in these two functions.
    rt::runGuarded("showing a window", [this] {
        beforeShow();
        onShow();
    });
    SoundManager::playSound(MSound::DIALOG_SHOW);
    if (isDisposed()) return; // the subclass has destroyed the window

    // Tell the rest of the game.
    GameApi::get().onWindowShown();                  // disables touches on the map behind the window
    if (!isClosingOrClosed()) currentWindow_ = this; // the open window, unless the subclass has closed it
    addManualToCreatedDialogs(*this);                // the list of all visible windows, even if they are closing
}

// Puts the window in front of the other windows and lets it slide in.
void Dialog::appear() {
    // Build the window again if it no longer fits, for example because the screen was rotated. Change the state only afterwards,
    // because rebuildWindow() would otherwise treat the window as already visible.
    if (needsRebuild()) rebuildWindow();
    state_ = SHOWING;

    // If a pop-up is open, close it, because this window would cover it.
    if (topmostPopup_ && topmostPopup_->isVisible()) topmostPopup_->hide();

    // Fade in the shade, a dark area, and add the window in front of it.
    enlargeShade();
    showShadow();
    layer()->add(sharedPointer<Dialog>());

    setVisible(true);
    setAlpha(1);
    startSlidingIn();
    listenToResize(); // keeps the window in the middle when the size of the screen changes
}

void Dialog::listenToResize() {
    GameApi::get().applicationDispatcher().on(GameApi::RESIZE_RECALCULATION_COMPLETE, this, &Dialog::onResize);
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

// Closes the window. It slides out of the screen. Afterwards, onHideCompleteHandler() lets the screen rotate again and shows the
// next window.
void Dialog::hide() {
    // Do nothing if the window is already closing, or if another window is in front of it.
    if (isClosingOrClosed()) return;
    const bool isBehindOtherWindow = !queue_.empty() && queue_.front().get() != this;
    if (isBehindOtherWindow) return Log::add("| ... not top");

    Dim::autoOrient = false; // do not rotate the screen while the window slides out
    slideOut(-Dim::guiRect.height, HIDE_TIME, rt::Ease::InBack);
    SoundManager::playSound(MSound::DIALOG_HIDE);
    addTweedShadowHide(); // fades out the dark area behind the window
    currentWindow_ = {};  // this window no longer counts as the open window
}

// Lets the closing window slide out of the screen, to the height `y`. Then finishHiding() removes and destroys the window.
void Dialog::slideOut(double y, double seconds, rt::Ease ease) {
    state_ = HIDING;
    setTouchable(false);
    if (magicRays_) magicRays_->hide(); // the light rays behind the window's content
    slide(y, seconds, ease, [this] { finishHiding(); });

    // Keep the window alive until the slide has ended. For this purpose, a delayed call that does nothing holds a pointer to the
    // window.
    rt::clock().afterSeconds(seconds + 0.1, this, [self = sharedPointer<Dialog>()] {});
}

void Dialog::hideForced() {
    if (onScreen())
        hide();
    else if (!isClosingOrClosed())
        destruct();
}

void Dialog::onScreenClosed() {
    const bool hasNotAppearedYet = state_ == CREATED || state_ == WAITING_TO_SHOW;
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
    rt::runGuarded("closing a window", [this] { GameApi::get().onWindowClosed(className()); });
    leaveScreen(); // also removes the window from the queue, so that the next window becomes the first

    // Call `onHideComplete`, a function that the creator of the window may have set. Set it to null first, so that it is called
    // only once.
    if (const auto call = std::exchange(onHideComplete, nullptr)) rt::runGuarded("onHideComplete of a window", call);

    unfreezeMap(); // lets the map react to touches again
    rt::runGuarded("showing the next window", [this] { showNextInQueue(); });
    destruct(); // must be the last step, because the other steps still use the window
}

// Removes the window from the screen and from the queue.
void Dialog::leaveScreen() {
    setVisible(false);
    removeFromParent();
    std::erase(queue_, sharedPointer<Dialog>());
    returnToWindowBehind();
    GameApi::get().applicationDispatcher().off(GameApi::RESIZE_RECALCULATION_COMPLETE, this);
}

// Called when this window no longer covers the map. Enables touches on the map, and starts its postponed updates.
void Dialog::unfreezeMap() {
    removeManualFromCreatedDialogs(*this); // the map is not updated while the list `createdDialogs()` contains a window
    if (unfreezesMap_) GameApi::get().unfreezeAll();
    Dispatchers::gui().dispatch(GuiEvent(GuiEvent::UI_ON_HIDE_COMPLETE_DIALOG)); // starts the postponed updates
}

// Called when a window has closed. If another window is open behind it, the player continues with this window.
void Dialog::returnToWindowBehind() {
    placeShade(); // moves the dark area behind this window; removes it if no window is left
    Dialog* const windowBehind = topmostWindow<Dialog>();
    if (windowBehind && !windowBehind->isSlidingOut()) windowBehind->onWindowInFrontClosed();
}

// Called when the window in front of this window has closed.
void Dialog::onWindowInFrontClosed() {
    if (isFirstInQueue()) currentWindow_ = this; // false for a pop-up, which is never the current window

    // The dark area may have faded out with the closed window, so fade it in again. A new window may already be doing this.
    const bool isAlreadyFading = tweenClock().hasTweens(&shade());
    if (!isAlreadyFading) tweenClock().tween(&shade(), shadeFadeSeconds, rt::Ease::OutQuad).alphaTo(SHADE_ALPHA);
}

void Dialog::showNextInQueue() {
    if (queue_.empty()) return;
    const auto next = queue_.front();
    if (next->state_ == WAITING_TO_SHOW) next->show();
    Log::add("[Dialog] queue:", queue_.size());
    for (const auto& waiting : queue_) Log::add("|", waiting->className());
}

// When the player leaves a screen, the screen's pictures are freed. Therefore, a window that was built for this screen must be
// rebuilt before it can appear.
bool Dialog::needsRebuild() const {
    const std::string neededLayout = parseUIClass(); // may be different since the screen was rotated
    const bool hasWrongLayout = layout_ && !neededLayout.empty() && neededLayout != layout_->classPath;
    return isBuiltForOldScreen_ || hasWrongLayout;
}

// Called for each open window when the size of the screen has changed, for example because the player has rotated the device.
void Dialog::onResize() {
    // Resize the shade, the dark area behind the windows. It is 1 unit larger than the screen on each side.
    shade().setSize(Dim::guiRect.width + 2, Dim::guiRect.height + 2);
    shade().setPosition(-1, -1);

    // If the window is sliding out, only centre it horizontally, so that it continues to slide.
    if (isSlidingOut()) return setX(centredPosition(dialogBounds()).x);

    // Many windows have a second layout for the other orientation of the screen. rebuildWindow() also moves the window to the
    // middle.
    if (needsRebuild()) return rebuildWindow();

    // Otherwise, the window keeps its layout and only moves to the new middle of the screen.
    if (isSlidingIn())
        startSlidingIn(); // starts the slide again, because it now ends at another place
    else
        moveToMiddleOfScreen();
}

void Dialog::moveToMiddleOfScreen() {
    const rt::Point place = centredPosition(dialogBounds());
    setPosition(place.x, place.y);
}

// Builds the window again from its layout, for example after a rotation of the screen. The order of the steps matters, because
// each step uses the results of the previous steps:
// 1. Create the pictures, texts and buttons again.
// 2. Measure the window, and find its close button.
// 3. Let the window write its texts and connect its buttons.
// 4. If the window is already on the screen, show the new content.
void Dialog::rebuildWindow() {
    if (isClosingOrClosed()) return;
    isBuiltForOldScreen_ = false; // from now on, the window fits the current screen

    // Some windows have light rays behind their content. Step 1 removes them, so remember whether there were any.
    const bool hadRays = magicRays_ != nullptr;
    magicRays_ = nullptr;

    // Step 1: create the content.
    rebuild();
    setAlpha(1);

    // Step 2: prepare the new content.
    initBounds(); // measures the window
    initDialog(); // finds the close button

    // Step 3: fill the window. This may also close the window or add new rays.
    rt::runGuarded("filling a window", [this] { fillRebuiltLayout(); });
    if (isClosingOrClosed()) return;
    if (hadRays && !magicRays_) addMagicRays();

    // Step 4: show the new content.
    if (hasAppeared()) showRebuiltContent();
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
    const bool wasFirst = isFirstInQueue();
    std::erase(queue_, self);
    if (wasFirst) showNextInQueue();
}

void Dialog::destruct() {
    const auto self = sharedPointer<Dialog>(); // keeps this window alive until the end of this function
    const bool hasClosed = state_ == HIDDEN;
    if (isParsed_) hasClosed ? removeFromWindowLists() : closeImmediately();
    Container::destruct();
}

// Removes the window from the list of open windows, and from the queue.
void Dialog::removeFromWindowLists() {
    removeManualFromCreatedDialogs(*this);
    std::erase(queue_, sharedPointer<Dialog>());
}

// Called when the window is destroyed before it has closed. It may be on the screen, or still wait in the queue.
void Dialog::closeImmediately() {
    const bool isOnScreen = parent() == layer().get();
    const bool mayBlockNextWindow = isOnScreen || isFirstInQueue();
    state_ = HIDDEN;
    removeFromWindowLists();

    if (isOnScreen) {
        Dim::autoOrient = true; // the screen may rotate again; this is forbidden while a window slides in or out
        removeFromParent();
        returnToWindowBehind(); // the window behind it is now in front
    }

    if (mayBlockNextWindow) showNextInQueue();
    unfreezeIfNoWindowIsLeft(); // lets the map react to touches again
}

void Dialog::unfreezeIfNoWindowIsLeft() {
    if (createdDialogs_.empty() && queue_.empty()) GameApi::get().unfreezeAll();
}

Dialog::~Dialog() {
    // Creating the window has frozen the map. If `isParsed_` is still true, destruct() was not called, so unfreeze the map here.
    if (isParsed_) unfreezeIfNoWindowIsLeft();
}

} // namespace hollyfen
