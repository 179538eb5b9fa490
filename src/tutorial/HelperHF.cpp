#include "tutorial/HelperHF.h"

#include "analytics/AttributionTrackerData.h"
#include "analytics/KontagentApiWrapperMobile.h"
#include "app/Display.h"
#include "app/Main.h"
#include "base/GuiEvent.h"
#include "base/SharedManager.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "level/BubbleMain.h"
#include "level/field/BubbleField.h"
#include "level/hud/GamePanel.h"
#include "level/mechanics/MegaHarvest.h"
#include "map/MainPanel.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Touch.h"
#include "social/PellSocApi.h"
#include "social/networks/FBMNetwork.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperPopup.h"
#include "tutorial/ShadowMask.h"

#include <algorithm>

// This file creates and disposes the tutorial's overlay, draws it, and handles its touches.
namespace hollyfen {

namespace {

constexpr double fadeInSeconds = 0.3, fadeOutSeconds = 0.4;
constexpr int framesUntilTapCounts = 15; // delay in units of 1/30 s until a tap can close a new step
constexpr double cellMargin = 3;         // margin around a highlighted cell, in the coordinates of the field
// The overlay is redrawn only if a highlighted object has moved farther than this distance.
constexpr double movementTolerance = 2;
constexpr int levelAfterLastLesson = 15;
constexpr double fieldSide = BubbleField::FIELD_SIZE * BubbleCell::CELL_SIZE;
constexpr rt::Rect wholeField{0, 0, fieldSide, fieldSide};

rt::Weak<HelperHF>& currentOverlay() {
    // This object is never deleted, because the overlay may still use it after all static objects have been destroyed.
    static auto& one = *new rt::Weak<HelperHF>;
    return one;
}

// The cook on the level's panel must be hidden while she appears on the overlay.
void setCookOnPanelVisible(bool isVisible) {
    rt::DisplayObject* const cook = GamePanel::instance ? GamePanel::instance->findChild("cook") : nullptr;
    if (!cook) return;
    rt::clock().removeTweens(cook);
    rt::clock().tween(cook, fadeInSeconds).alphaTo(isVisible ? 1 : 0);
}

void tellGameThatNoStepIsVisible() {
    HelperHF::onScreen = false;
    // In a step about a booster, one of these flags tells that the player has moved the booster to the right cell.
    HelperHF::pickIsInRightPosition = HelperHF::locustIsInRightPosition = HelperHF::catIsInRightPosition = false;
}

// Returns the bounds of the object without the transparent margins of its picture.
rt::Rect visibleBounds(const rt::DisplayObject& object, const rt::DisplayObject& space) {
    const auto* const picture = dynamic_cast<const rt::Picture*>(&object);
    if (!picture || !picture->texture()) return object.boundsIn(space);
    const rt::Rect &frame = picture->texture()->untrimmedFrame(), &shown = picture->texture()->trimmedFrame();
    return picture->matrixTo(space).transformedBounds({-frame.x, -frame.y, shown.width, shown.height});
}

// Returns true if `item` is still inside its hole in the overlay. If not, the overlay is drawn again with a new hole. Ignores
// small movements, for example of an animated icon.
bool isInsideHole(const rt::Rect& item, const rt::Rect& hole) {
    const rt::Rect room = hole.grown(movementTolerance);
    return room.contains({item.left(), item.top()}) && room.contains({item.right(), item.bottom()});
}

// Reports to the advertising network, but only once, that the player has reached the first level after the tutorial.
void trackTutorialIfFinished() {
    static bool wasTracked = false; // keeps its value between the calls
    if (wasTracked || Main::player.level() != levelAfterLastLesson) return;
    wasTracked = true;
    AttributionTrackerData::track(AttributionTrackerData::tutorFinish);
}

} // namespace

// -- Lifetime

HelperHF* HelperHF::existingInstance() { return currentOverlay().get(); }
bool HelperHF::hasInstance() { return existingInstance() != nullptr; }

HelperHF& HelperHF::getInstance() {
    if (!existingInstance()) currentOverlay() = Root3d::instance->add(rt::make<HelperHF>()).get();
    return *existingInstance();
}

HelperHF& HelperHF::createNewHelper() {
    if (existingInstance()) endLesson();
    return getInstance();
}

void HelperHF::onCreated() {
    setName("tutorial");
    setVisible(false);
    mask_ = add(rt::make<ShadowMask>()).get();
    mask_->setName("shade");
    popup_ = add(rt::make<HelperPopup>()).get();
    on(FRAME, this, &HelperHF::onFrame);
}

// A HelperHF is the overlay of the tutorial: the layer in front of the game on which a lesson appears. Only one overlay is in use
// at a time. This function removes the overlay for good. Called when the lesson has ended.
void HelperHF::dispose() {
    const bool isInUse = existingInstance() == this;
    if (isInUse) {
        // The next lesson creates a new overlay. This line does not destroy the old overlay, because the pointer is a weak
        // pointer.
        currentOverlay() = nullptr;

        // Tell the rest of the game that the lesson has ended, so that the player can use the whole game again.
        tellGameThatNoStepIsVisible();
        onScreenSessionHelper = false; // was true while a level showed its lesson, even between two steps
        fieldIgnoresTouches = false;
    }

    stepCallbackOwner_ = nullptr; // ends the timers and listeners of the current step
    Sprite::dispose();
}

// Lets a step of a lesson appear. The caller has already stored what the step shows, for example the key of its text in
// `currentHint_`.
void HelperHF::show() {
    // Tell the rest of the game that a step is visible. For example, new windows wait until the step has ended.
    state_ = State::Shown;
    onScreen = true;

    if (isInLevel()) BubbleMain::getInstance()->pauseTimeForHelper(true); // stops the countdown of a timed level
    setCookOnPanelVisible(false);                                         // the cook appears on the overlay instead

    // Show the overlay with the text that the cook says.
    moveToFront();
    popup_->createHint(LangManager::get(currentHint_));
    fadeIn();

    // Count this step in the game's statistics.
    KontagentApiWrapperMobile::instance().trackEvent("tutorial/step" + std::to_string(currentStep_));
}

// Moves the overlay in front of everything except the loading screen.
void HelperHF::moveToFront() {
    Root3d::instance->add(sharedPointer());
    LevelLoadingPanel& loadingPanel = LevelLoadingPanel::getInstance();
    if (loadingPanel.isOnStage()) Root3d::instance->add(loadingPanel.sharedPointer());
}

// Lets the overlay fade in when a step of a lesson appears.
void HelperHF::fadeIn() {
    // Begin with an invisible overlay.
    redrawInNextFrame();
    setVisible(true);
    setTouchable(true); // from now on, the overlay can block touches
    setAlpha(0);

    // When the overlay has faded in, let the player close the step with a tap, if the step allows this.
    const auto onFadedIn = [this] {
        const bool doesTapCloseStep = needListenerClick_;
        if (doesTapCloseStep) listenForTapSoon();
    };
    rt::CallbackOwner* const thisStep = stepCallbackOwner_.get(); // if the step ends earlier, onFadedIn() is not called
    rt::clock().tween(this, fadeInSeconds, rt::Ease::OutQuad).alphaTo(1).onComplete(thisStep, onFadedIn);
}

// Waits a moment, so that the player does not close the step by accident before reading it.
void HelperHF::listenForTapSoon() {
    TimeoutUtil::callAfterFrames(
        stepCallbackOwner_.get(), framesUntilTapCounts, [this] { addListenerAfterTimeout(); }, TimeoutUtil::Cancellable::No);
}

// Ends the current step of the lesson. Called, for example, when the player has done what the step asks for. Fades the step out,
// and lets the level or the map continue.
//
// This function does not show the next step. onFrame(), which is called all the time, shows it as soon as the player's move is
// over and all windows have closed.
void HelperHF::animateHide() {
    HelperHF* const self = existingInstance();
    if (!self || self->state_ != State::Shown) return; // no step is visible
    try {
        self->fadeOut();
        if (self->isInLevel()) self->continueLevel();
        if (self->isOnMap()) self->onStepEndedOnMap();
    } catch (const std::exception& error) {
        // An error in the tutorial must not stop the player. So remove the whole lesson.
        Log::e("[HelperHF] animateHide :: ERROR:", error);
        endLesson();
    }
}

// Lets the current step fade out. When the step is invisible, onHidden() removes it.
void HelperHF::fadeOut() {
    // The step has ended, so it no longer reacts to anything.
    state_ = State::Hiding;
    stepCallbackOwner_ = nullptr; // ends the timers and listeners of this step
    tellGameThatNoStepIsVisible();
    setTouchable(false); // touches reach the game behind the overlay again

    // Stop the fade-in, which may still be running, and fade out.
    rt::clock().removeTweens(this);
    rt::clock().tween(this, fadeOutSeconds, rt::Ease::InQuad).alphaTo(0).onComplete([this] { onHidden(); });
}

void HelperHF::onHidden() {
    const bool hasExplainedBonusRound = currentHint_ == "helper_harvester"_text;
    destroyHelper();
    if (hasExplainedBonusRound) MegaHarvest::getInstance().startOrContinue();
}

// Removes the current step from the screen. Ends the lesson if this was its last step, or if `skipTutor` is true.
void HelperHF::destroyHelper(bool skipTutor) {
    HelperHF* const self = existingInstance();
    if (self) self->removeCurrentStep();
    const bool hasNextStep = self && self->currentStep_ != self->numSteps_;
    if (skipTutor || !hasNextStep) finishLesson();
}

// Immediately removes the current step from the screen, and forgets what it highlights.
void HelperHF::removeCurrentStep() {
    // The step has ended, so it no longer reacts to anything.
    state_ = State::BetweenSteps;
    stepCallbackOwner_ = nullptr; // ends the timers and listeners of this step
    tellGameThatNoStepIsVisible();

    // Hide the overlay and everything on it.
    rt::clock().removeTweens(this);
    setVisible(false);
    mask_->cleanTexturesBG(); // removes the dark area
    popup_->hideAll();        // hides the cook, the hand and the arrow

    // Forget the highlighted buttons and cells.
    hotItems_.clear();
    lessonStep_.reset();
}

// Called after each lesson. Also called without a lesson, for example at the beginning of a level that has none.
void HelperHF::finishLesson() {
    // If there was a lesson, remove its overlay.
    HelperHF* const overlay = existingInstance();
    const bool wasLessonInLevel = overlay && overlay->needDispatchEvent_; // the flag is set when a level begins its lesson
    if (overlay) overlay->removeFromScreen();

    trackTutorialIfFinished();
    markLevelAsTaught(); // if a level had to show its lesson, marks this lesson as seen
    if (wasLessonInLevel) Display::dispEvent(GuiEvent::TUTORIAL_COMPLETE); // tells the level that the lesson has ended

    // In spite of its name, this event is sent to Facebook at each call of this function, even without a lesson.
    FBMNetwork::AppEvent_EVENT_NAME_COMPLETED_TUTORIAL();
}

// Destroys the overlay, and shows or enables again what the lesson has hidden or disabled.
void HelperHF::removeFromScreen() {
    if (isOnMap() && MainPanel::instance) MainPanel::instance->addListenerFromBtn(); // enables its buttons again
    setCookOnPanelVisible(true);
    dispose();
}

// -- Drawing

void HelperHF::onResize() {
    HelperHF* const self = existingInstance();
    if (!self || self->state_ != State::Shown) return;
    self->overlayHoles_.reset();
    self->mask_->cleanTexturesBG();
    self->popup_->hideAll();
    self->onFrame();
}

// Called in every game step while the overlay exists. Continues the lesson, and keeps its picture on the screen up to date.
void HelperHF::onFrame() {
    if (isInLevel()) updateLevelLesson();               // can show the next step or end the lesson
    if (isDisposed() || state_ != State::Shown) return; // no step is visible

    try {
        if (isOnMap()) updateMapLesson(); // can end the lesson
        if (!isDisposed() && needsRedraw()) redraw();
    } catch (const std::exception& error) { // the player must be able to continue even if a lesson cannot be drawn
        Log::e("[HelperHF] redraw ERROR", error);
        endLesson();
    }
}

// The overlay is dark, with holes that show the highlighted objects. Returns true if it must be drawn again.
bool HelperHF::needsRedraw() const {
    if (!overlayHoles_) return true; // the current step is new or has changed

    // Compare each highlighted object with its hole. An object moves, for example, while the map is scrolling.
    const bool areAllInsideHoles = std::ranges::equal(highlightedAreas(), *overlayHoles_, isInsideHole);
    return !areAllInsideHoles;
}

// Draws a step of the tutorial. A dark overlay covers the screen. It has holes through which the player sees the highlighted
// objects, and a cook explains what to do. Called when the step appears, and again when a highlighted object has moved.
void HelperHF::redraw() {
    // Draw the dark overlay with its holes.
    overlayHoles_ = highlightedAreas();
    if (overlay_ == Overlay::SquareHoles) mask_->createBGforObject(*overlayHoles_);
    if (overlay_ == Overlay::RoundHoles) mask_->createBG_Circle(*overlayHoles_);

    // If this step has a big arrow, let it point at its object.
    const std::optional<rt::Rect> arrowArea = placeBigArrow();

    // Place the cook. She must not cover the holes, the arrow or, if the player can make any move, the field.
    std::vector<rt::Rect> keepFree = *overlayHoles_;
    if (allowsAnyMove_) keepFree.push_back(areaOf(wholeField));
    if (arrowArea) keepFree.push_back(*arrowArea);
    if (cookPosition_ == CookPosition::InLevel)
        placeCookInLevel(keepFree);
    else if (cookPosition_ != CookPosition::Hidden)
        placeCookOnMap(keepFree);
}

std::optional<rt::Rect> HelperHF::areaOf(const HighlightedObject& item) const {
    const rt::DisplayObject* const object = item.findObject();
    if (!object || !object->isOnStage()) return std::nullopt;
    const rt::Rect bounds = visibleBounds(*object, *this);
    return overlay_ == Overlay::RoundHoles ? ShadowMask::squareAround(bounds) : bounds;
}

// The tutorial darkens the screen, except for the cells and objects that the current step highlights. Returns the areas that stay
// bright.
std::vector<rt::Rect> HelperHF::highlightedAreas() const {
    std::vector<rt::Rect> areas;

    // The highlighted cells of the field, with a small margin. On the map, there is no field, and `lessonStep_` is empty.
    const double margin = cellMargin * Display::additionalScaleMob; // the level is drawn at this scale
    if (lessonStep_)
        for (const LessonStep::Cell& cell : lessonStep_->cells) areas.push_back(areaOf(cell.areaInField()).grown(margin));

    // The other highlighted objects, such as buttons. Skip the objects that are not on the screen.
    for (const HighlightedObject& item : hotItems_)
        if (const auto area = areaOf(item)) areas.push_back(*area);
    return areas;
}

// Lets the big arrow point at its object, if this step has such an object. Returns the area that the arrow covers.
std::optional<rt::Rect> HelperHF::placeBigArrow() {
    const auto item = std::ranges::find_if(hotItems_, &HighlightedObject::hasBigArrow);
    if (!mayShowBigArrow_ || item == hotItems_.end()) return std::nullopt;
    const std::optional<rt::Rect> target = areaOf(*item);
    if (!target) return std::nullopt;
    if (overlay_ == Overlay::RoundHoles) return popup_->initBigArrowForMapLevel({target->right(), target->centre().y});
    return popup_->initBigArrow(*target);
}

void HelperHF::hideBigArrow() {
    HelperHF* const self = existingInstance();
    if (!self) return;
    self->mayShowBigArrow_ = false;
    self->popup_->hideBigArrow();
    self->setTouchable(false);
}

void HelperHF::hideCat() {
    HelperHF* const self = existingInstance();
    if (!self) return;
    self->cookPosition_ = CookPosition::Hidden;
    self->popup_->hideCat();
    self->setTouchable(false);
}

// -- Touches

// Blocks all touches except those that the current step allows. An allowed touch must reach the object behind the overlay. This
// is decided here and not in a touch listener, because a listener is called only after the overlay has become the touch's target.
rt::DisplayObject* HelperHF::hitTest(rt::Point local) {
    return canBeHit() && overlay_ != Overlay::None && !isTouchAllowed(local) ? this : nullptr;
}

// During a lesson, the player can only touch what the current step allows. Returns true if they can touch the point `local`,
// which is in the coordinates of the overlay.
bool HelperHF::isTouchAllowed(rt::Point local) const {
    if (!passesTouches_) return false; // a new step blocks all touches for a moment

    // In some steps, the player can make any move. Then they can touch the whole field.
    if (allowsAnyMove_ && areaOf(wholeField).contains(local)) return true;

    // `isTouchable` means that the player can touch the highlighted cell or object. The other ones are only shown.
    const auto isOnCell = [&](const LessonStep::Cell& cell) {
        return cell.isTouchable && areaOf(cell.areaInField()).contains(local);
    };
    // The hole in the overlay also shows what is around the highlighted item. Only a touch on the item itself is allowed.
    const auto isOnItem = [&](const HighlightedObject& item) {
        rt::DisplayObject* const object = item.isTouchable ? item.findObject() : nullptr;
        return object && object->hitTest(object->toLocal(toGlobal(local)));
    };

    // Allow the touch if it is on one of these cells or objects.
    if (lessonStep_ && std::ranges::any_of(lessonStep_->cells, isOnCell)) return true;
    return std::ranges::any_of(hotItems_, isOnItem);
}

// From now on, a tap anywhere on the screen closes the current step.
void HelperHF::addListenerAfterTimeout() {
    Root3d::instance->on(TOUCH, stepCallbackOwner_.get(),
                         [this](rt::Event& event) { onClickRoot3dMap(static_cast<rt::TouchEvent&>(event)); });
}

void HelperHF::onClickRoot3dMap(rt::TouchEvent& event) {
    // If the player can make any move, the touch may be the beginning of a move. Close the step only when the touch has ended.
    const bool closesStep = allowsAnyMove_ ? event.ended() : event.began();
    if (closesStep) animateHide();
}

// -- Stored settings

// Returns the name under which the tutorial's settings for this player are stored. "SO" means the settings on this device.
std::string HelperHF::localSOUser() { return "Helper" + PellSocApi::network_user_id(); }

// Saves a setting of the tutorial for this player on the device, for example that they have seen a certain lesson. If this fails,
// the game continues without saving.
void HelperHF::savePropertyToSO(const std::string& property, bool value) {
    try {
        SharedManager::setSetting(localSOUser(), property, value);
        SharedManager::flushData(); // writes the change to the disk
    } catch (const std::exception& error) {
        Log::e("HelperHF::savePropertyToSO, error=", error);
    }
}

bool HelperHF::getPropertyFromSO(const std::string& property) {
    return SharedManager::getSetting(localSOUser(), property).boolean();
}

} // namespace hollyfen
