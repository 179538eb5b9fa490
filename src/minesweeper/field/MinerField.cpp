#include "minesweeper/field/MinerField.h"

#include "base/log/Log.h"
#include "minesweeper/MinerManager.h"
#include "minesweeper/MinesweeperManager.h"
#include "minesweeper/boosters/BoosterIds.h"
#include "minesweeper/field/CellView.h"
#include "minesweeper/field/SapperEvent.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

namespace {

struct Step {
    int x, y;
};
constexpr Step AROUND_COORD[] = {{-1, 0}, {0, -1}, {1, 0}, {0, 1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};

// The first ten open cells without a mine bring one star each, the next ten cells two stars each, and so on, up to five stars.
constexpr int cellsPerExtraStar = 10, maxStarsPerCell = 5, starsPerMine = 3;
constexpr std::size_t cellsPerTambourineBooster = 10, cellsPerCatBooster = 8;
constexpr int explosionInterval = 250, delayAfterExplosions = 1200, delayAfterHint = 200; // milliseconds

// Returns the number of stars for the n-th cell without a mine that the player opens. Ignores the limit `maxStarsPerCell`.
int starsOfNthCell(int n) { return (n + cellsPerExtraStar - 1) / cellsPerExtraStar; }

// Chooses `wanted` different cells at random, or all cells if there are fewer.
MinerField::Cells chooseRandomCells(const MinerField::Cells& candidates, std::size_t wanted) {
    MinerField::Cells drawn;
    while (drawn.size() < std::min(wanted, candidates.size())) {
        // Choose a cell. The random number is rounded, as elsewhere in the game. So the first and the last cell are only half as
        // likely as the others.
        const auto index = std::lround(rt::gameplayRandom().fraction() * double(candidates.size() - 1));
        BaseCell* const cell = candidates[std::size_t(index)];

        // If this cell was already chosen, try again.
        const bool isNew = std::ranges::find(drawn, cell) == drawn.end();
        if (isNew) drawn.push_back(cell);
    }
    return drawn;
}

} // namespace

// -- a new field

MinerField::MinerField(rt::Sprite& elementContainer, int countBomb, int fieldSize)
    : container_(elementContainer), countBomb_(countBomb), size_(fieldSize), coverType_(rt::visualRandom().integerBelow(2)) {
    init({});
}

void MinerField::restart(std::vector<int> mines) {
    coverType_ = 1 - coverType_; // switches between reeds and leaves
    init(std::move(mines));
    start();
    dispatch(SapperEvent::UPDATE);
}

// Creates the field for a new game of minesweeper. `mines`: the numbers of the cells with mines, counted row by row from 0. If
// the list is empty, the mines are placed at random.
void MinerField::init(std::vector<int> mines) {
    // Forget the previous game.
    gameTimerOwner_ = std::make_unique<rt::CallbackOwner>(); // cancels the timers of the previous game
    explosions_ = score_ = openedCell_ = openedBomb_ = 0;
    cells_.clear();

    // Create the cells.
    for (int place = 0; place < size_ * size_; ++place) cells_.emplace_back(*this, place % size_, place / size_);

    // Place the mines. If too many mines are next to the same cell, choose other places and try again.
    if (mines.empty()) mines = chooseMinePlaces();
    while (!tryToPlaceMines(mines)) {
        mines = chooseMinePlaces();
        for (std::size_t i = 0; i < mines.size(); ++i)
            Log::i("[MINER FIELD]: " + std::to_string(mines[i] % size_) + "," + std::to_string(mines[i] / size_),
                   "set to Bomb, total bombs", i + 1);
    }

    // Show the cells.
    for (BaseCell& cell : cells_) cell.createView(container_, coverType_);
}

// Chooses random cells for the mines of a new game. Returns the numbers of these cells, counted row by row from 0.
std::vector<int> MinerField::chooseMinePlaces() const {
    std::vector<int> mines;
    while (int(mines.size()) < countBomb_) {
        const int place = rt::gameplayRandom().integerBelow(size_ * size_); // the field has `size_` rows and `size_` columns
        const bool isFree = std::ranges::find(mines, place) == mines.end();
        if (isFree) mines.push_back(place);
    }
    return mines;
}

// Places the mines on the field. Returns false if more than five mines are next to the same cell. The caller then tries other
// places. `mines`: the numbers of the cells with mines, counted row by row from 0.
bool MinerField::tryToPlaceMines(const std::vector<int>& mines) {
    // Tell each cell whether it contains a mine.
    for (BaseCell& cell : cells_) cell.resetToState(std::ranges::find(mines, cell.y * size_ + cell.x) != mines.end());

    // Tell each cell its neighbours. setNeighborhoodCells() also returns how many of these neighbours contain a mine.
    int mostMinesNextToCell = 0;
    for (BaseCell& cell : cells_) {
        const int minesNextToCell = cell.setNeighborhoodCells(neighboursOf(cell));
        mostMinesNextToCell = std::max(mostMinesNextToCell, minesNextToCell);
    }
    return mostMinesNextToCell <= MAX_NEIGHBORS_BOMB;
}

MinerField::Cells MinerField::neighboursOf(const BaseCell& cell) {
    Cells neighbours;
    for (const Step step : AROUND_COORD) {
        const int x = cell.x + step.x, y = cell.y + step.y;
        if (x >= 0 && y >= 0 && x < size_ && y < size_) neighbours.push_back(&cellAt({double(x), double(y)}));
    }
    return neighbours;
}

MinerField::Cells MinerField::closedCells(const std::function<bool(const BaseCell&)>& wanted) {
    Cells found;
    for (BaseCell& cell : cells_)
        if (cell.isClose() && wanted(cell)) found.push_back(&cell);
    return found;
}

// -- the player's moves

void MinerField::touch(rt::Point point) {
    BaseCell& cell = cellAt(point);
    if (isLockField() || cell.isOpen()) return;
    addStats(MinerEngineStatsEvent::CLICKS);
    cell.isBomb() ? touchMine(cell) : cell.open();
}

// Called when the player has touched a mine. The game is lost, unless the player can ask a friend for help.
void MinerField::touchMine(BaseCell& mine) {
    ++explosions_;
    const int closedMineCount = countToOpenBomb(); // including this mine
    Log::add("[MinerField] touch :: explosions", explosions_, "mines left", closedMineCount);

    // The player can ask a friend only once in each game, and not after touching the last mine.
    const bool isFirstExplosion = explosions_ == 1, isLastMine = closedMineCount <= 1;
    const bool canAskFriend = isFirstExplosion && !isLastMine && MinerManager::canAskForHelp();
    if (canAskFriend) {
        letPlayerAskFriend(mine);
    } else {
        mine.view().explode();
        explodeAll(); // the game is lost
    }
}

// Called when the player has touched a mine, but can ask a friend for help. Opens the mine without an explosion, and stops the
// game until the player has decided.
void MinerField::letPlayerAskFriend(BaseCell& mine) {
    mine.openWithoutCascade();
    if (isWin()) return; // in this game, the player wins as soon as all mines are open

    phase_ = Phase::AskingForHelp;
    dispatch(SapperEvent::FIRST_EXPLOSION); // MinesweeperScreen then opens the window in which the player can ask a friend
}

void MinerField::continueAfterExplode() {
    resumeFrom(Phase::AskingForHelp);
    onCellsChanged();
}

// Called when the player has lost the minesweeper mini-game. Lets all mines explode one after the other.
void MinerField::explodeAll() {
    if (phase_ == Phase::Lost || phase_ == Phase::Won) return; // the game has already ended
    phase_ = Phase::Lost;

    // Each mine explodes a quarter of a second after the previous one.
    int delay = 0; // milliseconds from now
    for (BaseCell& cell : cells_) {
        if (!cell.isBomb()) continue;
        delay += explosionInterval;
        rt::timers().afterMilliseconds(delay, gameTimerOwner_.get(), [&cell] { cell.view().explode(); });
    }

    // After the last explosion, tell the screen of the mini-game that the game is over.
    rt::timers().afterMilliseconds(delay + delayAfterExplosions, gameTimerOwner_.get(),
                                   [this] { dispatch(SapperEvent::EXPLOSION); });
}

void MinerField::showHint() {
    if (phase_ == Phase::Lost) return;
    constexpr std::size_t minesPerHint = 1;
    for (BaseCell* const mine : chooseRandomCells(closedCells(&BaseCell::isBomb), minesPerHint)) mine->openWithoutCascade();
    rt::timers().afterMilliseconds(delayAfterHint, gameTimerOwner_.get(), [this] { dispatch(SapperEvent::UNLOCK_BUTTONS); });
}

void MinerField::resumeFrom(Phase phase) {
    if (phase_ != phase) return; // the game has already ended
    phase_ = Phase::Playing;
    dispatch(SapperEvent::UNLOCK_BUTTONS);
}

// -- score and result

// Called after each change of the field. A mine opens by itself, without exploding, when the player has opened all cells around
// it. The player wins when all mines are open.
void MinerField::onCellsChanged() {
    if (isWin()) return;

    // When the player touches a mine, the game stops. Cells that are just opening still change the score, but they must not win
    // the game.
    const bool isStoppedByMine = phase_ == Phase::AskingForHelp || phase_ == Phase::Lost;

    // Open the mines that are now surrounded by open cells, and update the score.
    if (!isStoppedByMine) openSurroundedCells();
    recalculateScore();

    // The player wins when no closed mine is left.
    const bool areAllMinesOpen = countToOpenBomb() == 0;
    if (areAllMinesOpen && !isStoppedByMine) openAllAndWin();

    dispatch(SapperEvent::UPDATE); // the screen shows the new score and the number of closed mines
}

// Opens the mines and empty cells that are surrounded by open cells. Each cell that opens calls onCellsChanged().
void MinerField::openSurroundedCells() {
    for (BaseCell& cell : cells_)
        if (cell.checkOpen()) cell.open();
}

// Opens the remaining cells. Each openWithoutCascade() calls onCellsChanged(), so an inner call may already have won the game at
// the end.
void MinerField::openAllAndWin() {
    for (BaseCell& cell : cells_) cell.openWithoutCascade();
    if (!isWin()) win();
}

// Called after each change of the field. Counts the open cells, and calculates the player's score from them. In this game, a mine
// opens by itself, without an explosion, when the player has opened all cells around it.
void MinerField::recalculateScore() {
    if (isWin()) return; // win() has already set the final score

    // Count the open cells, and the mines among them.
    openedCell_ = openedBomb_ = 0;
    for (const BaseCell& cell : cells_) {
        if (!cell.isOpen()) continue;
        ++openedCell_;
        if (cell.isBomb()) ++openedBomb_;
    }

    // The mines bring points at the end of the game, when all of them are open.
    const bool areAllMinesOpen = countToOpenBomb() == 0;
    score_ = areAllMinesOpen ? openedBomb_ * MinesweeperManager::getCostBomb() : 0;

    // The first ten cells without a mine bring one star each, the next ten cells two stars each, up to five stars. A star brings
    // 10 points. For example, 12 cells bring 10 * 10 + 2 * 20 = 140 points.
    const int openSafeCells = openedCell_ - openedBomb_;
    for (int n = 1; n <= openSafeCells; ++n)
        score_ += MinesweeperManager::COST_STAR * std::min(starsOfNthCell(n), maxStarsPerCell);
}

void MinerField::win() {
    phase_ = Phase::Won;
    score_ = MinesweeperManager::getCountStars(MinesweeperManager::getComplexity());
    for (BaseCell& cell : cells_)
        if (cell.isBomb()) cell.view().showBomb();
    dispatch(SapperEvent::WIN);
}

// Returns the number of stars that jump out of a cell.
int MinerField::getCostCell(rt::Point point) const {
    if (isWin() && cells_[indexOf(point)].isBomb()) return starsPerMine;
    const int openSafeCells = openedCell_ - openedBomb_;
    return std::max(1, starsOfNthCell(openSafeCells));
}

void MinerField::addStats(const char* key) { stats_.set(key, stats_[std::string_view(key)].integer() + 1); }

// Called at the end of a minesweeper game. Returns the report for the server: the difficulty, the score and some statistics.
// `miner_type` says whether the list of the best players contains photos.
rt::Value MinerField::getResults() {
    const int difficultyOnServer = MinesweeperManager::getComplexity() + 1; // the server counts the difficulties from 1
    rt::Value results =
        rt::Value::record({{"type", difficultyOnServer}, {"stars", score_}, {"miner_type", MinerManager::miner_type}});

    // Add the statistics, for example how often the player has used a booster. The next game counts from 0 again.
    for (const auto& [key, times] : stats_.members()) results.set(key, times);
    stats_.clear();
    return results;
}

// -- boosters

bool MinerField::tryUseBoosters(rt::Point point, int booster) {
    return !isLockField() && !getAffectedBoosterCells(booster, point).empty();
}

// Returns the closed cells that a booster affects. Boosters help the player to open cells without touching a mine. `point` is the
// cell that the player has selected: `x` is its column, and `y` is its row.
MinerField::Cells MinerField::getAffectedBoosterCells(int booster, rt::Point point) {
    // Each of these functions tells whether a booster can affect a cell. A cell has a number if mines are next to it.
    const auto isSelected = [&](const BaseCell& cell) { return &cell == &cellAt(point); };
    const auto isInSelectedRow = [&](const BaseCell& cell) { return cell.y == int(point.y); };
    const auto hasNumber = [](const BaseCell& cell) { return !cell.isBomb() && cell.countBomb() > 0; };
    const auto hasMineOrNumber = [](const BaseCell& cell) { return cell.isBomb() || cell.countBomb() > 0; };

    // The magic wand and the locust affect the selected cell or its row. The cat and the tambourine choose random cells.
    switch (booster) {
    case magicWandBooster: return closedCells(isSelected);
    case locustBooster: return closedCells(isInSelectedRow);
    case catBooster: return chooseRandomCells(closedCells(hasNumber), cellsPerCatBooster);
    case tambourineBooster: return chooseRandomCells(closedCells(hasMineOrNumber), cellsPerTambourineBooster);
    default: return {};
    }
}

void MinerField::startApplyBoosterAnimation() {
    if (phase_ == Phase::Playing) phase_ = Phase::Booster;
}

void MinerField::applyBoosterWand(const Cells& cells) {
    for (BaseCell* const cell : cells) cell->isBomb() ? cell->openWithoutCascade() : cell->open();
    resumeFrom(Phase::Booster);
}

// Called when the player has used the tambourine. This booster shows for a moment what is below the covers of `cells`. Then it
// opens the mines among them, without an explosion.
void MinerField::applyBoosterTambourin(const Cells& cells) {
    startApplyBoosterAnimation(); // until the end, the player cannot open cells

    // Make the covers transparent for a moment.
    for (BaseCell* const cell : cells) cell->view().showHint();

    // When the covers are visible again, open the mines. The other cells stay closed.
    rt::timers().afterMilliseconds(1000 * CellView::TIME_SHOW_HINT, gameTimerOwner_.get(), [this, cells] {
        for (BaseCell* const cell : cells) {
            if (cell->isOpen()) continue;
            if (cell->isBomb())
                cell->openWithoutCascade();
            else
                cell->updateView(); // removes the number that showHint() has added
        }
        resumeFrom(Phase::Booster); // the player can open cells again
    });
}

} // namespace hollyfen
