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

constexpr int clickLockTime = 100, delayBeforeTouchesPass = 500; // milliseconds
constexpr int readingTime = 8000; // milliseconds until the explanation of the bonus round closes without a tap
// The hand that shows a swap starts at this distance from the centre of the first piece, in the coordinates of the field.
constexpr double swipeStartOffset = 5;

// Levels for which the tutorial has special rules.
constexpr int firstLevel = 1, stepWithCookBesideField = 3;
constexpr int levelOfFirstHarvest = 2;
constexpr int levelAlwaysTaught = 5, levelNeverTaught = 10, levelWithLowCook = 35, levelWithTapToClose = 46,
              levelWithHorizontalSwipe = 50;

int levelToMarkAsTaught = 0; // finishLesson() does this; 0: no lesson

std::string lessonKey(int level) { return std::to_string(level) + "_t_"; }

bool wasTaught(int level) {
    try {
        return HelperHF::getPropertyFromSO(lessonKey(level));
    } catch (const std::exception& error) {
        Log::e("[HelperHF] needLearnGame :: ERROR:", error);
        return false;
    }
}

// Returns true if the level's lesson must be shown: only once, and only while the level is the player's current level.
bool isLessonDue(int level) {
    const User& player = Main::player;
    // The lesson of `levelAlwaysTaught` is shown again until the player has played that level.
    return level == player.level() && (!wasTaught(level) || (level == levelAlwaysTaught && !player.isLevelPlayed(level)));
}

bool refuseLesson(const char* reason = nullptr) {
    HelperHF::destroyHelper(true);
    if (reason) Log::i(reason);
    return false;
}

// Returns the cook's position: opposite the pieces that the player must move, or in the corner that the level's data specifies.
HelperPopup::Placement placementOpposite(rt::Point pieces, int corner) {
    using Step = LessonStep;
    const bool left =
        corner ? corner == Step::CAT_POSITION_TOP_LEFT || corner == Step::CAT_POSITION_BOTTOM_LEFT : pieces.x > Dim::W_S / 2.0;
    const bool above = corner ? corner <= Step::CAT_POSITION_TOP_RIGHT : pieces.y + 5 > Dim::H_S / 2.0;
    return {HelperPopup::designToScreen(left ? 250 : 560, above ? 150 : 495), left, above ? Pose::Above : Pose::Below};
}

} // namespace

// -- Conditions for showing a lesson

bool HelperHF::absenceHelper(const Game& level) {
    try {
        const BubbleField* const field = BubbleField::getInstance();
        if ((seeHelperNow || isLessonDue(level.level)) && field && level.helperCellMaps[0]) {
            const LessonStep first(*field, 1);
            if ((first.hasActiveCell() || startsWithoutActiveCell(level.level)) && !first.lacksBooster()) return false;
        }
        destroyHelper(true);
        return true;
    } catch (const std::exception& error) {
        Log::e("Error absenceHelper", error);
        return false;
    }
}

bool HelperHF::needLearnGame(int level) {
    if (!isLessonDue(level) && !seeHelperNow) return false;
    levelToMarkAsTaught = level;
    if (Display::isMap()) Log::i("HelperHF.needLearnGame Display.MAIN_SCREEN. exit");
    return !Display::isMap();
}

void HelperHF::markLevelLessonDone() {
    const int level = std::exchange(levelToMarkAsTaught, 0);
    if (!level || rt::app().isExiting()) return; // if the player closes the game, the lesson does not count as seen
    savePropertyToSO(lessonKey(level), true);
    Log::i("HelperHF.needLearnGame Save Tutor End level:", level);
}

