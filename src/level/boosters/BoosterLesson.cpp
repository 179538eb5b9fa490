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

constexpr int taughtIndex = 3; // column and row of the cell at which the player has to aim
constexpr double taughtCellCentre = (taughtIndex + 0.5) * BubbleCell::CELL_SIZE;

bool isTaughtCell(const BubbleCell& cell) { return cell.x == taughtIndex && cell.y == taughtIndex; }
bool isTaughtRow(const BubbleCell& cell) { return cell.y == taughtIndex; }
bool isHighlighted(const BubbleCell& cell) { return cell.ball() && HelperHF::inHotItems(cell.ball()->currentImage.get()); }

// Returns true if the piece in this cell is a target of the level. While the tutorial is visible, the piece must also be
// highlighted.
bool holdsTarget(const BubbleCell& cell) {
    return cell.ball() && levelTargets().checkTypeRequiredForQuest(cell.ball()->type) &&
           (!HelperHF::onScreen || isHighlighted(cell));
}

const BoosterLesson lessons[] = {
    {3,
     ShopListItems::BOOST_PICK,
     {taughtCellCentre, taughtCellCentre},
     isTaughtCell,
     isTaughtCell,
     "pickInGameHintWasShown",
     HelperHF::pickInGameHintWasShown,
     HelperHF::pickIsInRightPosition},
    {5,
     ShopListItems::BOOST_LOCUST,
     {1, taughtCellCentre},
     isTaughtRow,
     isTaughtRow,
     "locustInGameHintWasShown",
     HelperHF::locustInGameHintWasShown,
     HelperHF::locustIsInRightPosition},
    {9,
     ShopListItems::BOOST_CAT,
     {1, taughtCellCentre},
     holdsTarget,
     isHighlighted,
     "catInGameHintWasShown",
     HelperHF::catInGameHintWasShown,
     HelperHF::catIsInRightPosition},
};

} // namespace

const BoosterLesson* BoosterLesson::ofLevel(int level) {
    const auto lesson = std::ranges::find(lessons, level, &BoosterLesson::level);
    return lesson == std::end(lessons) ? nullptr : lesson;
}

} // namespace hollyfen
