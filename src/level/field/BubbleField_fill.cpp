#include "base/log/Log.h"
#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "data/BallPrimeType.h"
#include "data/KeyCellType.h"
#include "data/LevelCodes.h"
#include "level/BubbleMain.h"
#include "level/LevelTargets.h"
#include "level/balls/BallCreator.h"
#include "level/balls/BaseBall.h"
#include "level/balls/creatures/BugBall.h"
#include "level/balls/creatures/CherryBombBall.h"
#include "level/balls/storages/StorageBall.h"
#include "level/field/BubbleBallSelector.h"
#include "level/field/BubbleField.h"
#include "level/mechanics/IngredientsManager.h"
#include "runtime/data/Random.h"

#include <algorithm>
#include <cmath>

// Creates the first pieces of the level and all later pieces. Also gives pieces an extra value, so that they count as several
// pieces.
namespace hollyfen {

namespace {

constexpr int maxPermutationTries = 50;
// If a random piece would complete a line at the start of the level, another random piece is chosen. This is repeated at most
// `maxTypeTries` times, because in some cells every vegetable would complete a line.
constexpr int maxTypeTries = 100;

// Returns true if the piece can be matched with pieces of this kind. A bomb or bug can be matched with plain vegetables of its
// type.
bool matchesKind(const BallPtr& ball, int kind) { return ball && ball->type == BallPrimeType::fromPrime(kind).type; }

int roundHalfUp(double value) { return int(std::floor(value + 0.5)); }

bool countsForTargets(const BallPtr& ball) { return ball && levelTargets().checkElementForExtraValue(*ball); }

} // namespace

void BubbleField::startGame() {
    swampExpansionAllowed_ = false;
    generatePermutation();
}

void BubbleField::generatePermutation() {
    Log::i("Generate permutation :", generatePermutationTry_);
    generatePermutationTry_ = 0;
    bool possible = false;
    while (!possible && generatePermutationTry_ < maxPermutationTries) {
        ++generatePermutationTry_;
        possible = generateNewPermutation();
    }
    // If no attempt has led to a field with a possible move, keep the last field. assurePossibleMoves() shuffles its pieces when
    // the level starts.
    if (!possible) Log::e("Field generation failed !", generatePermutationTry_);
    finalizeStart();
}

bool BubbleField::generateNewPermutation() {
    CherryBombBall::createdCount() = 0;
    if (gameData.hasIngredientGeneration()) gameData.getIngredientsManager()->reset();
    createFieldCells();
    setPredefinedBallsOnField();
    initKeyCells();
    randomFillEmptyCells();
    initCherryBombsOnField();
    return !moveHint_->getSuggestedComboCells().empty();
}

void BubbleField::createFieldCells() {
    // Dispose the pieces of the previous attempt to fill the field. Otherwise, parts of its baskets, cauldrons and pizzas would
    // stay on the field.
    for (const auto& cell : cells_)
        if (cell->ball()) cell->ball()->dispose();
    layerKeyCells_->removeChildren(true);
    cells_.clear();
    topCells_.clear();
    spawnBugCells_.clear();
    keyTypes_.clear();
    std::array<bool, FIELD_SIZE> hasTop{};
    for (std::size_t row = 0; row < FIELD_SIZE; ++row) {
        for (std::size_t column = 0; column < FIELD_SIZE; ++column) {
            BubbleCell& cell = *cells_.emplace_back(
                std::make_unique<BubbleCell>(gameData.groundMap[row][column], gameData.cellMap[row][column]));
            cell.setPos(int(column), int(row));
            fieldCells_[row][column] = &cell;
            if (!cell.isClosed() && !std::exchange(hasTop[column], true)) topCells_.push_back(&cell);
            if (cell.isMushroom() && cell.getCellType() != CellType::MUSHROOM_5)
                BubbleMain::getInstance()->gameWithMushrooms = true;
        }
    }
}

void BubbleField::setPredefinedBallsOnField() {
    if (!gameData.crysMap) return;
    for (int row = 0; row < FIELD_SIZE; ++row) {
        for (int column = 0; column < FIELD_SIZE; ++column) {
            const int code = (*gameData.crysMap)[std::size_t(row)][std::size_t(column)];
            if (code == 0) continue;
            const BallPtr ball = addBall(column, row, code, -1, false);
            // A new bug skips its first turn. Make this bug one turn older, so that it acts after the first move.
            if (const auto bug = std::dynamic_pointer_cast<BugBall>(ball)) bug->levelUp();
        }
    }
}

bool BubbleField::hasAnyDropIngredientKey() const {
    return std::ranges::any_of(keyTypes_, KeyCellType::isAnyDropIngredientKeyType);
}

void BubbleField::initKeyCells() {
    Log::i("initKeyCells");
    if (gameData.keyMap) {
        for (int column = 0; column < FIELD_SIZE; ++column) {
            for (int row = 0; row < FIELD_SIZE; ++row) {
                const int key = (*gameData.keyMap)[std::size_t(row)][std::size_t(column)];
                if (key == 0) continue;
                BubbleCell& cell = cellAt(column, row);
                cell.keyType = key;
                keyTypes_.insert(key);
                if (key == KeyCellType::COLLECT_INGREDIENTS) addKeyCellIcon(column, row);
                if (key == KeyCellType::SPAWN_BUG) spawnBugCells_.push_back(&cell);
            }
        }
    }
    if (gameData.type != Game::ON_INGRID || hasKeyCollectIngredients()) return;
    // If the level has no COLLECT_INGREDIENTS cells, ingredients leave the field at the lowest cell of each column. Draw an icon
    // at each of these cells.
    for (int column = 0; column < FIELD_SIZE; ++column) {
        for (int row = FIELD_SIZE - 1; row >= 0; --row) {
            if (cellAt(column, row).isClosed()) continue;
            addKeyCellIcon(column, row);
            break;
        }
    }
}

void BubbleField::randomFillEmptyCells() {
    Log::i("randomFillEmptyCells");
    for (int row = 0; row < FIELD_SIZE; ++row) {
        for (int column = 0; column < FIELD_SIZE; ++column) {
            const BubbleCell& cell = cellAt(column, row);
            if (cell.isClosed() || cell.isBlocked() || cell.isCloud() || cell.ball()) continue;
            int kind = getRandBallType(cell);
            for (int i = 0; i < maxTypeTries && hasAdjacentOfSameColor(column, row, kind); ++i) kind = getRandBallType(cell);
            if (kind != 0) addBall(column, row, kind, -1, false);
        }
    }
}

bool BubbleField::hasAdjacentOfSameColor(int column, int row, int kind, int depth) const {
    // An ingredient never matches. If this function returned true, randomFillEmptyCells() would replace the ingredient with
    // another piece, and the level would start without the ingredient.
    if (PieceCode::hasTrait(kind, PieceCode::INGREDIENT)) return false;
    const auto same = [&](int dx, int dy) {
        const BubblePosition at{column + dx, row + dy};
        return at.isValid() && matchesKind(getCellByPosition(at).ball(), kind);
    };
    const auto run = [&](int dx, int dy) {
        for (int i = 1; i <= depth; ++i)
            if (!same(dx * i, dy * i)) return false;
        return true;
    };
    return run(1, 0) || run(-1, 0) || run(0, 1) || run(0, -1) || (same(0, -1) && same(0, 1)) || (same(-1, 0) && same(1, 0));
}

int BubbleField::getRandBallType(const BubbleCell& cell) {
    const bool mayBeIngredient = !hasAnyDropIngredientKey() || KeyCellType::isAnyDropIngredientKeyType(cell.keyType);
    if (gameData.hasIngredientGeneration() && mayBeIngredient)
        if (const int ingredient = gameData.getIngredientsManager()->getCertainTypeOfIngredientToAdd(cell.keyType))
            return ingredient;
    return getRandomChanceFromElementsEnabled();
}

int BubbleField::getRandomChanceFromElementsEnabled() {
    const bool noMoreBombs = CherryBombBall::createdCount() >= gameData.cherryBombsMax;
    const auto enabled = [&](const LevelData::Chance& chance) {
        return !noMoreBombs || !BallType::isCherryBombType(chance.code);
    };
    double total = 0;
    for (const LevelData::Chance& chance : gameData.elementsChances)
        if (enabled(chance)) total += chance.weight;
    const double drawn = rt::gameplayRandom().fraction() * total;
    double sum = 0;
    for (const LevelData::Chance& chance : gameData.elementsChances) {
        if (!enabled(chance)) continue;
        sum += chance.weight;
        if (sum >= drawn) return lastRandomType_ = chance.code;
    }
    return lastRandomType_;
}

BallPtr BubbleField::createBall(int type, int subtype) {
    BallPtr ball = BallCreator::createBall(BallPrimeType::fromComplex(type, subtype).primeCode);
    if (const auto bomb = std::dynamic_pointer_cast<CherryBombBall>(ball)) {
        bomb->setCountdownTime(gameData.cherryBombTime);
        ++CherryBombBall::createdCount();
    }
    if (ball->isIngredient() && gameData.hasIngredientGeneration())
        gameData.getIngredientsManager()->addIngredientCreated(ball->type);
    return ball;
}

void BubbleField::setBallToField(const BallPtr& ball, int column, int row, bool display) {
    ball->setPosition(BaseBall::SIZE * column, BaseBall::SIZE * row);
    ball->setPos(column, row);
    ball->setMouseDownCallback(
        [this](BaseBall& pressed, bool swiped, int dirX, int dirY) { click(pressed, swiped, dirX, dirY); });
    const BallPtr old = getBallByPosition(column, row);
    if (old && old != ball) {
        const int place = old->parent() == this ? indexOf(*old) : -1;
        old->dispose();
        if (display && place >= 0) return addAt(ball, place);
    }
    // Add the piece behind the layer that contains the clouds, because pieces fall behind clouds.
    if (display) addAt(ball, indexOf(getForegroundCellsLayer()));
}

BallPtr BubbleField::addBall(int column, int row, int type, int subtype, bool display) {
    BallPtr ball = createBall(type, subtype);
    setBallToField(ball, column, row, display);
    bindBallToCell(column, row, ball);
    const auto storage = std::dynamic_pointer_cast<StorageBall>(ball);
    if (storage) setupStorageBall(*storage);
    return ball;
}

void BubbleField::displayBall(BubbleCell& cell) {
    if (cell.ball() && !cell.ball()->parent()) add(cell.ball());
}

void BubbleField::displayBallsOnField() { // lower rows are drawn in front of upper rows
    for (const auto& row : fieldCells_)
        for (BubbleCell* cell : row) displayBall(*cell);
}

void BubbleField::finalizeStart() {
    displayBallsOnField();
    moveHint_->startTimer();
    dispatcher.on(BubbleEvent::REDRAW_CELL, this,
                  [this](rt::Event& event) { onRedrawCellsHandler(static_cast<BubbleEvent*>(&event)); });
    dispatcher.on(BubbleEvent::REDRAW_GROUND, this, &BubbleField::onRedrawGround);
    onRedrawCellsHandler(nullptr);
    const auto ring = rt::make<BubbleBallSelector>();
    BubbleBallSelector::setInstance(ring);
    add(ring);
    BubbleMain::getInstance()->dispatcher.on(BubbleEvent::ADD_MOVES, this, &BubbleField::onAddMovesOrTime);
    BubbleMain::getInstance()->dispatcher.on(BubbleEvent::ADD_TIME, this, &BubbleField::onAddMovesOrTime);
    on(FRAME, this, &BubbleField::playQueuedSounds);
}

// Plays the queued sounds, but not before the field is visible. At the start of the level, the field moves into the screen from
// above.
void BubbleField::playQueuedSounds() {
    if (toGlobal(cellAt(FIELD_SIZE / 2, FIELD_SIZE / 2).getZeroPoint()).y > 0) SoundManager::playPostSounds();
}

void BubbleField::addExtraValueHerbalField() {
    bool any = false;
    for (const auto& row : fieldCells_) {
        for (BubbleCell* cell : row) {
            if (!cell->isRich() || !countsForTargets(cell->ball())) continue;
            BaseBall& ball = *cell->ball();
            const int bonus =
                1 + roundHalfUp(2 * rt::gameplayRandom().fraction()); // 1, 2 or 3, with a probability of 25, 50 and 25 percent
            if (cell->isSnowCovered())
                ball.setExtraValuePermanent(ball.extraValuePermanent() + bonus);
            else
                ball.setExtraValue(ball.extraValue() + bonus);
            any = true;
        }
    }
    if (any) SoundManager::addPostSound(MSound::EXTRA_BONUS);
}

void BubbleField::resetExtraValues(const BubbleCombination& combination) {
    for (const auto& row : fieldCells_)
        for (BubbleCell* cell : row)
            if (cell->ball() && std::ranges::find(combination.cellCoordinates, cell->pos()) == combination.cellCoordinates.end())
                cell->ball()->setExtraValue(0);
}

BubbleField::Balls BubbleField::getBallsThoseWhoNeedExtraValue() {
    Balls found;
    for (const auto& row : fieldCells_)
        for (const BubbleCell* cell : row)
            if (!cell->isImmuneToExtraBonus() && countsForTargets(cell->ball())) found.push_back(cell->ball());
    return found;
}

BubbleField::Balls BubbleField::getExtraQuestElements() {
    Balls found;
    for (const auto& row : fieldCells_)
        for (const BubbleCell* cell : row)
            if (!cell->isFrozen() && countsForTargets(cell->ball()) && cell->ball()->isOfBaseType())
                found.push_back(cell->ball());
    return found;
}

void BubbleField::upgradeRandomVegetableToSuper(const std::vector<int>& types) {
    Balls candidates;
    for (const auto& row : fieldCells_) {
        for (const BubbleCell* cell : row) {
            const BallPtr& ball = cell->ball();
            if (!ball || cell->isFrozen() || !ball->isOfBaseType() || ball->isCherryBomb() || ball->isBug()) continue;
            if (types.empty() || std::ranges::find(types, ball->type) != types.end()) candidates.push_back(ball);
        }
    }
    if (candidates.empty()) return;
    candidates[std::size_t(rt::gameplayRandom().integerBelow(int(candidates.size())))]->doTransform(BallType::INHERIT,
                                                                                                    BaseBall::SUPERBOMB);
}

} // namespace hollyfen
