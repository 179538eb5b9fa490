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
constexpr int handRefillDelay = 350;
constexpr int maxLocustScanSteps = 63;
constexpr double scanStepInPixels = BubbleCell::CELL_SIZE / 2.0;

bool isStorage(const BallPtr& ball) { return ball && ball->isStorage(); }
bool isCoveredByPlants(const BubbleCell& cell) { return cell.isLeaves() || cell.isSwamp(); }

// Returns true if the cell contains the last frog or spider, and the level could not be won without this animal: the player must
// still remove more swamp or webs than the field contains, so the animal must create more.
bool isLastNeededFrogOrSpider(const BubbleCell& cell) {
    const BubbleField& field = *BubbleField::getInstance();
    const int covers = OverlayCode::find(cell.getCellType())->spawnedCode;
    return covers != 0 && field.getCountByType(cell.getCellType()) == 1 &&
           levelTargets().missingCount(LevelTargets::getQuestCellKey(covers)) > field.getCountByType(covers);
}

bool isPickForbidden(const BubbleCell& cell) {
    if (isLastNeededFrogOrSpider(cell)) return true;
    return (isStorage(cell.ball()) || (cell.ball() && cell.ball()->isPepperbox())) && !cell.isFrozen();
}
bool isLocustForbidden(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    if (cell.isEmpty() || (!ball && !cell.isFlower() && !cell.isCloud())) return true;
    if (ball && (ball->isWorm() || ball->isIngredient()) && !isCoveredByPlants(cell)) return true;
    return isStorage(ball) || cell.isSnowCovered() || cell.isMushroom() || cell.isSwampGenerator() || cell.isSpider();
}
bool isCatForbidden(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    return !ball || cell.isFrozen() || ball->isSnail() || (!ball->isOfBaseType() && !ball->hasHitPoints());
}
bool isHandForbidden(const BubbleCell& cell) {
    const BallPtr& ball = cell.ball();
    if (!ball && !cell.isEmpty()) return true;
    if (ball && !ball->isOfBaseType() && !ball->isWorm() && !ball->isIngredient() && !ball->isSnail()) return true;
    return cell.isBlocked() || cell.isFrozen() || cell.isCloud() || cell.isSpiderWeb();
}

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

void clearLeaves(BubbleCell& cell) {
    QuestManager::instance().QueueTrackProgress(QuestEvent::COLLECT_BLOCKED_LEAVES, 1);
    cell.changeCellType(CellType::BLANK);
}

