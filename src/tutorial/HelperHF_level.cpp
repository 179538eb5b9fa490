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

constexpr int clickLockTime = 100, untilTouchesPass = 500; // milliseconds
constexpr int readingTime = 8000; // milliseconds until the explanation of the bonus round closes without a tap
// The hand that shows a swap starts at this distance from the centre of the first piece, in the coordinates of the field.
constexpr double swipeStart = 5;

// Levels for which the tutorial has special rules.
constexpr int firstLevel = 1, stepBesideField = 3;
constexpr int levelOfFirstHarvest = 2;
constexpr int levelAlwaysTaught = 5, levelNeverTaught = 10, levelOfLowCook = 35, levelTappedAway = 46, levelOfLevelSwipe = 50;

int levelToMark = 0; // finish() will mark the lesson of this level as seen; 0: no lesson

std::string markOf(int level) { return std::to_string(level) + "_t_"; }

bool wasTaught(int level) {
    try {
        return HelperHF::getPropertyFromSO(markOf(level));
    } catch (const std::exception& error) {
        Log::e("[HelperHF] needLearnGame :: ERROR:", error);
        return false;
    }
}

// Returns true if the level's lesson must be shown: only once, and only while the level is the player's current level.
bool isDue(int level) {
    const User& player = Main::player;
    // The lesson of `levelAlwaysTaught` is shown again until the player has played that level.
    return level == player.level() && (!wasTaught(level) || (level == levelAlwaysTaught && !player.isLevelPlayed(level)));
}

bool refuse(const char* reason = nullptr) {
    HelperHF::destroyHelper(true);
    if (reason) Log::i(reason);
    return false;
}

// Returns the cook's position: opposite the pieces that the player must move, or in the corner that the level's data specifies.
HelperPopup::Stand standAcross(rt::Point pieces, int corner) {
    using Step = LessonStep;
    const bool left =
        corner ? corner == Step::CAT_POSITION_TOP_LEFT || corner == Step::CAT_POSITION_BOTTOM_LEFT : pieces.x > Dim::W_S / 2.0;
    const bool above = corner ? corner <= Step::CAT_POSITION_TOP_RIGHT : pieces.y + 5 > Dim::H_S / 2.0;
    return {HelperPopup::onDesign(left ? 250 : 560, above ? 150 : 495), left, above ? Pose::Above : Pose::Below};
}

} // namespace

// -- Conditions for showing a lesson

bool HelperHF::absenceHelper(const Game& level) {
    try {
        const BubbleField* const field = BubbleField::getInstance();
        if ((seeHelperNow || isDue(level.level)) && field && level.suggestCord_step[0]) {
            const LessonStep first(*field, 1);
            if ((first.hasActiveCell() || teachesWithoutCells(level.level)) && !first.lacksBooster()) return false;
        }
        destroyHelper(true);
        return true;
    } catch (const std::exception& error) {
        Log::e("Error absenceHelper", error);
        return false;
    }
}

bool HelperHF::needLearnGame(int level) {
    if (!isDue(level) && !seeHelperNow) return false;
    levelToMark = level;
    if (Display::isMap()) Log::i("HelperHF.needLearnGame Display.MAIN_SCREEN. exit");
    return !Display::isMap();
}

void HelperHF::storeCompletion() {
    const int level = std::exchange(levelToMark, 0);
    if (!level || rt::app().exiting()) return; // if the player closes the game, the lesson does not count as seen
    savePropertyToSO(markOf(level), true);
    Log::i("HelperHF.needLearnGame Save Tutor End level:", level);
}

bool HelperHF::learnGame(BubbleField& field, const Game& level) {
    if (level.level == levelNeverTaught || Display::isMap() || !GamePanel::instance) return false;
    if (!BubbleMain::getInstance()->canShowHelperNow) return false;
    if (wasBoosterTaught(level.level)) {
        Log::i("Already was shown");
        return false;
    }
    if (!level.suggestCord_step[0]) return refuse("suggestCord_step1 == null > exit");
    if (LessonStep(field, 1).lacksBooster()) return refuse("No booster > Exit");

    // fresh() may end a previous lesson. This must not mark the new lesson as seen, so `levelToMark` is 0 during the call.
    const int due = std::exchange(levelToMark, 0);
    HelperHF& self = fresh();
    levelToMark = due;
    self.field_ = &field;
    self.numSteps_ = LessonStep::count(field);
    if (!self.prepareNextStep()) return refuse();
    LevelState::present().on(LevelState::END, &self, [] { destroyHelper(true); });
    self.needDispatchEvent_ = onScreenSessionHelper = true;
    if (Dialog::isAnyOpenOrQueued()) { // watchLevel() shows the first step when all dialogs are closed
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
        const bool needsNoWords = step_->hasActiveCell() || (currentStep_ == 1 && teachesWithoutCells(field_->gameData.level));
        if (!(needsNoWords || step_->hasText()) || step_->lacksBooster()) return false;
        if (step_->end() != LessonStep::End::Spoiled) return true;
    }
    return false;
}

