#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "data/LevelCodes.h"
#include "data/ShopListItems.h"
#include "level/BubbleLog.h"
#include "level/LevelTargets.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/boosters/BoosterCat.h"
#include "level/boosters/BoosterHand.h"
#include "level/boosters/BoosterLocust.h"
#include "level/boosters/BoosterWand.h"
#include "level/cells/BubbleCellBackground.h"
#include "level/field/BubbleAnimator.h"
#include "level/field/BubbleField.h"
#include "level/field/BubbleMatch.h"
#include "level/hud/GamePanel.h"
#include "level/mechanics/SpiderManager.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/display/Stage.h"
#include "tutorial/HelperHF.h"

// Checks whether the selected booster can be used on a cell, and applies the effect of the booster.
namespace hollyfen {

namespace {

// The hand booster exchanges two pieces. The field is refilled this many milliseconds later, when both pieces are in their new
// cells.
constexpr int fieldRefillDelay = 350;

// Returns true if the cell contains the last frog or spider, and the level could not be won without this animal: the player must
// still remove more swamp or webs than the field contains, so the animal must create more.
bool isLastNeededFrogOrSpider(const BubbleCell& cell) {
    const BubbleField& field = *BubbleField::getInstance();
    const int createdOverlay = OverlayInfo::find(cell.getCellType())->overlayToCreate; // code of swamp or web
    if (createdOverlay == 0) return false;                                             // neither a frog nor a spider
    const bool isLast = field.getCountByType(cell.getCellType()) == 1;
    const int missingCount = levelTargets().missingCount(LevelTargets::getQuestCellKey(createdOverlay));
    return isLast && missingCount > field.getCountByType(createdOverlay);
}

// The pick cannot remove storages (such as baskets) and pepperboxes. But it can clear leaves, swamp or snow in front of them.
bool isPickForbidden(const BubbleCell& cell) {
    if (isLastNeededFrogOrSpider(cell)) return true;
    const BallPtr& ball = cell.ball();
    const bool isImmuneBall = ball && (ball->isStorage() || ball->isPepperbox());
    return isImmuneBall && !cell.isFrozen();
}

// The booster "locust" clears a whole row of the field. Returns true if the player cannot choose this cell for it.
bool isLocustForbidden(const BubbleCell& cell) {
    // The cell must contain something that the locust can clear.
    const BallPtr& ball = cell.ball();
    const bool hasTarget = ball || cell.isFlower() || cell.isCloud();
    if (!hasTarget) return true;

    // The locust cannot remove worms and ingredients. But it can clear leaves or swamp in front of them.
    const bool isCoveredByPlants = cell.isLeaves() || cell.isSwamp();
    if (ball && (ball->isWorm() || ball->isIngredient()) && !isCoveredByPlants) return true;

    // The locust has no effect on storages (such as baskets) and on some obstacles.
    if (ball && ball->isStorage()) return true;
    return cell.isSnowCovered() || cell.isMushroom() || cell.isSwampGenerator() || cell.isSpider();
}

bool isCatForbidden(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    const bool canCollectBall = ball && (ball->isOfBaseType() || ball->isGoo());
    return !canCollectBall || cell.isFrozen();
}

bool isHandForbidden(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    const bool canMoveBall = ball && (ball->isOfBaseType() || ball->isWorm() || ball->isIngredient() || ball->isSnail());
    if (!canMoveBall && !cell.isEmpty()) return true; // the hand can also put a piece into an empty cell
    return cell.isBlocked() || cell.isFrozen() || cell.isCloud() || cell.isSpiderWeb();
}

// Returns true if the player cannot use this booster on this cell. A booster is an item that helps the player in a level.
// `booster`: its id.
bool isBoosterForbidden(int booster, const BubbleCell& cell) {
    switch (booster) {
    case ShopListItems::BOOST_PICK: return isPickForbidden(cell);
    case ShopListItems::BOOST_LOCUST: return isLocustForbidden(cell);
    case ShopListItems::BOOST_CAT: return isCatForbidden(cell);
    case ShopListItems::BOOST_HAND: return isHandForbidden(cell);
    default: return false;
    }
}

// While the tutorial is on the screen, a booster can be used only on the pieces that the tutorial points at.
bool isForbiddenByTutorial(const BubbleCell& cell) {
    return HelperHF::onScreen && (!cell.ball() || !HelperHF::inHotItems(cell.ball()->currentImage.get()));
}

// The cursor of the booster "locust" needs a cell near `start`. Returns the points of the screen where the game searches for the
// cell: from `start` to the right edge of the screen, and then in the lines below.
std::vector<rt::Point> pointsToSearch(rt::Point start) {
    constexpr int maxSteps = 63; // limits the search, so that the cursor does not appear far away from `start`
    constexpr double stepInPixels = BubbleCell::CELL_SIZE / 2.0;
    std::vector<rt::Point> points;
    rt::Point next = start;
    for (int step = 0; step < maxSteps && next.y <= rt::stage().pixelHeight(); ++step) {
        const bool isLineComplete = next.x > rt::stage().pixelWidth();
        if (isLineComplete) {
            next = {0, next.y + stepInPixels}; // the start of the next line
        } else {
            points.push_back(next);
            next.x += stepInPixels;
        }
    }
    return points;
}

void clearLeaves(BubbleCell& cell) {
    QuestManager::instance().QueueTrackProgress(QuestEvent::COLLECT_BLOCKED_LEAVES, 1);
    cell.changeCellType(CellType::BLANK);
}

void clearCloud(BubbleCell& cell) {
    const BubbleCellBackground* view = cell.cellView();
    const int cloudStage = view ? view->cellType : cell.getCellType();
    cell.collectCloud(cloudStage);
}

void turnWormIntoChrysalis(BubbleCell& cell) {
    cell.ball()->transformWithoutEvent(BaseBall::WORM_TRANFORM_2); // no turn is running that waits for a report
    if (cell.isSpiderWeb()) cell.destroySpiderWeb();
    if (cell.isGlass()) cell.updateGroundType();
}

// Lets BubbleAnimator turn the chrysalis into a butterfly before it plays any actions that are queued later.
void queueChangeIntoButterfly(const BubbleCell& chrysalisCell) {
    auto change = std::make_shared<BubbleActionTransformVO>();
    change->from = chrysalisCell.pos();
    change->subtype = BaseBall::WORM_TRANFORM_3;
    BubbleAnimator::addActionsPack({change});
}

} // namespace

void BubbleField::onBoosterChoose(rt::Event& event) { currentBoosterId = event.data.integer(); }

bool BubbleField::mayUseAnyBooster(const BubbleCell& cell) const {
    return !isGameFinished() && currentBoosterId != 0 && !isForbiddenByTutorial(cell);
}

bool BubbleField::checkUseBooster(BubbleCell& cell) const {
    if (!mayUseAnyBooster(cell)) return false;
    if (currentBoosterId == ShopListItems::BOOST_PICK && cell.isEmpty()) return false;
    return !isBoosterForbidden(currentBoosterId, cell);
}

// Called when the player has chosen a cell for the selected booster. A booster is an item that helps the player in a level.
// Starts the booster's animation. Returns false if the booster cannot be used on this cell.
bool BubbleField::tryUseBooster(BubbleCell& cell) {
    // Check whether the booster can be used now, and on this cell.
    if (!mayUseAnyBooster(cell)) return false;
    moveHint_->finishAnimation(); // hides the hint that shows a possible move
    if (isBoosterForbidden(currentBoosterId, cell)) return false;

    // Start the animation. When the booster hits the field, the function in the last argument applies its effect.
    switch (currentBoosterId) {
    case ShopListItems::BOOST_PICK: startBooster(makeLevelPart<BoosterWand>(), cell, &BubbleField::useBoosterPick); break;
    case ShopListItems::BOOST_LOCUST: startBooster(makeLevelPart<BoosterLocust>(), cell, &BubbleField::useBoosterLocust); break;
    case ShopListItems::BOOST_CAT: startBooster(makeLevelPart<BoosterCat>(), cell, &BubbleField::useBoosterCat); break;
    case ShopListItems::BOOST_HAND:
        // The hand swaps the pieces of two cells. readyBooster() returns null until the player has chosen both cells.
        if (!BoosterHand::readyBooster()) return false;
        startHandBooster(*BoosterHand::readyBooster().get());
        break;
    default: return false;
    }
    BubbleLog::write("event booster {} {}", currentBoosterId, cell.toString());

    // The player has now used the booster, although its animation is still running.
    if (HelperHF::onScreen) HelperHF::animateHide(); // hides the tutorial, which may have explained the booster
    lockField();                                     // the player cannot swap pieces until the booster has taken effect
    GamePanel::useBoosterComplete();                 // takes the booster from the player
    return true;
}

void BubbleField::startBooster(const std::shared_ptr<ManualBooster>& booster, BubbleCell& cell,
                               void (BubbleField::*applyEffect)(BubbleCell&)) {
    booster->on(ManualBooster::COMPLETE, this,
                [this, booster = booster.get(), applyEffect] { (this->*applyEffect)(*booster->cell()); });
    booster->applyToCell(&cell);
}

void BubbleField::startHandBooster(BoosterHand& hand) {
    BoosterHand::readyBooster() = nullptr;
    BubbleCell *const first = hand.firstCell(), *const second = hand.secondCell();
    hand.on(ManualBooster::COMPLETE, this, [this, first, second] { useBoosterHand(*first, *second); });
    hand.applyToCell(second);
}

// Called when the booster "pick" strikes its cell:
// - If the cell has an obstacle, for example leaves, the pick hits the obstacle.
// - If not, it hits the piece.
// Afterwards, fullDown() lets pieces fall into the empty cells, and ends the turn.
void BubbleField::useBoosterPick(BubbleCell& cell) {
    if (cell.isSnowCovered()) cell.setSnowDepth(0); // clears the snow in addition to the obstacle or piece under it
    const bool hadObstacle = hitObstacleWithPick(cell);
    if (hadObstacle || !cell.ball())
        fullDown();
    else
        hitPieceWithPick(cell); // calls fullDown() itself
    SoundManager::playSound(MSound::BOOSTER_PICK);
}

// Hits the cell's obstacle with the booster "pick". Returns false if the cell has no obstacle. Despite its name,
// upgradeCellType() damages an obstacle by one hit.
bool BubbleField::hitObstacleWithPick(BubbleCell& cell) {
    if (cell.isSwampGenerator()) { // a frog
        QuestManager::instance().trackProgress(QuestEvent::KILL_FROG, 1);
        SoundManager::playSound(MSound::FROG_DIE);
        cell.upgradeCellType();
    } else if (cell.isSpider()) {
        QuestManager::instance().trackProgress(QuestEvent::KILL_SPIDER, 1);
        SoundManager::playSound(MSound::SPIDER_DIE);
        cell.changeCellType(CellType::BLANK); // removes the obstacle
        if (SpiderManager* spiders = gameData.getSpidersManager()) spiders->killSpiderInPlace(cell);
    } else if (cell.isFlower() || cell.isSwamp()) {
        cell.upgradeCellType();
    } else if (cell.isLeaves()) {
        clearLeaves(cell);
    } else if (cell.isMushroom()) {
        cell.changeCellType(CellType::BLANK);
    } else if (cell.isCloud()) {
        clearCloud(cell);
    } else {
        return false;
    }
    return true;
}

// Hits the piece in this cell with the booster "pick". Then lets other pieces fall into empty cells.
void BubbleField::hitPieceWithPick(BubbleCell& cell) {
    // Most pieces are collected at once.
    const BallPtr piece = cell.ball();
    const bool isImmune = piece->isStorage() || piece->isPepperbox(); // for example, a basket
    const bool isWorm = piece->type == BaseBall::WORM_TRANFORM_1;
    const bool canCollectAtOnce = !isImmune && !piece->isSnail() && !isWorm;
    if (canCollectAtOnce) return collectPieceWithPick(cell); // also lets other pieces fall

    // A snail loses one hit point. A worm becomes a chrysalis. Immune pieces do not change.
    if (piece->isSnail()) cell.damagePiece();
    if (isWorm) turnWormIntoChrysalis(cell);
    fullDown();
}

void BubbleField::collectPieceWithPick(const BubbleCell& cell) {
    const BallPtr piece = cell.ball();
    if (piece->type == BallType::SAND_WORM_ATTACK) gameData.killSandWorm();
    const bool isChrysalis = piece->type == BaseBall::WORM_TRANFORM_2;
    if (isChrysalis) queueChangeIntoButterfly(cell); // comes first, so that the player sees a butterfly when it is collected
    useBoosterOnBalls({piece});                      // collects the piece, and refills the field
}

// Called while the booster "locust" jumps along the row of the chosen cell. Clears this row.
void BubbleField::useBoosterLocust(BubbleCell& chosen) {
    Balls ballsToCollect;
    for (BubbleCell* cell : fieldCells_[chosen.y]) {
        if (cell->isSnowCovered()) continue; // the locust does not clear snow

        if (cell->isSpiderWeb()) cell->destroySpiderWeb(); // the locust also hits the piece in the web, see below

        // Hit the obstacle in the cell or, if there is none, the piece.
        const BallPtr ball = cell->ball();
        if (cell->isCloud())
            clearCloud(*cell);
        else if (cell->isLeaves())
            clearLeaves(*cell);
        else if (cell->isSwamp() || cell->isFlower())
            cell->upgradeCellType(); // removes the swamp, or damages the flower
        else if (ball && ball->isSnail())
            cell->damagePiece();
        else if (ball && (ball->isOfBaseType() || ball->isGoo()))
            ballsToCollect.push_back(ball);
    }
    useBoosterOnBalls(ballsToCollect); // also lets other pieces fall into the empty cells
    SoundManager::playSound(MSound::BOOSTER_LOCUST);
}

// Lets the booster "cat" collect all pieces that have the same type as the piece in the chosen cell.
void BubbleField::useBoosterCat(BubbleCell& chosen) {
    Balls balls;
    if (const BallPtr chosenBall = chosen.ball())
        for (const auto& cell : cells_)
            if (cell->ball() && cell->ball()->type == chosenBall->type && !cell->isFrozen()) balls.push_back(cell->ball());
    useBoosterOnBalls(balls);
}

// Called when the animation of the booster "hand" has ended. The hand has carried the piece of the first cell to the second cell.
// Swaps the pieces of these two cells. The second cell may be empty.
void BubbleField::useBoosterHand(BubbleCell& first, BubbleCell& second) {
    const BallPtr carriedBall = first.ball(), otherBall = second.ball();
    Log::i("Hand cells :", first.toString(), second.toString());
    Log::i("Hand balls :", carriedBall ? carriedBall->toString() : "null", otherBall ? otherBall->toString() : "null");

    // Store each piece in its new cell.
    first.setBall(otherBall);
    second.setBall(carriedBall);

    // Let the other piece move to the first cell.
    if (otherBall) {
        otherBall->setPos(first.x, first.y);
        otherBall->setAlpha(1);
        otherBall->tweenToPosition();
    }

    // Show the carried piece in the second cell. It needs no animation, because the player has seen the hand carry it there.
    if (carriedBall) {
        carriedBall->setPos(second.x, second.y);
        carriedBall->updateView();
        carriedBall->setAlpha(1); // the piece was half transparent while the hand carried a copy of it
    }

    // When both pieces are in their places, collect the matches and end the turn.
    rt::timers().afterMilliseconds(fieldRefillDelay, this, [this] { fullDown(); });
}

void BubbleField::useBoosterOnBalls(const Balls& balls) {
    if (balls.empty()) return fullDown();
    BubbleMatch::collectBalls(fieldCells_, balls);
    queueFallOfPieces(); // lets pieces fall into the empty cells
}

// Called when the player has selected a booster. The booster's cursor appears at the top row, and then moves down to the middle
// of the field. Returns the cell for the cursor: the cell at this point of the screen or, if this cell is empty, another cell in
// its column. Returns null if the point is outside the field.
BubbleCell* BubbleField::getNeihgborCellNotEmptyByCoords(rt::Point stagePoint) const {
    // Use the cell at this point if it is not empty.
    BubbleCell* const start = getCellByCoords(stagePoint);
    if (!start || start->isNonEmpty()) return start;

    // Otherwise, search upwards, without the top row.
    constexpr int topRow = 0, bottomRow = FIELD_SIZE - 1;
    const int column = start->x;
    for (int row = start->y - 1; row > topRow; --row)
        if (cellAt(column, row).isNonEmpty()) return &cellAt(column, row);

    // Then search downwards.
    for (int row = start->y + 1; row <= bottomRow; ++row)
        if (cellAt(column, row).isNonEmpty()) return &cellAt(column, row);

    return &cellAt(column, bottomRow); // nothing found, so the cursor appears at an empty cell
}

// Called when the player has selected the booster "locust". Returns the cell where its cursor appears: the cell at this point of
// the screen. If the field has a hole there, returns one of the next cells instead.
BubbleCell* BubbleField::getCellByCoordsForLocust(rt::Point stagePoint) const {
    if (stagePoint.x < 0 || stagePoint.y < 0) return nullptr;
    BubbleCell* cell = nullptr;
    for (const rt::Point& point : pointsToSearch(stagePoint)) {
        cell = getCellByCoords(point);
        const bool isHole = !cell || cell->isClosed();
        if (!isHole) break;
    }
    return cell; // if this is null or still a hole, BoosterCursor does not move there
}

} // namespace hollyfen
