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
// `maxPieceTries` times, because in some cells every vegetable would complete a line.
constexpr int maxPieceTries = 100;

int roundHalfUp(double value) { return int(std::floor(value + 0.5)); }

bool countsForTargets(const BallPtr& ball) { return ball && levelTargets().checkElementForExtraValue(*ball); }

} // namespace

// Called when the field has been created. Fills it with the level's first pieces.
void BubbleField::startGame() {
    swampExpansionAllowed_ = false; // the swamp does not grow before the player's first move
    generatePermutation();
}

// Fills the field with random pieces. Repeats this until the player can make a move. A "permutation" is the result of one
// attempt.
void BubbleField::generatePermutation() {
    Log::i("Generate permutation :", generatePermutationTry_);
    generatePermutationTry_ = 0;
    bool isMovePossible = false;
    while (!isMovePossible && generatePermutationTry_ < maxPermutationTries) {
        ++generatePermutationTry_;
        isMovePossible = generateNewPermutation();
    }

    // If all attempts have failed, keep the last field. assurePossibleMoves() shuffles its pieces when the player begins.
    if (!isMovePossible) Log::e("Field generation failed !", generatePermutationTry_);

    finalizeStart(); // shows the field
}

// Fills the field with random pieces once. Returns true if the player can make a move.
bool BubbleField::generateNewPermutation() {
    // Forget the cherry bombs and ingredients of the previous attempt. The level limits their number.
    CherryBombBall::createdCount() = 0;
    if (gameData.hasIngredientGeneration()) gameData.getIngredientsManager()->reset();

    // The random pieces come after the other pieces and the key cells, because they depend on both.
    createFieldCells();          // also removes the old cells
    setPredefinedBallsOnField(); // the pieces that the level defines
    initKeyCells();              // the cells through which certain pieces enter or leave the field
    randomFillEmptyCells();
    initCherryBombsOnField(); // sets the countdowns of the cherry bombs

    // The hint consists of the pieces of a possible move. It is empty if no move is possible.
    return !moveHint_->getSuggestedComboCells().empty();
}

// Removes the cells and pieces of the previous attempt to fill the field.
void BubbleField::removeOldCells() {
    for (const auto& cell : cells_)
        if (cell->ball()) cell->ball()->dispose(); // otherwise, parts of baskets, cauldrons and pizzas would stay on the field
    layerKeyCells_->disposeChildren();             // the icons at the exits for ingredients
    cells_.clear();
    topCells_.clear();
    spawnBugCells_.clear();
    keyCellTypes_.clear();
}

// Creates all cells of the field, still without pieces.
void BubbleField::createFieldCells() {
    removeOldCells();
    for (std::size_t row = 0; row < FIELD_SIZE; ++row) {
        for (std::size_t column = 0; column < FIELD_SIZE; ++column) {
            // The level's two maps define the ground and the obstacle of each cell.
            BubbleCell& cell = *cells_.emplace_back(
                std::make_unique<BubbleCell>(gameData.groundMap[row][column], gameData.cellMap[row][column]));
            cell.setPos(int(column), int(row));
            fieldCells_[row][column] = &cell;

            // Remember for a quest that the level has mushrooms that still grow. Stage 5 is the last stage of a mushroom.
            const bool isGrowingMushroom = cell.isMushroom() && cell.getCellType() != CellType::MUSHROOM_5;
            if (isGrowingMushroom) BubbleMain::getInstance()->gameWithMushrooms = true;
        }
    }
    findTopCells();
}

// Stores the highest cell of each column in `topCells_`. Bugs start their attack there.
void BubbleField::findTopCells() {
    for (int column = 0; column < FIELD_SIZE; ++column) {
        for (int row = 0; row < FIELD_SIZE; ++row) {
            if (cellAt(column, row).isClosed()) continue; // the field has a hole in this place
            topCells_.push_back(&cellAt(column, row));
            break;
        }
    }
}

