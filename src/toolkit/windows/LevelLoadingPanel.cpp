#include "toolkit/windows/LevelLoadingPanel.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/Dispatchers.h"
#include "base/GameApi.h"
#include "base/GuiEvent.h"
#include "base/NetworkEvent.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/anim/Clock.h"
#include "toolkit/Root3d.h"
#include "toolkit/UIParser.h"
#include "toolkit/WebBrowser.h"

#include <algorithm>
#include <numbers>

namespace hollyfen {

namespace {

constexpr double slideSeconds = 0.33333;
constexpr double secondsUntilHiding = 0.2, secondsUntilSlideOut = 0.5;
constexpr double spinnerTimeoutMilliseconds = 7000;
constexpr double spinnerFadeSeconds = 0.5;
constexpr const char* titleLayout = "MenuTitleFirstHalloweenInt";
constexpr const char* spinnerLayout = "LoadingSpinner";

} // namespace

// Returns the panel that covers the screen while the game is busy. It contains the loading screen and the spinner, a rotating
// wait symbol. Creates the panel if it does not exist.
LevelLoadingPanel& LevelLoadingPanel::getInstance() {
    static std::shared_ptr<LevelLoadingPanel> instance;
    if (!instance || instance->isDisposed()) {
        onScreen = false; // the loading screen is not shown yet
        setSpinnerShown(false);
        forgetAllRequests(); // no request needs the spinner any more
        instance = rt::make<LevelLoadingPanel>();
    }
    return *instance;
}

// Forgets which requests need the spinner.
void LevelLoadingPanel::forgetAllRequests() {
    superImmortal = false;
    spinnerRequestCount_ = 0;
}

// Creates the loading screen, which is invisible at first. The other part of this panel is the spinner, a rotating wait symbol.
// It is created when it is needed.
void LevelLoadingPanel::onCreated() {
    Log::add("[LevelLoadingPanel] LevelLoadingPanel :: shownWithoutCook:", isSpinnerShown());
    setName("loading");
    loadingScreen_ = add(rt::make<rt::Sprite>());
    loadingScreen_->setVisible(false);

    // Get the text "Loading" in the player's language. Get it again whenever the texts of another language were loaded.
    loadingText_ = LangManager::getText("loading");
    Dispatchers::network().on(NetworkEvent::LANG_READY, this, &LevelLoadingPanel::onLangReady);

    // Load the two backgrounds, for landscape and portrait format, and the game's title. Each background is the only picture of
    // its atlas, and has the same name as the atlas. createContent() later adds the pictures to the loading screen.
    landscape_ = rt::make<rt::Picture>(textureOf(Root3dAsset::MENU_LANDSCAPE, Root3dAsset::MENU_LANDSCAPE));
    portrait_ = rt::make<rt::Picture>(textureOf(Root3dAsset::MENU_PORTRAIT, Root3dAsset::MENU_PORTRAIT));
    title_ = rt::make<rt::Picture>(UIParser::loadLayoutRecord(titleLayout)->texture);
}

void LevelLoadingPanel::onLangReady() {
    Log::add("[LevelLoadingPanel] notifyLangReady :: shownWithoutCook:", shownWithoutCook);
    loadingText_ = LangManager::getText("loading");
}

void LevelLoadingPanel::setLoadingTextField(std::shared_ptr<rt::Text> text) { loadingTextField_ = std::move(text); }

void LevelLoadingPanel::createContent() {
    if (landscape_->parent()) return;
    for (const rt::PicturePtr& picture : {landscape_, portrait_, title_}) loadingScreen_->add(picture);
}

// -- the loading screen

// Shows the loading screen, for example when the player starts a level. Calls `callback` when the loading screen covers the game.
// `timeout` delays this call, in frames of 1/30 s. `entrance`: whether the loading screen slides in or appears at once.
//
// If the loading screen is already shown, the game is already going to another screen. Then this function does nothing, and never
// calls `callback`.
void LevelLoadingPanel::show(std::function<void()> callback, int timeout, Entrance entrance) {
    const bool isImmediate = entrance == Entrance::Immediate;
    Log::add("[LevelLoadingPanel] show :: onScreen:", onScreen, "timeout:", timeout, "immediately:", isImmediate);
    if (onScreen) return;

    // Until the loading screen disappears, the player cannot touch the game, and the screen does not rotate.
    GameApi::get().freezeAll();
    onScreen = true;
    Dim::autoOrient = false;

    // Show the loading screen. onLoadingScreenShown() then calls `callback`.
    fillLoadingScreen();
    slideIn(entrance, [this, callback = std::move(callback), timeout] { onLoadingScreenShown(callback, timeout); });
}

// Called just before the loading screen appears. Adds the background, the title and the text "Loading".
void LevelLoadingPanel::fillLoadingScreen() {
    createContent(); // adds the background and the title
    if (loadingTextField_) {
        loadingScreen_->add(loadingTextField_);
        loadingTextField_->setText(loadingText_);
        loadingTextField_->setFontSize(80);
    }

    // Place everything now, and again whenever the size of the screen changes.
    listenToResize();
    layOut();
}

// With Entrance::Immediate, the loading screen covers the game at once, but `atEnd` is called as late as after a slide.
void LevelLoadingPanel::slideIn(Entrance entrance, std::function<void()> atEnd) {
    loadingScreen_->setVisible(true);
    loadingScreen_->setX(entrance == Entrance::Immediate ? 0 : Dim::W_S);
    moveOnTop();
    rt::clock().removeTweens(loadingScreen_.get()); // the loading screen may still be sliding out from its previous use
    isHiding_ = false;
    rt::clock().tween(loadingScreen_.get(), slideSeconds, rt::Ease::OutQuad).moveXTo(0).onComplete(this, std::move(atEnd));
}

// Called when the loading screen covers the game. `callback` then prepares the next screen. It is called after `delayFrames`.
void LevelLoadingPanel::onLoadingScreenShown(const std::function<void()>& callback, int delayFrames) {
    TimeoutUtil::callAfterFrames(this, 1, [this] { dispatch(WAS_SHOWN); });
    if (!callback) return;
    if (delayFrames > 0)
        TimeoutUtil::callAfterFrames(rt::permanentCallbackOwner(), delayFrames, callback);
    else
        callback();
}

void LevelLoadingPanel::hide() {
    Log::add("[LevelLoadingPanel]\t\tHIDE");
    hideNow();
}

void LevelLoadingPanel::hideNow() {
    // Do nothing if the loading screen is already sliding out. Otherwise, the delayed call below could hide the next loading
    // screen.
    if (isHiding_) return;
    rt::clock().afterSeconds(secondsUntilHiding, this, [this] { startHiding(); });
}

// The loading screen covers the game while the next screen is being created. Called when the next screen is ready. Lets the
// loading screen slide out.
void LevelLoadingPanel::startHiding() {
    Log::add("[LevelLoadingPanel] realHideNow :: Try onScreen:", onScreen);
    if (!onScreen || isHiding_) return; // not shown, or already sliding out
    isHiding_ = true;

    Dim::autoOrient = true;       // the screen may rotate again
    allowDialogsAgain();          // dialogs had to wait until now
    slideOut();                   // begins after half a second
    GameApi::get().unfreezeAll(); // lets the player touch the game again
}

// While `onScreen` is true, all windows wait. The next window may already appear shortly before the loading screen slides out.
void LevelLoadingPanel::allowDialogsAgain() {
    constexpr int delayFrames = 10;
    const auto endWaiting = [] { onScreen = false; };
    // If the back key could cancel this call, all windows would wait forever.
    TimeoutUtil::callAfterFrames(this, delayFrames, endWaiting, TimeoutUtil::Cancellable::No);
}

// Called when the next screen is ready. After half a second, the loading screen slides out to the left.
void LevelLoadingPanel::slideOut() {
    rt::Tween& slide = rt::clock().tween(loadingScreen_.get(), slideSeconds, rt::Ease::OutQuad);
    slide.moveXTo(-Dim::W_S).delay(secondsUntilSlideOut);
    slideOutTween_ = slide.shared_from_this(); // layOut() needs the tween if the size of the screen changes during the slide

    // When the loading screen has slid out, hide it and tell the game.
    slide.onComplete(this, [this] {
        loadingScreen_->setVisible(false);
        isHiding_ = false;
        removeFromStageIfUnused(); // the panel stays on the stage if it still shows the spinner
        dispatch(WAS_HIDEN);
    });
}

void LevelLoadingPanel::removeFromStageIfUnused() {
    if (isSpinnerShown() || loadingScreen_->isVisible()) return;
    removeFromParent();
    stopListeningToResize();
}

LevelLoadingPanel::TitlePlace LevelLoadingPanel::titlePlace() {
    return Dim::isPortrait() ? TitlePlace{0.9, 50} : TitlePlace{0.77, 20};
}

// Places the background and the game's title on the screen. There is one background for landscape and one for portrait format.
// The main menu also calls this function, so that it looks like the loading screen.
void LevelLoadingPanel::placePictures(rt::Picture& landscape, rt::Picture& portrait, rt::Picture& title) {
    const bool upright = Dim::isPortrait();
    // The size of the screen for which the pictures were drawn.
    const rt::Rect design = upright ? DimensionManager::sizeHDlayoutPortrait : DimensionManager::sizeHDlayoutLandscape;
    const double width = Dim::screen.width, height = Dim::screen.height; // the real size of the screen

    // Show the background for the current orientation. It covers the whole screen. If it is larger than the screen, its upper
    // part or its sides are cut off.
    landscape.setVisible(!upright);
    portrait.setVisible(upright);
    rt::Picture& background = upright ? portrait : landscape;
    background.setScale(std::max(width / design.width, height / design.height));
    background.setPosition((width - background.width()) / 2, height - background.height());

    // Centre the title near the upper edge. Unlike the background, it must not be cut off. So use the smaller scale.
    const double fit = std::min(width / design.width, height / design.height);
    title.setScale(fit * titlePlace().scale);
    title.setPosition((width - title.width()) / 2, titlePlace().top * fit);
}

// Places everything on this panel. Called before the loading screen appears, and whenever the size of the screen has changed.
void LevelLoadingPanel::layOut() {
    // The spinner, a rotating wait symbol, is in the middle of the screen. The shade is the dark area behind it. Make the shade
    // larger than the screen, so that it still covers the whole screen while the screen is being rotated.
    if (shade_) shade_->setSize(2 * Dim::W_S + 2, 2 * Dim::H_S + 2);
    if (spinner_) spinner_->setPosition(Dim::W_S / 2.0, Dim::H_S / 2.0);

    // If the loading screen is sliding out to the left, it must now slide by the new width of the screen.
    constexpr std::size_t xProperty = 0; // the tween only changes `x`
    if (isHiding_) slideOutTween_->setEndValue(xProperty, -Dim::W_S);

    // Place the content of the loading screen. The text "Loading" is centred near the bottom.
    placePictures(*landscape_, *portrait_, *title_);
    if (loadingTextField_)
        loadingTextField_->setPosition((Dim::W_S - loadingTextField_->width()) / 2,
                                       (Dim::H_S - loadingTextField_->height()) / 1.05);
}

void LevelLoadingPanel::listenToResize() {
    GameApi::get().applicationDispatcher().on(GameApi::RESIZE_RECALCULATION_COMPLETE, this, &LevelLoadingPanel::layOut);
}

void LevelLoadingPanel::stopListeningToResize() {
    GameApi::get().applicationDispatcher().off(GameApi::RESIZE_RECALCULATION_COMPLETE, this);
}

void LevelLoadingPanel::moveOnTop() { Root3d::instance->gameContainer().add(sharedPointer<LevelLoadingPanel>()); }

// -- the spinner

// Called when the player must wait for a request. Shows the spinner, a rotating wait symbol. "Without cook" means "without the
// loading screen". If the spinner is already shown, keeps it and its timeout.
void LevelLoadingPanel::showWithoutCook(SpinnerTimeout timeout) {
    const bool hasNoTimeout = timeout == SpinnerTimeout::None; // true: the spinner stays until the request has ended
    Log::add(fmt::format("[LevelLoadingPanel] showWithoutCook :: Has shown: {}, immortal: {}", isSpinnerShown(), hasNoTimeout));
    if (!isSpinnerShown()) showSpinner(timeout);
}

// Shows the spinner, a rotating wait symbol, and blocks all touches.
void LevelLoadingPanel::showSpinner(SpinnerTimeout timeout) {
    // Usually, a timer hides the spinner after seven seconds. But a "super immortal" spinner stays until its request has ended,
    // however long this takes.
    const bool hasTimeout = timeout == SpinnerTimeout::SevenSeconds && !superImmortal;
    if (hasTimeout) startHideTimer();

    // Show the spinner in front of everything else.
    setSpinnerShown(true);
    Dim::autoOrient = false; // do not rotate the screen while the spinner is shown
    if (!spinner_) createSpinner();
    moveOnTop();

    Root3d::instance->setTouchable(false); // hideSpinner() lets the player touch the game again
    listenToResize();                      // keeps the spinner in the middle when the size of the screen changes
}

// Creates the spinner, a rotating wait symbol, and the shade, a dark area behind it.
void LevelLoadingPanel::createSpinner() {
    // The shade covers the whole screen. Fade it in slowly, so that the screen does not flash during a short request.
    shade_ = rt::make<rt::Quad>(Dim::W_S + 2, Dim::H_S + 2, 0x000000);
    addAt(shade_, 0);
    shade_->setAlpha(0);
    constexpr double shadeAlpha = 0.6;
    rt::clock().tween(shade_.get(), spinnerFadeSeconds, rt::Ease::InQuad).alphaTo(shadeAlpha);

    // Put the spinner in the middle of the screen, in front of the shade. The picture is a square, and its pivot is its centre.
    spinner_ = rt::make<rt::Picture>(UIParser::loadLayoutRecord(spinnerLayout)->texture);
    spinner_->setPivot(spinner_->width() / 2, spinner_->width() / 2);
    spinner_->setPosition(shade_->width() / 2, shade_->height() / 2);
    addAt(spinner_, 1);

    // Fade in the spinner, and let it rotate until it is destroyed.
    spinner_->setAlpha(0);
    rt::clock().tween(spinner_.get(), spinnerFadeSeconds, rt::Ease::InQuad).alphaTo(1);
    constexpr double turnsPerSecond = 1.8;
    rt::clock().tween(spinner_.get(), 1 / turnsPerSecond).rotateTo(2 * std::numbers::pi).repeatForever();
}

void LevelLoadingPanel::destroySpinner() {
    if (!spinner_) return;
    shade_->dispose();
    shade_.reset();
    spinner_->dispose();
    spinner_.reset();
    UIParser::releaseLayout(spinnerLayout);
}

// Starts the timer that hides the spinner after seven seconds, unless this timer is already running.
void LevelLoadingPanel::startHideTimer() {
    if (hideTimer_) return;
    hideTimer_ = rt::timers().afterMilliseconds(spinnerTimeoutMilliseconds, this, [this] { onHideTimer(); });
}

void LevelLoadingPanel::onHideTimer() {
    Log::add("[LevelLoadingPanel] onHideTimer");
    clearHideTimer();
    if (!isSpinnerShown() || WebBrowser::onScreen) return; // when a web page closes, it hides the spinner itself
    hideWithoutCook();
    GameApi::get().refreshLoginPanel();
}

// Called when a request has ended. Hides the spinner, unless another request still needs it. "Without cook" means: without the
// loading screen.
void LevelLoadingPanel::hideWithoutCook(SuperImmortalAction action) {
    Log::add(fmt::format("[LevelLoadingPanel] hideWithoutCook :: Has shown: {}, discardSuperImmortal: {}, superImmortal: {}",
                         isSpinnerShown(), action == discardSuperImmortal, superImmortal));
    // A "super immortal" spinner stays until hideSuperImmortalSpinner() is called, or until a request discards it.
    const bool isImmortal = superImmortal && action != discardSuperImmortal;
    if (isSpinnerShown() && !isImmortal && !isSpinnerKeptVisible()) hideSpinner();
}

// Called when no request needs the spinner any more. The spinner is a rotating wait symbol. While it is shown, the player cannot
// touch the game, and the screen does not rotate.
void LevelLoadingPanel::hideSpinner() {
    setSpinnerShown(false);
    Dim::autoOrient = !isLoadingScreenShown(); // the screen may rotate again, unless the loading screen still covers the game
    removeFromStageIfUnused();                 // removes this panel, unless it still shows the loading screen
    Root3d::instance->setTouchable(true);      // the player can touch the game again
    clearHideTimer();                          // this timer would have hidden the spinner after seven seconds

    // Destroy the spinner a moment later, because the next request may show it again at once.
    rt::timers().afterMilliseconds(0, this, [this] { destroySpinnerUnlessShownAgain(); });
}

void LevelLoadingPanel::destroySpinnerUnlessShownAgain() {
    const bool isShownAgain = isSpinnerShown();
    if (isShownAgain) return;
    destroySpinner();
    // Update the map and its counters now, because they are not updated while the spinner is shown.
    Dispatchers::gui().dispatch(GuiEvent(GuiEvent::UI_UPDATE_USER));
    Dispatchers::gui().dispatch(GuiEvent(GuiEvent::UI_ON_HIDE_COMPLETE_DIALOG));
}

void LevelLoadingPanel::clearHideTimer() {
    if (hideTimer_) Log::add("[LevelLoadingPanel] clearHideTimer");
    rt::timers().cancel(hideTimer_);
}

// This spinner stays even if another request calls hideWithoutCook(), which usually hides the spinner.
void LevelLoadingPanel::showSuperImmortalSpinner() {
    superImmortal = true;
    showWithoutCook(SpinnerTimeout::None);
}

void LevelLoadingPanel::hideSuperImmortalSpinner() {
    superImmortal = false;
    hideWithoutCook();
}

// The spinner stays until allowSpinnerToHide() was called as often as keepSpinnerVisible().
void LevelLoadingPanel::keepSpinnerVisible() {
    ++spinnerRequestCount_;
    showWithoutCook(SpinnerTimeout::None);
}

void LevelLoadingPanel::allowSpinnerToHide() {
    // If the panel was created again before allowSpinnerToHide(), `spinnerRequestCount_` is already 0. It must not become
    // negative.
    spinnerRequestCount_ = std::max(0, spinnerRequestCount_ - 1);
    hideWithoutCook();
}

} // namespace hollyfen