bool HelperHF::learnGame(BubbleField& field, const Game& level) {
    if (level.level == levelNeverTaught || Display::isMap() || !GamePanel::instance) return false;
    if (!BubbleMain::getInstance()->canShowHelperNow) return false;
    if (wasBoosterTaught(level.level)) {
        Log::i("Already was shown");
        return false;
    }
    if (!level.helperCellMaps[0]) return refuseLesson("suggestCord_step1 == null > exit");
    if (LessonStep(field, 1).lacksBooster()) return refuseLesson("No booster > Exit");

    // createNew() may end a previous lesson. This must not mark the new lesson as seen, so `levelToMarkAsTaught` is 0 during the
    // call.
    const int due = std::exchange(levelToMarkAsTaught, 0);
    HelperHF& self = createNew();
    levelToMarkAsTaught = due;
    self.field_ = &field;
    self.numSteps_ = LessonStep::countSteps(field);
    if (!self.prepareNextStep()) return refuseLesson();
    LevelState::current().on(LevelState::END, &self, [] { destroyHelper(true); });
    self.needDispatchEvent_ = onScreenSessionHelper = true;
    if (Dialog::isAnyOpenOrQueued()) { // updateLevelLesson() shows the first step when all dialogs are closed
        self.currentStep_ = 0;
        self.step_.reset();
    } else {
        self.showStep();
    }
    return true;
}

// -- Steps of a lesson

// Prepares the next step that can be shown. Returns false if there is no such step.
bool HelperHF::prepareNextStep() {
    while (currentStep_ < numSteps_) {
        step_.emplace(*field_.get(), ++currentStep_);
        const bool needsNoWords =
            step_->hasActiveCell() || (currentStep_ == 1 && startsWithoutActiveCell(field_->gameData.level));
        if (!(needsNoWords || step_->hasText()) || step_->lacksBooster()) return false;
        if (step_->endCondition() != LessonStep::EndCondition::Impossible) return true;
    }
    return false;
}

void HelperHF::showStep() {
    stepOwner_ = std::make_unique<rt::Owner>();
    currentHint_ = step_->textKey;
    for (const std::string& element : step_->elements) {
        const bool isBooster = LessonStep::isBooster(element);
        hotItems_.push_back({[element] { return LessonStep::findElement(element); }, isBooster, isBooster});
    }
    overlay_ = Overlay::Squares;
    cookPosition_ = currentHint_.empty() ? CookPosition::Hidden : CookPosition::InLevel;
    mayShowBigArrow_ = true;
    const LessonStep::EndCondition end = step_->endCondition();
    const bool isTappedAway = field_->gameData.level == levelWithTapToClose;
    allowsAnyMove_ = end == LessonStep::EndCondition::MoveOrTap;
    needListenerClick_ = end != LessonStep::EndCondition::Action || (isTappedAway && currentStep_ > 1);
    if (isTappedAway && currentStep_ == 1) addListenerAfterTimeout();

    field_->forceSuggest(step_->shakingPieces);
    field_->dispatcher.on(BubbleEvent::DO_MOVE, stepOwner_.get(), [this] { moveBallHandler(); });
    passesTouches_ = false;
    rt::timers().afterMilliseconds(delayBeforeTouchesPass, stepOwner_.get(), [this] { passesTouches_ = true; });
    noNoGodPleasesNoNoooooClick = true;
    rt::timers().afterMilliseconds(clickLockTime, stepOwner_.get(), [] { noNoGodPleasesNoNoooooClick = false; });
    show();
}

void HelperHF::moveBallHandler() {
    animateHide();
    // Start the countdown of a timed level here, because touches on the field do not
    // start it while a step of a lesson is visible.
    BubbleMain::getInstance()->startCountdown();
}

// Shows the next step when the turn is over and all dialogs have closed. Otherwise, the overlay
// and a dialog would block each other's touches.
void HelperHF::updateLevelLesson() {
    if (state_ == State::Hiding) return;
    if (field_->isGameFinished() || MegaHarvest::isActive()) return destroyHelper(true);
    if (state_ == State::Shown && field_->isCauldronJugActive) return animateHide();
    if (state_ == State::BetweenSteps && field_->isEnableMove() && !Dialog::isAnyOpenOrQueued()) showNextStepHelper();
}