// Adds the pieces that the level defines for certain cells. All other cells get random pieces later. The player sees the pieces
// when the whole field is ready.
void BubbleField::setPredefinedBallsOnField() {
    if (!gameData.crysMap) return; // the level defines no pieces
    for (int row = 0; row < FIELD_SIZE; ++row) {
        for (int column = 0; column < FIELD_SIZE; ++column) {
            const int code = (*gameData.crysMap)[std::size_t(row)][std::size_t(column)];
            if (code == 0) continue; // this cell gets a random piece
            const BallPtr ball = addInvisibleBall(column, row, code);
            // A new bug skips its first turn. Make this bug one turn older, so that it acts after the player's first move.
            if (const auto bug = std::dynamic_pointer_cast<BugBall>(ball)) bug->levelUp();
        }
    }
}

bool BubbleField::hasAnyDropIngredientKey() const {
    return std::ranges::any_of(keyCellTypes_, KeyCellType::isAnyDropIngredientKeyType);
}

// Initializes the "key cells". Through these special cells, ingredients, vegetables or bugs enter the field, or ingredients leave
// it. An ingredient is a piece that the player must bring to the bottom of the field.
void BubbleField::initKeyCells() {
    Log::i("initKeyCells");

    // The level's map contains a code for each key cell, and 0 for all other cells.
    if (gameData.keyMap) {
        for (int column = 0; column < FIELD_SIZE; ++column) {
            for (int row = 0; row < FIELD_SIZE; ++row) {
                const int key = (*gameData.keyMap)[std::size_t(row)][std::size_t(column)];
                if (key == 0) continue;
                BubbleCell& cell = cellAt(column, row);
                cell.keyType = key;
                keyCellTypes_.insert(key);
                if (key == KeyCellType::COLLECT_INGREDIENTS) addKeyCellIcon(column, row); // marks the exit
                if (key == KeyCellType::SPAWN_BUG) spawnBugCells_.push_back(&cell);
            }
        }
    }

    // If the level defines no exits for its ingredients, they leave the field at the lowest cell of each column. Mark these
    // cells.
    const bool hasIngredients = gameData.type == Game::ON_INGRID;
    if (hasIngredients && !hasKeyCollectIngredients()) addIconsAtLowestCells();
}

// Called if the level defines no exits for its ingredients. They then leave the field at the lowest cell of each column. Draws an
// icon at each of these cells.
void BubbleField::addIconsAtLowestCells() {
    for (int column = 0; column < FIELD_SIZE; ++column) {
        for (int row = FIELD_SIZE - 1; row >= 0; --row) {
            if (cellAt(column, row).isClosed()) continue; // the field has a hole in this place
            addKeyCellIcon(column, row);
            break;
        }
    }
}

// Called when the level starts. Adds random pieces to all cells that can contain a piece and are still empty. The player sees
// the pieces only when the whole field is ready.
void BubbleField::randomFillEmptyCells() {
    Log::i("randomFillEmptyCells");
    for (int row = 0; row < FIELD_SIZE; ++row) {
        for (int column = 0; column < FIELD_SIZE; ++column) {
            const BubbleCell& cell = cellAt(column, row);
            if (cell.isClosed() || cell.isBlocked() || cell.isCloud() || cell.ball()) continue;

            // Choose a random piece. If it would complete a line of three, choose again.
            int code = getRandBallType(cell);
            for (int i = 0; i < maxPieceTries && hasAdjacentOfSameColor(column, row, code); ++i) code = getRandBallType(cell);
            if (code != 0) addInvisibleBall(column, row, code); // 0: the level defines no random pieces
        }
    }
}

