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

// The lesson about the magic wand ("pick") is about this cell, and the lesson about the locust is about this row.
constexpr int targetColumn = 3, targetRow = 3;
constexpr double targetColumnCentre = (targetColumn + 0.5) * BubbleCell::CELL_SIZE;
constexpr double targetRowCentre = (targetRow + 0.5) * BubbleCell::CELL_SIZE;
constexpr double leftEdge = 1;

bool isInTargetRow(const BubbleCell& cell) { return cell.y == targetRow; }
bool isTargetCell(const BubbleCell& cell) { return cell.x == targetColumn && isInTargetRow(cell); }
// Returns true if the tutorial highlights the piece in this cell ("hot item").
bool isHighlighted(const BubbleCell& cell) { return cell.ball() && HelperHF::inHotItems(cell.ball()->currentImage.get()); }

// Returns true if the player needs the piece in this cell to win the level. While the tutorial is visible, the piece must also be
// one of the pieces that the tutorial highlights.
bool containsLevelTarget(const BubbleCell& cell) {
    return cell.ball() && levelTargets().checkTypeRequiredForQuest(cell.ball()->type) &&
           (!HelperHF::onScreen || isHighlighted(cell));
}

const BoosterLesson lessons[] = {
    {.level = 3,
     .booster = ShopListItems::BOOST_PICK,
     .cursorStart = {targetColumnCentre, targetRowCentre},
     .isTargetCell = isTargetCell,
     .isAllowedCell = isTargetCell,
     .hasSeveralTargets = false,
     .wasShownKey = "pickInGameHintWasShown",
     .wasShown = HelperHF::pickInGameHintWasShown,
     .isTargetReached = HelperHF::pickIsInRightPosition},
    {.level = 5,
     .booster = ShopListItems::BOOST_LOCUST,
     .cursorStart = {leftEdge, targetRowCentre},
     .isTargetCell = isInTargetRow,
     .isAllowedCell = isInTargetRow,
     .hasSeveralTargets = false, // the locust clears the whole row
     .wasShownKey = "locustInGameHintWasShown",
     .wasShown = HelperHF::locustInGameHintWasShown,
     .isTargetReached = HelperHF::locustIsInRightPosition},
    {.level = 9,
     .booster = ShopListItems::BOOST_CAT,
     .cursorStart = {leftEdge, targetRowCentre},
     .isTargetCell = containsLevelTarget,
     .isAllowedCell = isHighlighted,
     .hasSeveralTargets = true,
     .wasShownKey = "catInGameHintWasShown",
     .wasShown = HelperHF::catInGameHintWasShown,
     .isTargetReached = HelperHF::catIsInRightPosition},
};

} // namespace

const BoosterLesson* BoosterLesson::ofLevel(int level) {
    const auto lesson = std::ranges::find(lessons, level, &BoosterLesson::level);
    return lesson == std::end(lessons) ? nullptr : lesson;
}

void BoosterLesson::markAsShown() const {
    wasShown = true;
    HelperHF::savePropertyToSO(wasShownKey, true);
}

} // namespace hollyfen