void clearCloud(BubbleCell& cell) {
    const BubbleCellBackground* view = cell.cellView();
    cell.collectCloud(view ? view->cellType : cell.getCellType());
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

bool BubbleField::tryUseBooster(BubbleCell& cell) {
    if (!mayUseAnyBooster(cell)) return false;
    moveHint_->finishAnimation();
    if (isBoosterForbidden(currentBoosterId, cell)) return false;
    switch (currentBoosterId) {
    case ShopListItems::BOOST_PICK: startBooster(makeLevelPart<BoosterWand>(), cell, &BubbleField::useBoosterPick); break;
    case ShopListItems::BOOST_LOCUST: startBooster(makeLevelPart<BoosterLocust>(), cell, &BubbleField::useBoosterLocust); break;
    case ShopListItems::BOOST_CAT: startBooster(makeLevelPart<BoosterCat>(), cell, &BubbleField::useBoosterCat); break;
    case ShopListItems::BOOST_HAND: {
        BoosterHand* const hand = std::exchange(BoosterHand::readyBooster(), nullptr).get();
        if (!hand) return false;
        hand->on(ManualBooster::COMPLETE, this,
                 [this, first = hand->firstCell(), second = hand->secondCell()] { useBoosterHand(*first, *second); });
        hand->applyToCell(&cell);
        break;
    }
    default: return false;
    }
    BubbleLog::write("event booster {} {}", currentBoosterId, cell.toString());
    if (HelperHF::onScreen) HelperHF::animateHide();
    lockField();
    GamePanel::useBoosterComplete(); // uses up the booster, although its animation is still running
    return true;
}

void BubbleField::startBooster(const std::shared_ptr<ManualBooster>& actor, BubbleCell& cell,
                               void (BubbleField::*effect)(BubbleCell&)) {
    actor->on(ManualBooster::COMPLETE, this, [this, actor = actor.get(), effect] { (this->*effect)(*actor->cell()); });
    actor->applyToCell(&cell);
}

void BubbleField::useBoosterPick(BubbleCell& cell) {
    if (cell.isSnowCovered()) cell.setSnowLevel(0);
    if (cell.isSwampGenerator()) {
        QuestManager::instance().trackProgress(QuestEvent::KILL_FROG, 1);
        SoundManager::playSound(MSound::FROG_DIE);
    }
    if (cell.isSpider()) {
        QuestManager::instance().trackProgress(QuestEvent::KILL_SPIDER, 1);
        SoundManager::playSound(MSound::SPIDER_DIE);
        cell.changeCellType(CellType::BLANK);
        if (SpiderManager* spiders = gameData.getSpidersManager()) spiders->killSpiderInPlace(cell);
        fullDown();
    } else if (cell.isFlower() || cell.isSwamp() || cell.isSwampGenerator()) {
        cell.upgradeCellType();
        fullDown();
    } else if (cell.isLeaves()) {
        clearLeaves(cell);
        fullDown();
    } else if (cell.isMushroom()) {
        cell.changeCellType(CellType::BLANK);
        fullDown();
    } else if (cell.isCloud()) {
        clearCloud(cell);
        fullDown();
    } else if (cell.ball()) {
        hitPieceWithPick(cell, cell.ball());
    } else {
        fullDown(); // the piece has disappeared during the booster's animation; fullDown() unlocks the field again
    }
    SoundManager::playSound(MSound::BOOSTER_PICK);
}

void BubbleField::hitPieceWithPick(BubbleCell& cell, const BallPtr ball) {
    if (ball->type == BaseBall::WORM_TRANFORM_1) {
        ball->doTransform(BallType::INHERIT, BaseBall::WORM_TRANFORM_2, false);
        if (cell.isSpiderWeb()) cell.destroySpiderWeb();
        if (cell.isGlass()) cell.updateGroundType();
        return fullDown();
    }
    if (ball->isSnail()) {
        cell.upgradeElement();
        return fullDown();
    }
    if (ball->type == BaseBall::WORM_TRANFORM_2) {
        auto butterfly = std::make_shared<BubbleActionTransformVO>();
        butterfly->from = cell.pos();
        butterfly->subtype = BaseBall::WORM_TRANFORM_3;
        BubbleAnimator::addActionsPack({butterfly});
    }
    if (ball->type == BallType::SAND_WORM_ATTACK) gameData.killSandWorm();
    useBoosterOnBalls(ball->isStorage() || ball->isPepperbox() ? Balls{} : Balls{ball});
}

void BubbleField::useBoosterLocust(BubbleCell& chosen) {
    Balls balls;
    for (BubbleCell* cell : fieldCells_[chosen.y]) {
        if (cell->isSnowCovered()) continue;
        if (cell->isSpiderWeb()) cell->upgradeCellType();
        const BallPtr ball = cell->ball();
        if (cell->isCloud())
            clearCloud(*cell);
        else if (cell->isFlower() || cell->isSwamp())
            cell->upgradeCellType();
        else if (cell->isLeaves())
            clearLeaves(*cell);
        else if (ball && ball->isSnail())
            cell->upgradeElement();
        else if (ball && (ball->isOfBaseType() || ball->hasHitPoints()))
            balls.push_back(ball);
    }
    useBoosterOnBalls(balls);
    SoundManager::playSound(MSound::BOOSTER_LOCUST);
}

void BubbleField::useBoosterCat(BubbleCell& chosen) {
    Balls balls;
    if (const BallPtr wanted = chosen.ball())
        for (const auto& cell : cells_)
            if (cell->ball() && cell->ball()->type == wanted->type && !cell->isFrozen()) balls.push_back(cell->ball());
    useBoosterOnBalls(balls);
}

void BubbleField::useBoosterHand(BubbleCell& first, BubbleCell& second) {
    const BallPtr moved = first.ball(), displaced = second.ball();
    Log::i("Hand cells :", first.toString(), second.toString());
    Log::i("Hand balls :", moved ? moved->toString() : "null", displaced ? displaced->toString() : "null");
    first.setBall(displaced);
    second.setBall(moved);
    if (displaced) {
        displaced->setPos(first.x, first.y);
        displaced->setAlpha(1);
        displaced->tweenToPosition();
    }
    if (moved) {
        moved->setPos(second.x, second.y);
        moved->updateView();
        moved->setAlpha(1);
    }
    rt::timers().afterMilliseconds(handRefillDelay, this, [this] { useBoosterOnBalls({}); });
}

void BubbleField::useBoosterOnBalls(const Balls& balls) {
    if (balls.empty()) {
        fullDown();
    } else {
        BubbleMatch::search(fieldCells_, true, balls, true);
        queueStep("fullDown", &BubbleField::fullDown);
        lockField();
    }
    cleanLastCombination();
}

BubbleCell* BubbleField::getNeihgborCellNotEmptyByCoords(rt::Point stagePoint) const {
    const BubbleCell* start = getCellByCoords(stagePoint);
    if (!start) return nullptr;
    const int column = start->x;
    for (int row = start->y; row > 0; --row)
        if (cellAt(column, row).isNonEmpty()) return &cellAt(column, row);
    for (int row = start->y; row < FIELD_SIZE; ++row)
        if (cellAt(column, row).isNonEmpty()) return &cellAt(column, row);
    return &cellAt(column, FIELD_SIZE - 1);
}

BubbleCell* BubbleField::getCellByCoordsForLocust(rt::Point stagePoint) const {
    if (stagePoint.x < 0 || stagePoint.y < 0) return nullptr;
    BubbleCell* found = nullptr;
    for (int i = 0; i < maxLocustScanSteps && stagePoint.y <= rt::stage().pixelHeight(); ++i) {
        if (stagePoint.x > rt::stage().pixelWidth()) {
            stagePoint = {0, stagePoint.y + scanStepInPixels};
            continue;
        }
        rt::Point place = stagePoint;
        found = getCellByCoords(place);
        if (found && !found->isClosed()) break;
        stagePoint.x += scanStepInPixels;
    }
    return found;
}

} // namespace hollyfen
