#include "level/boosters/BoosterLesson.h"

#include "data/ShopListItems.h"
#include "level/LevelTargets.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/cells/BubbleCell.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

namespace hollyfen {

namespace {

// The tutorial wants the player to use the magic wand ("pick") on this cell, and the locust anywhere in this row.
constexpr int wantedColumn = 3, wantedRow = 3;
constexpr double wantedColumnCentre = (wantedColumn + 0.5) * BubbleCell::CELL_SIZE;
constexpr double wantedRowCentre = (wantedRow + 0.5) * BubbleCell::CELL_SIZE;
constexpr double leftEdge = 1;

bool isInWantedRow(const BubbleCell& cell) { return cell.y == wantedRow; }
bool isWantedCell(const BubbleCell& cell) { return cell.x == wantedColumn && isInWantedRow(cell); }
// Returns true if the tutorial highlights the piece in this cell ("hot item").
bool isHighlighted(const BubbleCell& cell) { return cell.ball() && HelperHF::inHotItems(cell.ball()->currentImage.get()); }

// Returns true if the piece in this cell is a target of the level. While the tutorial is visible, the piece must also be
// highlighted.
bool containsLevelTarget(const BubbleCell& cell) {
    return cell.ball() && levelTargets().checkTypeRequiredForQuest(cell.ball()->type) &&
           (!HelperHF::onScreen || isHighlighted(cell));
}

const BoosterLesson lessons[] = {
    {.level = 3,
     .booster = ShopListItems::BOOST_PICK,
     .cursorStart = {wantedColumnCentre, wantedRowCentre},
     .isWantedCell = isWantedCell,
     .isAllowedCell = isWantedCell,
     .wasShownKey = "pickInGameHintWasShown",
     .wasShown = HelperHF::pickInGameHintWasShown,
     .isCursorInRightPosition = HelperHF::pickIsInRightPosition},
    {.level = 5,
     .booster = ShopListItems::BOOST_LOCUST,
     .cursorStart = {leftEdge, wantedRowCentre},
     .isWantedCell = isInWantedRow,
     .isAllowedCell = isInWantedRow,
     .wasShownKey = "locustInGameHintWasShown",
     .wasShown = HelperHF::locustInGameHintWasShown,
     .isCursorInRightPosition = HelperHF::locustIsInRightPosition},
    {.level = 9,
     .booster = ShopListItems::BOOST_CAT,
     .cursorStart = {leftEdge, wantedRowCentre},
     .isWantedCell = containsLevelTarget,
     .isAllowedCell = isHighlighted,
     .wasShownKey = "catInGameHintWasShown",
     .wasShown = HelperHF::catInGameHintWasShown,
     .isCursorInRightPosition = HelperHF::catIsInRightPosition},
};

} // namespace

const BoosterLesson* BoosterLesson::ofLevel(int level) {
    const auto lesson = std::ranges::find(lessons, level, &BoosterLesson::level);
    return lesson == std::end(lessons) ? nullptr : lesson;
}

} // namespace hollyfen