void HelperHF::showNextStepHelper() {
    if (!prepareNextStep()) return destroyHelper(true);
    showStep();
    KontagentApiWrapperMobile::instance().trackEvent("tutorial/next_step" + std::to_string(currentStep_));
}

bool HelperHF::canMoveTo(int column, int row) {
    const HelperHF* const self = existingInstance();
    return !self || !self->step_ || self->step_->allowsMove(column, row);
}

bool HelperHF::inHotItems(const rt::DisplayObject* image) {
    const HelperHF* const self = existingInstance();
    if (!image || !self || !self->step_) return false;
    return std::ranges::any_of(self->step_->cells, [&](const LessonStep::Cell& cell) {
        const BallPtr& piece = self->field_->getBallByPosition(cell.column, cell.row);
        return piece && piece->currentImage.get() == image;
    });
}

bool HelperHF::onHarvestMode() {
    const int level = BubbleMain::getInstance()->gameState->level;
    if (level != levelOfFirstHarvest || level != Main::player.level() || !GamePanel::instance) return false;
    HelperHF& self = createNew();
    LevelState::current().on(LevelState::END, &self, [] { destroyHelper(true); });
    self.stepOwner_ = std::make_unique<rt::Owner>();
    self.currentHint_ = "helper_harvester"_text;
    self.overlay_ = Overlay::Squares; // darkens the whole screen, because this step highlights nothing
    self.cookPosition_ = CookPosition::AtHarvest;
    self.needListenerClick_ = true;
    rt::timers().afterMilliseconds(readingTime, self.stepOwner_.get(), [] { animateHide(); });
    self.show();
    return true;
}

// -- Positions of the cook and of the hand that shows a swap

rt::Rect HelperHF::areaOf(const rt::Rect& inField) const { return field_->matrixTo(*this).transformedBounds(inField); }

void HelperHF::placeCookInLevel(const std::vector<rt::Rect>& keepFree) {
    std::vector<LessonStep::Cell> pieces;
    rt::Point sum;
    auto actives = std::ranges::count_if(hotItems_, &HotItem::active);
    for (const LessonStep::Cell& cell : step_->cells) {
        actives += cell.active;
        if (!cell.active || !field_->getBallByPosition(cell.column, cell.row)) continue;
        pieces.push_back(cell);
        const rt::Rect area = areaOf(cell.area());
        sum = sum + rt::Point{area.x, area.y};
    }
    HelperPopup::Placement stand{HelperPopup::designToScreen(530, 285)};
    if (actives > 0) stand = placementOpposite(sum * (1.0 / double(actives)), step_->cookCorner);

    const int level = field_->gameData.level;
    if (level == firstLevel && currentStep_ == stepWithCookBesideField) {
        stand.centre = Dim::isPortrait() ? HelperPopup::designToScreen(240, 140) : HelperPopup::designToScreen(120, 560);
        stand.mirrored = true;
    }
    if (level == levelWithLowCook && currentStep_ == 1) stand = {{Dim::W_S / 1.5, Dim::H_S / 1.5}};
    if (level == firstLevel && currentStep_ == 1) stand.pose = Pose::Plain;
    popup_->positionHelper(stand, keepFree);
    showSwipe(pieces);
}

// Shows a hand that moves from the first piece to the second piece. `pieces` is sorted, so the hand moves to the right or down.
void HelperHF::showSwipe(const std::vector<LessonStep::Cell>& pieces) {
    popup_->hideSwipe();
    if (pieces.size() != 2) return;
    const bool across = pieces[0].row == pieces[1].row || field_->gameData.level == levelWithHorizontalSwipe;
    if (!across && pieces[0].column != pieces[1].column) return;
    const rt::Rect first = areaOf(pieces[0].area());
    const double scale = first.width / BubbleCell::CELL_SIZE;
    const rt::Point unit = (across ? rt::Point{1, 0} : rt::Point{0, 1}) * scale;
    popup_->showSwipe(first.centre() + unit * swipeStartOffset, unit * (BubbleCell::CELL_SIZE - swipeStartOffset), scale);
}

} // namespace hollyfen