// Returns true if a new piece in this cell would complete a line of three. Then the caller chooses another piece. `code`: the
// kind of the new piece.
bool BubbleField::hasAdjacentOfSameColor(int column, int row, int code) const {
    // Always accept an ingredient. It cannot be matched, and the level needs it.
    if (PieceInfo::hasTrait(code, PieceInfo::INGREDIENT)) return false;

    // matches() checks one cell: is there a piece of the same type, `dx` columns to the right and `dy` rows down?
    const int type = BallPrimeType::fromPrime(code).type; // for example, a tomato with a bug also matches plain tomatoes
    const auto matches = [&](int dx, int dy) {
        const BubblePosition at{column + dx, row + dy};
        if (!at.isValid()) return false;
        const BallPtr& ball = getCellByPosition(at).ball();
        return ball && ball->type == type;
    };

    // The new piece can be at the end of the line or in its middle.
    const auto matchTwo = [&](int dx, int dy) { return matches(dx, dy) && matches(2 * dx, 2 * dy); };
    const bool isEndOfLine = matchTwo(1, 0) || matchTwo(-1, 0) || matchTwo(0, 1) || matchTwo(0, -1);
    const bool isMiddleOfLine = (matches(0, -1) && matches(0, 1)) || (matches(-1, 0) && matches(1, 0));
    return isEndOfLine || isMiddleOfLine;
}

// Chooses a random new piece for this cell. Returns the code of the piece; 0: the level defines no random pieces.
int BubbleField::getRandBallType(const BubbleCell& cell) {
    // An ingredient is a piece that the player must bring to the bottom of the field. In some levels, ingredients enter the field
    // only through special cells, called "drop ingredient keys". In all other levels, they can enter through any cell.
    const bool canReceiveIngredient = !hasAnyDropIngredientKey() || KeyCellType::isAnyDropIngredientKeyType(cell.keyType);

    // If the level needs a new ingredient now, choose it.
    if (gameData.hasIngredientGeneration() && canReceiveIngredient) {
        const int ingredient = gameData.getIngredientsManager()->getCertainTypeOfIngredientToAdd(cell.keyType);
        if (ingredient != 0) return ingredient;
    }

    // Otherwise, choose another piece, usually a vegetable.
    return getRandomChanceFromElementsEnabled();
}

// Returns the code of a random piece; 0: no piece has been possible so far. The level has a list of the possible pieces, and
// each piece has a weight. A piece with twice the weight is chosen twice as often.
int BubbleField::getRandomChanceFromElementsEnabled() {
    // Take the list of the level. If there are already enough cherry bombs, remove them from the list.
    auto chances = gameData.elementsChances;
    const bool canAddCherryBomb = CherryBombBall::createdCount() < gameData.cherryBombsMax;
    if (!canAddCherryBomb)
        std::erase_if(chances, [](const LevelData::PieceChance& chance) { return BallType::isCherryBombType(chance.pieceCode); });

    // Draw a random number between 0 and the sum of all weights.
    double totalWeight = 0;
    for (const LevelData::PieceChance& chance : chances) totalWeight += chance.weight;
    const double drawnWeight = rt::gameplayRandom().fraction() * totalWeight;

    // Find the piece to which this number belongs. For example, if the first piece has the weight 3 and the second piece has the
    // weight 1, the numbers up to 3 belong to the first piece, and the numbers from 3 to 4 belong to the second piece.
    double weightSoFar = 0;
    for (const LevelData::PieceChance& chance : chances) {
        weightSoFar += chance.weight;
        if (weightSoFar < drawnWeight) continue;
        lastRandomType_ = chance.pieceCode;
        return chance.pieceCode;
    }
    return lastRandomType_; // the list is empty, so choose the same piece as last time
}

// Creates a piece, but does not add it to the field. `type` and `subtype` describe the piece. For example, a tomato can be a
// plain tomato or a cherry bomb. If `subtype` is omitted, `type` is a code that describes both.
BallPtr BubbleField::createBall(int type, int subtype) {
    const int code = BallPrimeType::fromComplex(type, subtype).pieceCode; // describes the type and the subtype
    BallPtr ball = BallCreator::createBall(code);

    // Count the new cherry bombs and ingredients, because the level limits their number.
    if (const auto bomb = std::dynamic_pointer_cast<CherryBombBall>(ball)) {
        bomb->setCountdownTime(gameData.cherryBombTime); // the number of moves until the bomb explodes
        ++CherryBombBall::createdCount();
    }
    if (ball->isIngredient() && gameData.hasIngredientGeneration())
        gameData.getIngredientsManager()->addIngredientCreated(ball->type);
    return ball;
}

