#include "tutorial/HelperHF.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "app/Display.h"
#include "app/Main.h"
#include "base/Dim.h"
#include "base/lang/TextKey.h"
#include "base/log/Log.h"
#include "level/BubbleMain.h"
#include "level/LevelState.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "level/hud/GamePanel.h"
#include "level/mechanics/MegaHarvest.h"
#include "runtime/app/App.h"
#include "toolkit/windows/Dialog.h"
#include "tutorial/HelperPopup.h"

#include <algorithm>

// This file contains the lessons that are shown in a level. It decides when a lesson is shown and controls its steps. It also
// places the picture of the cook who explains the lesson.
namespace hollyfen {

namespace {

using Pose = HelperPopup::Pose;

// When a step appears, the field ignores touches for `clickLockTime`, and the overlay blocks all touches for
// `touchLockTime`. Both times are milliseconds.
constexpr int clickLockTime = 100, touchLockTime = 500;
constexpr int readingTime = 8000; // milliseconds until the explanation of the bonus round closes without a tap
// The hand that shows a swap starts at this distance from the centre of the first piece, in the coordinates of the field.
constexpr double swipeStartOffset = 5;

// Levels for which the tutorial has special rules.
constexpr int firstLevel = 1, stepWithCookBesideField = 3;
constexpr int levelOfFirstBonusRound = 2;
constexpr int levelWithRepeatedLesson = 5;     // its lesson is shown again until the player has played the level
constexpr int levelWithoutLesson = 10;         // the first boss level
constexpr int levelWithCookAtBottomRight = 35; // the cook stands in the lower right part of the screen
constexpr int levelWithoutTapDelay = 46;       // a tap closes its lesson at once, without the usual short delay
constexpr int levelWithHorizontalSwap = 50;    // the two pieces of its lesson are always swapped to the right, never down

constexpr int noCorner = 0;

int levelToMarkAsTaught = 0; // when the present lesson ends, this level is marked as taught; 0: none

std::string lessonKey(int level) { return std::to_string(level) + "_t_"; }

// Returns true if the player has already seen the lesson of this level. This is stored on the device.
bool wasTaught(int level) {
    try {
        return HelperHF::getPropertyFromSO(lessonKey(level));
    } catch (const std::exception& error) { // if the setting cannot be read, show the lesson
        Log::e("[HelperHF] needLearnGame :: ERROR:", error);
        return false;
    }
}

// Returns true if the level's lesson must be shown: only once, and only while the level is the player's current level.
bool isLessonDue(int level) {
    const User& player = Main::player;
    if (level != player.level()) return false;
    return !wasTaught(level) || (level == levelWithRepeatedLesson && !player.isLevelPlayed(level));
}

// Returns true if the level's data contains a lesson.
bool hasLesson(const Game& level) { return level.lessonHighlightMaps[0].has_value(); } // the cells that the first step highlights

// Returns false, so that learnGame() can return the result of this function.
bool refuseLesson(const char* reason) {
    HelperHF::endLesson();
    Log::i(reason);
    return false;
}

// Returns the corner of the screen that lies opposite this point, as a CAT_POSITION constant.
int cornerOpposite(rt::Point point) {
    constexpr double tolerance = 5; // a point in the middle of the screen counts as a point in the lower half
    const bool isPointOnRight = point.x > Dim::W_S / 2.0;
    const bool isPointBelow = point.y + tolerance > Dim::H_S / 2.0;
    if (isPointBelow) return isPointOnRight ? LessonStep::CAT_POSITION_TOP_LEFT : LessonStep::CAT_POSITION_TOP_RIGHT;
    return isPointOnRight ? LessonStep::CAT_POSITION_BOTTOM_LEFT : LessonStep::CAT_POSITION_BOTTOM_RIGHT;
}

// Returns the place and the pose of the cook. `corner`: a CAT_POSITION constant; `noCorner`: near the middle of the screen.
HelperPopup::Placement placementInCorner(int corner) {
    if (corner == noCorner) return {.centre = HelperPopup::designToScreen(530, 285)};
    const bool isCookOnLeft = corner == LessonStep::CAT_POSITION_TOP_LEFT || corner == LessonStep::CAT_POSITION_BOTTOM_LEFT;
    const bool isCookAbove = corner == LessonStep::CAT_POSITION_TOP_LEFT || corner == LessonStep::CAT_POSITION_TOP_RIGHT;
    constexpr double leftX = 250, rightX = 560, upperY = 150, lowerY = 495; // on a screen of 760 by 650 units
    const rt::Point centre = HelperPopup::designToScreen(isCookOnLeft ? leftX : rightX, isCookAbove ? upperY : lowerY);
    return {.centre = centre, .mirrored = isCookOnLeft, .pose = isCookAbove ? Pose::LookingDown : Pose::LookingUp};
}

// In three steps, the cook has a different place or pose.
void adjustForSpecialSteps(HelperPopup::Placement& placement, int level, int step) {
    if (level == firstLevel && step == 1) placement.pose = Pose::LookingAtPlayer;
    if (level == firstLevel && step == stepWithCookBesideField) {
        placement.centre = Dim::isPortrait() ? HelperPopup::designToScreen(240, 140) : HelperPopup::designToScreen(120, 560);
        placement.mirrored = true;
    }
    if (level == levelWithCookAtBottomRight && step == 1) placement = {.centre = {Dim::W_S / 1.5, Dim::H_S / 1.5}};
}

} // namespace

// -- Conditions for showing a lesson

// Returns true if the level will begin with a lesson, in which a cook explains something new.
bool HelperHF::willShowLesson(const Game& level) {
    // The level's data must contain a lesson, and the player must not have seen it yet.
    const BubbleField* const field = BubbleField::getInstance();
    const bool isDue = seeHelperNow || isLessonDue(level.level); // seeHelperNow: shows all lessons, for debugging
    if (!isDue || !field || !hasLesson(level)) return false;

    // The lesson must begin with something that the player can do. Usually, they touch a highlighted piece. In some levels, they
    // tap the button of a booster instead.
    const LessonStep firstStep(*field, 1);
    const bool asksForPiece = firstStep.hasTouchableCell(), asksForBooster = lessonStartsWithBooster(level.level);

    // If the first step is about a booster, the player must own this booster.
    return (asksForPiece || asksForBooster) && !firstStep.lacksBooster();
}

// Called at the beginning of a level. Returns true if the level begins without a lesson. In this case, also ends the previous
// lesson.
bool HelperHF::absenceHelper(const Game& level) {
    try {
        if (willShowLesson(level)) return false;
        endLesson();
        return true;
    } catch (const std::exception& error) { // the player must be able to play the level even if the tutorial fails
        Log::e("Error absenceHelper", error);
        return false;
    }
}

// Returns true if the level's lesson must be shown now.
bool HelperHF::needLearnGame(int level) {
    if (!isLessonDue(level) && !seeHelperNow) return false;
    levelToMarkAsTaught = level; // markLevelAsTaught() reads this variable when the lesson ends
    if (!Display::isMap()) return true;
    Log::i("HelperHF.needLearnGame Display.MAIN_SCREEN. exit");
    return false;
}

void HelperHF::markLevelAsTaught() {
    const int level = std::exchange(levelToMarkAsTaught, 0);
    if (!level || rt::app().isExiting()) return; // if the player closes the game, the lesson does not count as seen
    savePropertyToSO(lessonKey(level), true);
    Log::i("HelperHF.needLearnGame Save Tutor End level:", level);
}

// Starts the lesson of a level that has just begun. Returns false if there is nothing to teach, or if the lesson cannot be shown
// now.
bool HelperHF::learnGame(BubbleField& field, const Game& level) {
    // The level must be on the screen. The first boss level never shows a lesson.
    if (level.level == levelWithoutLesson || Display::isMap() || !GamePanel::instance) return false;
    const bool isFieldSlidingIn = !BubbleMain::getInstance()->canShowHelperNow;
    if (isFieldSlidingIn) return false;

    // Some lessons explain a new booster. Skip the lesson if the player already knows this booster.
    if (wasBoosterTaught(level.level)) {
        Log::i("Already was shown");
        return false;
    }

    // The level's data must contain a lesson. If its first step is about a booster, the player must own this booster.
    if (!hasLesson(level)) return refuseLesson("suggestCord_step1 == null > exit");
    if (LessonStep(field, 1).lacksBooster()) return refuseLesson("No booster > Exit");
    return startLevelLesson(field);
}

// Ends the previous lesson, if there is one, and returns a new overlay. The end of the previous lesson must not mark the new
// lesson's level as taught.
HelperHF& HelperHF::createForLevelLesson() {
    const int levelOfNewLesson = std::exchange(levelToMarkAsTaught, 0);
    HelperHF& self = createNewHelper();
    levelToMarkAsTaught = levelOfNewLesson;
    return self;
}

// Starts the lesson of a level. The lesson consists of one or more steps. Returns false if none of these steps can be shown.
bool HelperHF::startLevelLesson(BubbleField& field) {
    // Create the overlay, which is the layer in front of the game that shows the lesson.
    HelperHF& self = createForLevelLesson();
    self.field_ = &field;
    self.numSteps_ = LessonStep::countSteps(field);

    // Find the first step that can be shown.
    const bool hasStepToShow = self.prepareNextStep();
    if (!hasStepToShow) {
        endLesson();
        return false;
    }

    // The lesson is now running. End it when the level ends.
    self.needDispatchEvent_ = true; // the level receives the event TUTORIAL_COMPLETE when the lesson ends
    onScreenSessionHelper = true;   // tells the rest of the game that a lesson is running
    LevelState::current().on(LevelState::END, &self, [] { endLesson(); });

    // Show the step. If a dialog is open, wait until it has closed.
    const bool mustWaitForDialog = Dialog::isAnyOpenOrQueued();
    if (mustWaitForDialog)
        self.postponeFirstStep();
    else
        self.showStep();
    return true;
}

// Forgets the prepared step. When all dialogs are closed, updateLevelLesson() prepares and shows it again.
void HelperHF::postponeFirstStep() {
    currentStep_ = 0;
    lessonStep_.reset();
}

// -- Steps of a lesson

// Called when a lesson starts, and again before each further step. Finds the next step that can be shown, and stores it in
// `lessonStep_`. Returns false if the lesson must end. For each step, there are three cases:
// - The step has no content, or the player does not have the booster that it explains: the lesson ends.
// - The step asks for a swap that is no longer possible: this step is skipped.
// - Otherwise, the step can be shown.
bool HelperHF::prepareNextStep() {
    while (currentStep_ < numSteps_) {
        // Read the next step from the level's data.
        ++currentStep_;
        lessonStep_.emplace(*field_.get(), currentStep_);

        // A step has content if it contains one of these three things:
        // - a highlighted piece that the player can touch
        // - a text that the cook says
        // - a booster whose button the player must tap; this is only possible in the first step, and only in some levels
        const bool asksForBooster = currentStep_ == 1 && lessonStartsWithBooster(field_->gameData.level);
        const bool hasContent = lessonStep_->hasTouchableCell() || asksForBooster || lessonStep_->hasText();

        // The first case: end the lesson.
        if (!hasContent || lessonStep_->lacksBooster()) return false;

        // If the swap is impossible, continue with the next step. Otherwise, show this step.
        const bool isSwapImpossible = lessonStep_->playerTask() == LessonStep::PlayerTask::Impossible;
        if (!isSwapImpossible) return true;
    }
    return false; // the lesson has no more steps
}

// Shows a step of the level's lesson. prepareNextStep() has read this step from the level's data and stored it in `lessonStep_`.
//
// This function first stores what the player will see and touch. Nothing is visible yet. At the end, show() lets everything
// appear.
void HelperHF::showStep() {
    stepCallbackOwner_ = std::make_unique<rt::CallbackOwner>(); // owns the timers and listeners of this step

    // Highlight objects on the level's panel, such as the number of moves or the button of a booster. The player can only touch
    // the boosters (`isTouchable` is true). The big arrow points at them (`hasBigArrow` is true).
    for (const std::string& element : lessonStep_->panelElements) {
        const bool isBooster = LessonStep::isBooster(element);
        const auto findObject = [element] { return LessonStep::findElement(element); };
        hotItems_.push_back({.findObject = findObject, .isTouchable = isBooster, .hasBigArrow = isBooster});
    }

    // Darken the rest of the screen. The highlighted objects are visible through square holes.
    overlay_ = Overlay::SquareHoles;
    mayShowBigArrow_ = true; // the previous step may have hidden the arrow

    // Show the cook if she has something to say.
    currentHint_ = lessonStep_->textKey;
    cookPosition_ = currentHint_.empty() ? CookPosition::Hidden : CookPosition::InLevel;

    // Decide how the player ends the step: with a move or, in some steps, with a tap anywhere on the screen.
    letPlayerEndStep();

    // Let some pieces shake, to show the player the right move.
    field_->forceSuggest(lessonStep_->shakingPieces);

    // For half a second, ignore all touches, because the player may still be tapping for the previous step.
    ignoreFirstTouches();

    // Let everything appear that was stored above.
    show();
}

// The player ends the step with a move or, depending on the step, with a tap anywhere on the screen.
void HelperHF::letPlayerEndStep() {
    const LessonStep::PlayerTask end = lessonStep_->playerTask();
    allowsAnyMove_ = end == LessonStep::PlayerTask::MoveOrTap;
    field_->dispatcher.on(BubbleEvent::DO_MOVE, stepCallbackOwner_.get(), [this] { moveBallHandler(); });
    const bool canTapEndStep = end != LessonStep::PlayerTask::FollowInstructions;
    needListenerClick_ = canTapEndStep; // show() then listens for taps, after a short delay
    if (field_->gameData.level == levelWithoutTapDelay) addListenerAfterTimeout(); // without this delay
}

// For a moment, neither the field nor the overlay reacts to touches. So a tap that was meant for the previous step has no effect.
void HelperHF::ignoreFirstTouches() {
    passesTouches_ = false; // the overlay blocks touches, even on the highlighted cells
    rt::timers().afterMilliseconds(touchLockTime, stepCallbackOwner_.get(), [this] { passesTouches_ = true; });
    fieldIgnoresTouches = true;
    rt::timers().afterMilliseconds(clickLockTime, stepCallbackOwner_.get(), [] { fieldIgnoresTouches = false; });
}

// Called when a step has ended and fades out.
void HelperHF::continueLevel() {
    // The field ignores touches until the next step appears. But if the player carries the jug of a cauldron, they can pour it.
    const bool hasNextStep = currentStep_ < numSteps_;
    fieldIgnoresTouches = hasNextStep && !field_->isCauldronJugActive;
    BubbleMain::getInstance()->pauseTimeForHelper(false); // may restart the countdown of a timed level
}

// The player has made a move, which ends the step.
void HelperHF::moveBallHandler() {
    animateHide();
    // While a step is visible, touches on the field do not start the countdown of a timed level. So start it here.
    BubbleMain::getInstance()->startCountdown();
}

// Called in every game step. Shows the lesson's next step when the turn is over and all dialogs have closed. Otherwise, the
// overlay and a dialog would block each other's touches.
void HelperHF::updateLevelLesson() {
    if (state_ == State::Hiding) return;
    if (field_->isGameFinished() || MegaHarvest::isActive()) return endLesson();
    // If the player has taken the jug of a full cauldron, hide the step, so that they can pour the potion on any cell.
    if (state_ == State::Shown && field_->isCauldronJugActive) return animateHide();
    if (state_ == State::BetweenSteps && field_->isEnableMove() && !Dialog::isAnyOpenOrQueued()) showNextStepHelper();
}

void HelperHF::showNextStepHelper() {
    if (!prepareNextStep()) return endLesson();
    showStep();
    KontagentApiWrapperMobile::instance().trackEvent("tutorial/next_step" + std::to_string(currentStep_));
}

bool HelperHF::canMoveTo(int column, int row) {
    const HelperHF* const self = existingInstance();
    return !self || !self->lessonStep_ || self->lessonStep_->allowsMove(column, row);
}

bool HelperHF::inHotItems(const rt::DisplayObject* image) {
    const HelperHF* const self = existingInstance();
    if (!image || !self || !self->lessonStep_) return false;
    return std::ranges::any_of(self->lessonStep_->cells, [&](const LessonStep::Cell& cell) {
        const BallPtr& piece = self->field_->getBallByPosition(cell.column, cell.row);
        return piece && piece->currentImage.get() == image;
    });
}

// Called before a bonus round ("harvest") starts. Before the player's first bonus round, a cook explains it. Returns false if no
// explanation is needed.
bool HelperHF::onHarvestMode() {
    // The first bonus round is in level 2. Do not explain it again if the player repeats this level later.
    const int level = BubbleMain::getInstance()->gameState->level;
    if (level != levelOfFirstBonusRound || level != Main::player.level() || !GamePanel::instance) return false;

    // Create the overlay that shows the explanation. If the level ends, remove the overlay immediately.
    HelperHF& self = createNewHelper();
    LevelState::current().on(LevelState::END, &self, [] { endLesson(); });

    // The explanation ends after a tap anywhere on the screen, or after some seconds. Then the bonus round starts.
    self.needListenerClick_ = true;                                  // a tap ends the explanation
    self.stepCallbackOwner_ = std::make_unique<rt::CallbackOwner>(); // stops the timer if the player taps first
    rt::timers().afterMilliseconds(readingTime, self.stepCallbackOwner_.get(), [] { animateHide(); });

    // Show the cook with her text in front of a dark screen.
    self.currentHint_ = "helper_harvester"_text;
    self.cookPosition_ = CookPosition::InBonusRound;
    self.overlay_ = Overlay::SquareHoles; // darkens the whole screen, because there is nothing to highlight
    self.show();
    return true;
}

// -- Positions of the cook and of the hand that shows a swap

rt::Rect HelperHF::areaOf(const rt::Rect& inField) const { return field_->matrixTo(*this).transformedBounds(inField); }

std::vector<LessonStep::Cell> HelperHF::piecesToTouch() const {
    std::vector<LessonStep::Cell> pieces;
    for (const LessonStep::Cell& cell : lessonStep_->cells)
        if (cell.isTouchable && field_->getBallByPosition(cell.column, cell.row)) pieces.push_back(cell);
    return pieces;
}

// Returns how many cells and buttons the player must touch in this step.
int HelperHF::countThingsToTouch() const {
    const auto cellCount = std::ranges::count_if(lessonStep_->cells, &LessonStep::Cell::isTouchable);
    const auto buttonCount = std::ranges::count_if(hotItems_, &HighlightedObject::isTouchable);
    return int(cellCount + buttonCount);
}

// Returns the average position of everything that the player must touch. Only pieces have a position here. Everything else counts
// as the upper left corner of the screen, {0, 0}.
rt::Point HelperHF::averagePlaceToTouch() const {
    rt::Point sum;
    for (const LessonStep::Cell& piece : piecesToTouch()) {
        const rt::Rect area = areaOf(piece);
        sum = sum + rt::Point{area.x, area.y};
    }
    return sum * (1.0 / double(countThingsToTouch()));
}

// Returns the corner of the screen in which the cook explains the step, as a CAT_POSITION constant.
int HelperHF::chooseCornerForCook() const {
    const bool isOnlyExplanation = countThingsToTouch() == 0;
    if (isOnlyExplanation) return noCorner; // the cook stands near the middle of the screen

    // The level's data can contain the corner.
    if (lessonStep_->cornerForCook != noCorner) return lessonStep_->cornerForCook;

    // Otherwise, the cook stands opposite the pieces that the player must touch, so that she does not cover them.
    return cornerOpposite(averagePlaceToTouch());
}

// Shows the cook and, if the player must swap two pieces, a hand that shows the swap. The cook must not cover the areas
// `keepFree`.
void HelperHF::placeCookInLevel(const std::vector<rt::Rect>& keepFree) {
    HelperPopup::Placement cook = placementInCorner(chooseCornerForCook());
    adjustForSpecialSteps(cook, field_->gameData.level, currentStep_); // three steps need a different place or pose
    popup_->positionHelper(cook, keepFree);
    showSwipeHand();
}

// Returns the direction in which the player must swap the two pieces: to the right or down. Returns an empty value if the pieces
// lie diagonally.
std::optional<rt::Point> HelperHF::directionOfSwap(const LessonStep::Cell& first, const LessonStep::Cell& second) const {
    constexpr rt::Point right{1, 0}, down{0, 1};
    const bool isAlwaysToRight = field_->gameData.level == levelWithHorizontalSwap;
    if (isAlwaysToRight || first.row == second.row) return right;
    if (first.column == second.column) return down;
    return std::nullopt;
}

// If the player must swap two pieces, shows a hand that moves from the first piece to the second piece. The first piece is always
// the left or the upper piece.
void HelperHF::showSwipeHand() {
    popup_->hideSwipeHand(); // hides the hand that may still be visible

    // Find the two pieces, and the direction from the first to the second piece.
    const std::vector<LessonStep::Cell> pieces = piecesToTouch();
    if (pieces.size() != 2) return;
    const std::optional<rt::Point> swap = directionOfSwap(pieces[0], pieces[1]); // (1, 0) is right, (0, 1) is down
    if (!swap) return;                                                           // the hand cannot show a diagonal move

    // The field may be drawn larger or smaller than its normal size. Convert the direction to the size on the screen.
    const rt::Rect firstPiece = areaOf(pieces[0]);
    const double scale = firstPiece.width / BubbleCell::CELL_SIZE; // screen pixels for each pixel of the field
    const rt::Point direction = *swap * scale;

    // The hand starts near the centre of the first piece, and ends at the centre of the second piece.
    const rt::Point start = firstPiece.centre() + direction * swipeStartOffset;
    popup_->showSwipeHand(start, direction * (BubbleCell::CELL_SIZE - swipeStartOffset), scale);
}

} // namespace hollyfen
