#include "tutorial/HelperHF.h"

#include "app/Main.h"
#include "base/TimeoutUtil.h"
#include "data/ShopListItems.h"
#include "level/boosters/BoosterLesson.h"
#include "level/field/BubbleField.h"
#include "level/hud/GamePanel.h"

#include <algorithm>

// This file contains the lessons about boosters. Each booster is explained on the level that unlocks it:
// 1. The big arrow points at the booster's button.
// 2. The player moves the booster to a cell. At the right cell, the big arrow points at the button that uses the booster.
namespace hollyfen {

namespace {

constexpr int framesUntilArrow = 4; // delay in units of 1/30 s

struct BoosterHint {
    int boosterId;
    const char* settingName;
    bool& wasShown;

    int requiredLevel() const {
        const auto item = ShopListItems::getInstance().getBoosterById(boosterId);
        return item ? item->requiredLevel() : 0;
    }
    void markShown() const {
        wasShown = true;
        HelperHF::savePropertyToSO(settingName, true);
    }
};
const BoosterHint boosterHints[] = {
    {ShopListItems::BOOST_LOCUST, "locustInGameHintWasShown", HelperHF::locustInGameHintWasShown},
    {ShopListItems::BOOST_PICK, "pickInGameHintWasShown", HelperHF::pickInGameHintWasShown},
    {ShopListItems::BOOST_CAT, "catInGameHintWasShown", HelperHF::catInGameHintWasShown},
    {ShopListItems::BOOST_PLUS_1, "plusOneInGameHintWasShown", HelperHF::plusOneInGameHintWasShown}};

const BoosterHint* boosterHintForLevel(int level) {
    const auto hint = std::ranges::find(boosterHints, level, &BoosterHint::requiredLevel);
    return hint == std::end(boosterHints) ? nullptr : hint;
}

// A booster is a tool that helps the player in a level. Some levels begin with a lesson about a booster. Returns the cells on
// which the player may use the booster during this lesson.
std::vector<LessonStep::Cell> cellsAllowedForBooster(const BubbleField& field) {
    const BoosterLesson* const lesson = BoosterLesson::ofLevel(field.gameData.level);
    if (!lesson) return {}; // this level has no lesson about such a booster

    // Go through all cells that contain a piece, and keep the cells that the lesson allows.
    std::vector<LessonStep::Cell> allowedCells;
    for (int row = 0; row < BubbleField::FIELD_SIZE; ++row)
        for (const LessonStep::Cell& cell : LessonStep::piecesOfRow(field, row))
            if (lesson->isAllowedCell(field.cellAt(cell.column, row))) allowedCells.push_back(cell);
    return allowedCells;
}

} // namespace

// Finds out which boosters the tutorial still has to explain to this player.
void HelperHF::initBoostersHelper() {
    for (const BoosterHint& hint : boosterHints) {
        hint.wasShown = getPropertyFromSO(hint.settingName); // read again, because a different player may have logged in
        const bool isLessonOver = Main::player.level() > hint.requiredLevel(); // the lesson belongs to a level that was won
        if (!hint.wasShown && isLessonOver) hint.markShown();
    }
}

// Marks the booster "plus one" as explained. The lessons about the other boosters are marked by BoosterCursor, because the player
// must move these boosters to a cell.
void HelperHF::setBoosterShown(const std::string& id) {
    if (id == std::to_string(ShopListItems::BOOST_PLUS_1))
        std::ranges::find(boosterHints, ShopListItems::BOOST_PLUS_1, &BoosterHint::boosterId)->markShown();
}

bool HelperHF::wasBoosterTaught(int level) {
    const BoosterHint* const hint = boosterHintForLevel(level);
    return hint && hint->wasShown;
}

// Returns true if the level's lesson begins with a tap on a booster's button, and highlights no cell that the player can touch.
// Only the lesson about the booster "pick" also highlights such a cell.
bool HelperHF::lessonStartsWithBooster(int level) {
    const BoosterHint* const hint = boosterHintForLevel(level);
    return hint && hint->boosterId != ShopListItems::BOOST_PICK;
}

// Called when the player has moved the booster to the right cell.
void HelperHF::addHintToAcceptBoosterBtn() {
    if (GamePanel::instance) GamePanel::instance->acceptBoosterBtnAvailable = true;
    HelperHF* const self = existingInstance();
    const bool isLessonVisible = self && self->state_ == State::Shown && self->lessonStep_;
    if (isLessonVisible) self->explainAcceptButton();
}

// Highlights the button that uses the booster, and the cells on which the player can use the booster.
void HelperHF::explainAcceptButton() {
    lessonStep_->cells = cellsAllowedForBooster(*field_.get());
    hotItems_ = {{.findObject = GamePanel::returnAcceptBoosterBtn, .isTouchable = true, .hasBigArrow = true}};
    cookPosition_ = CookPosition::Hidden;
    enableHighlightedObjects();
    redrawInNextFrame();
    showBigArrowSoon();
}

// From now on, the player can touch the highlighted cells and buttons, but nothing else.
void HelperHF::enableHighlightedObjects() {
    setTouchable(true);    // the overlay blocks touches...
    passesTouches_ = true; // ...except on the highlighted cells and buttons
}

// Lets the big arrow appear a moment later, when the new overlay has been drawn.
void HelperHF::showBigArrowSoon() {
    mayShowBigArrow_ = false;
    TimeoutUtil::callAfterFrames(stepCallbackOwner_.get(), framesUntilArrow, [this] {
        mayShowBigArrow_ = true;
        placeBigArrow();
    });
}

} // namespace hollyfen