void BubbleField::placeBallAtCell(const BallPtr& ball, int column, int row) {
    ball->setPosition(BaseBall::SIZE * column, BaseBall::SIZE * row);
    ball->setPos(column, row);
    ball->setMouseDownCallback(
        [this](BaseBall& pressed, bool swiped, int dirX, int dirY) { click(pressed, swiped, dirX, dirY); });
    const BallPtr oldBall = getBallByPosition(column, row);
    if (oldBall && oldBall != ball) oldBall->dispose();
}

void BubbleField::setBallToField(const BallPtr& ball, int column, int row) {
    const BallPtr oldBall = getBallByPosition(column, row);
    const bool replacesVisibleBall = oldBall && oldBall != ball && oldBall->parent() == this;
    // By default, add the piece behind the layer that contains the clouds, because pieces fall behind clouds.
    const int depth = replacesVisibleBall ? indexOf(*oldBall) : indexOf(getForegroundCellsLayer());
    placeBallAtCell(ball, column, row); // disposes the old piece
    addAt(ball, depth);
}

BallPtr BubbleField::addBall(int column, int row, int type, int subtype) {
    const BallPtr ball = createBall(type, subtype);
    setBallToField(ball, column, row);
    storeNewBall(ball, column, row);
    return ball;
}

// Creates one of the level's first pieces. displayBallsOnField() shows these pieces when the whole field has been filled.
BallPtr BubbleField::addInvisibleBall(int column, int row, int code) {
    const BallPtr ball = createBall(code);
    placeBallAtCell(ball, column, row);
    storeNewBall(ball, column, row);
    return ball;
}

void BubbleField::storeNewBall(const BallPtr& ball, int column, int row) {
    bindBallToCell(column, row, ball);
    const auto storage = std::dynamic_pointer_cast<StorageBall>(ball);
    if (storage) setupStorageBall(*storage);
}

void BubbleField::displayBall(BubbleCell& cell) {
    if (cell.ball() && !cell.ball()->parent()) add(cell.ball());
}

void BubbleField::displayBallsOnField() { // lower rows are drawn in front of upper rows
    for (const auto& row : fieldCells_)
        for (BubbleCell* cell : row) displayBall(*cell);
}

// Called at the start of the level, when all cells have been filled. Shows the field.
void BubbleField::finalizeStart() {
    displayBallsOnField();
    moveHint_->startTimer(); // if the player does nothing for some seconds, a hint shows a possible move

    // Draw the ground and the obstacles of all cells. From now on, draw a cell again whenever it has changed.
    dispatcher.on(BubbleEvent::REDRAW_CELL, this, &BubbleField::onRedrawCellsHandler);
    dispatcher.on(BubbleEvent::REDRAW_GROUND, this, &BubbleField::onRedrawGround);
    drawAllCells();

    // Create the ring that appears around the selected piece.
    const auto ring = rt::make<BubbleBallSelector>();
    BubbleBallSelector::setInstance(ring);
    add(ring);

    // When the level has ended, the player can get more moves or more time. The level then continues.
    BubbleMain::getInstance()->dispatcher.on(BubbleEvent::ADD_MOVES, this, &BubbleField::onAddMovesOrTime);
    BubbleMain::getInstance()->dispatcher.on(BubbleEvent::ADD_TIME, this, &BubbleField::onAddMovesOrTime);

    on(FRAME, this, &BubbleField::playQueuedSounds);
}