void HelperHF::showStep() {
    ofStep_ = std::make_unique<rt::Owner>();
    currentHint_ = step_->text;
    for (const std::string& element : step_->elements) {
        const bool isBooster = LessonStep::isBooster(element);
        hotItems_.push_back({[element] { return LessonStep::find(element); }, isBooster, isBooster});
    }
    overlay_ = Overlay::Squares;
    cook_ = currentHint_.empty() ? Cook::Away : Cook::InLevel;
    arrowIsDue_ = true;
    const LessonStep::End end = step_->end();
    const bool isTappedAway = field_->gameData.level == levelTappedAway;
    leavesFieldFree_ = end == LessonStep::End::MoveOrTap;
    needListenerClick_ = end != LessonStep::End::Action || (isTappedAway && currentStep_ > 1);
    if (isTappedAway && currentStep_ == 1) addListenerAfterTimeout();

    field_->forceSuggest(step_->hint);
    field_->dispatcher.on(BubbleEvent::DO_MOVE, ofStep_.get(), [this] { moveBallHandler(); });
    passesTouches_ = false;
    rt::timers().after(untilTouchesPass, ofStep_.get(), [this] { passesTouches_ = true; });
    noNoGodPleasesNoNoooooClick = true;
    rt::timers().after(clickLockTime, ofStep_.get(), [] { noNoGodPleasesNoNoooooClick = false; });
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
void HelperHF::watchLevel() {
    if (state_ == State::Hiding) return;
    if (field_->isGameFinished() || MegaHarvest::isActive()) return destroyHelper(true);
    if (state_ == State::Up && field_->isCauldronJugActive) return animateHide();
    if (state_ == State::Between && field_->isEnableMove() && !Dialog::isAnyOpenOrQueued()) showNextStepHelper();
}

void HelperHF::showNextStepHelper() {
    if (!prepareNextStep()) return destroyHelper(true);
    showStep();
    KontagentApiWrapperMobile::instance().trackEvent("tutorial/next_step" + std::to_string(currentStep_));
}

bool HelperHF::canMoveTo(int column, int row) {
    const HelperHF* const self = existing();
    return !self || !self->step_ || self->step_->allows(column, row);
}

bool HelperHF::inHotItems(const rt::DisplayObject* image) {
    const HelperHF* const self = existing();
    if (!image || !self || !self->step_) return false;
    return std::ranges::any_of(self->step_->cells, [&](const LessonStep::Cell& cell) {
        const BallPtr& piece = self->field_->getBallByPosition(cell.column, cell.row);
        return piece && piece->currentImage.get() == image;
    });
}

bool HelperHF::onHarvestMode() {
    const int level = BubbleMain::getInstance()->gdata->level;
    if (level != levelOfFirstHarvest || level != Main::player.level() || !GamePanel::instance) return false;
    HelperHF& self = fresh();
    LevelState::present().on(LevelState::END, &self, [] { destroyHelper(true); });
    self.ofStep_ = std::make_unique<rt::Owner>();
    self.currentHint_ = "helper_harvester"_text;
    self.overlay_ = Overlay::Squares; // darkens the whole screen, because this step highlights nothing
    self.cook_ = Cook::AtHarvest;
    self.needListenerClick_ = true;
    rt::timers().after(readingTime, self.ofStep_.get(), [] { animateHide(); });
    self.show();
    return true;
}

// -- Positions of the cook and of the hand that shows a swap

rt::Rect HelperHF::areaOf(const rt::Rect& inField) const { return field_->matrixTo(*this).bounds(inField); }

void HelperHF::positionInLevel(const std::vector<rt::Rect>& keepFree) {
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
    HelperPopup::Stand stand{HelperPopup::onDesign(530, 285)};
    if (actives > 0) stand = standAcross(sum * (1.0 / double(actives)), step_->corner);

    const int level = field_->gameData.level;
    if (level == firstLevel && currentStep_ == stepBesideField) {
        stand.at = Dim::isPortrait() ? HelperPopup::onDesign(240, 140) : HelperPopup::onDesign(120, 560);
        stand.mirrored = true;
    }
    if (level == levelOfLowCook && currentStep_ == 1) stand = {{Dim::W_S / 1.5, Dim::H_S / 1.5}};
    if (level == firstLevel && currentStep_ == 1) stand.pose = Pose::Plain;
    popup_->positionHelper(stand, keepFree);
    showSwipe(pieces);
}

// Shows a hand that moves from the first piece to the second piece. `pieces` is sorted, so the hand moves to the right or down.
void HelperHF::showSwipe(const std::vector<LessonStep::Cell>& pieces) {
    popup_->hideSwipe();
    if (pieces.size() != 2) return;
    const bool across = pieces[0].row == pieces[1].row || field_->gameData.level == levelOfLevelSwipe;
    if (!across && pieces[0].column != pieces[1].column) return;
    const rt::Rect first = areaOf(pieces[0].area());
    const double scale = first.width / BubbleCell::CELL_SIZE;
    const rt::Point unit = (across ? rt::Point{1, 0} : rt::Point{0, 1}) * scale;
    popup_->showSwipe(first.centre() + unit * swipeStart, unit * (BubbleCell::CELL_SIZE - swipeStart), scale);
}

} // namespace hollyfen