// Plays the queued sounds, but not before the field is visible. At the start of the level, the field moves into the screen from
// above.
void BubbleField::playQueuedSounds() {
    if (toGlobal(cellAt(FIELD_SIZE / 2, FIELD_SIZE / 2).getZeroPoint()).y > 0) SoundManager::playPostSounds();
}

// Called after each move of the player. Rich soil raises the extra value of the pieces on it. A piece with an extra value counts
// as several pieces when it is collected.
void BubbleField::addExtraValueHerbalField() {
    bool anyExtraValue = false;
    for (const auto& row : fieldCells_) {
        for (BubbleCell* cell : row) {
            // Only pieces that the player must collect in this level can have an extra value.
            if (!cell->isRich() || !countsForTargets(cell->ball())) continue;

            // Add 1, 2 or 3, with a probability of 25, 50 and 25 percent.
            const int bonus = 1 + roundHalfUp(2 * rt::gameplayRandom().fraction());
            raisePieceValue(*cell, bonus);
            anyExtraValue = true;
        }
    }
    if (anyExtraValue) SoundManager::addPostSound(MSound::EXTRA_BONUS);
}

// Raises the extra value of the cell's piece. The next match takes the extra value away from all other pieces. But a piece under
// snow cannot be matched for a few moves, so it keeps its extra value.
void BubbleField::raisePieceValue(BubbleCell& cell, int bonus) {
    BaseBall& ball = *cell.ball();
    if (cell.isSnowCovered())
        ball.setExtraValuePermanent(ball.extraValuePermanent() + bonus);
    else
        ball.setExtraValue(ball.extraValue() + bonus);
}

// The first match of a turn takes the extra value away from all pieces that are not part of this match.
void BubbleField::resetExtraValues(const BubbleCombination& combination) {
    const auto isPartOfMatch = [&](const BubbleCell& cell) {
        return std::ranges::find(combination.cellCoordinates, cell.pos()) != combination.cellCoordinates.end();
    };
    for (const auto& row : fieldCells_)
        for (const BubbleCell* cell : row)
            if (cell->ball() && !isPartOfMatch(*cell)) cell->ball()->setExtraValue(0);
}

// Returns all targets of the level whose value the booster "plus one" can raise.
BubbleField::Balls BubbleField::getBallsThoseWhoNeedExtraValue() {
    Balls found;
    for (const auto& row : fieldCells_)
        for (const BubbleCell* cell : row)
            if (!cell->isImmuneToExtraBonus() && countsForTargets(cell->ball())) found.push_back(cell->ball());
    return found;
}

// Returns the targets whose value the bonus round can raise: only vegetables, and none that are frozen.
BubbleField::Balls BubbleField::getExtraQuestElements() {
    Balls found;
    for (const auto& row : fieldCells_)
        for (const BubbleCell* cell : row)
            if (!cell->isFrozen() && countsForTargets(cell->ball()) && cell->ball()->isOfBaseType())
                found.push_back(cell->ball());
    return found;
}

// Turns a random vegetable on the field into a super vegetable, which is a kind of bomb. `types`: the vegetables that can be
// chosen, for example only tomatoes. An empty list allows all vegetables.
void BubbleField::upgradeRandomVegetableToSuper(const std::vector<int>& types) {
    // Make a list of all suitable vegetables.
    Balls candidates;
    for (const auto& row : fieldCells_) {
        for (const BubbleCell* cell : row) {
            const BallPtr& ball = cell->ball();
            if (!ball || cell->isFrozen() || !ball->isOfBaseType() || ball->isCherryBomb() || ball->isBug()) continue;
            const bool isAllowedType = types.empty() || std::ranges::find(types, ball->type) != types.end();
            if (isAllowedType) candidates.push_back(ball);
        }
    }
    if (candidates.empty()) return;

    // Choose one of them.
    const auto chosen = std::size_t(rt::gameplayRandom().integerBelow(int(candidates.size())));
    candidates[chosen]->doTransform(BaseBall::SUPERBOMB);
}

} // namespace hollyfen
