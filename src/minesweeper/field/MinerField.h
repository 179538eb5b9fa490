#pragma once

#include "minesweeper/field/BaseCell.h"

#include <deque>

namespace hollyfen {

// Implements the rules of the minesweeper mini-game. The player must not touch a mine, but open all cells around it. The mine
// then opens by itself without exploding. The player wins when all mines are open.
class MinerField : public rt::EventDispatcher {
public:
    using Cells = BaseCell::Cells;
    static constexpr int MAX_NEIGHBORS_BOMB = 5;

    // Creates a field with random mines. The player cannot open cells until `start` is called.
    explicit MinerField(rt::Sprite& elementContainer, int countBomb = 8, int fieldSize = 8);
    void start() { phase_ = Phase::Playing; }
    // `mines`: numbers of the cells with mines, counted row by row from 0. If the list is empty, the mines are placed at random.
    void restart(std::vector<int> mines = {});

    void touch(rt::Point point); // `x` is the cell's column and `y` is its row
    // Opens all cells for which `BaseCell::checkOpen` is true, updates the score, and checks whether the player has won.
    void onCellsChanged();
    bool tryToShowHint() const { return !isLockField(); }
    void showHint();
    // After touching a mine, the player can ask a friend for help to continue the game. Call this function when the player has
    // asked a friend.
    void continueAfterExplode();
    void explodeAll();

    // Returns true if the field is not locked and the booster would affect at least one cell. Does not use the booster.
    bool tryUseBoosters(rt::Point point, int booster);
    Cells getAffectedBoosterCells(int booster, rt::Point point);
    void startApplyBoosterAnimation(); // locks the field until the booster's effect has ended
    void applyBoosterWand(const Cells& cells);
    void applyBoosterLocust(const Cells& cells) { applyBoosterWand(cells); }
    void applyBoosterCat(const Cells& cells) { applyBoosterWand(cells); }
    void applyBoosterTambourin(const Cells& cells);

    void addStats(const char* key);
    rt::Value getResults(); // returns the report for the server and resets the counters of `addStats`
    // Returns the number of stars that jump out of a cell. Mines release their stars when the player wins, and other cells when
    // they open.
    int getCostCell(rt::Point point) const;

    BaseCell& cellAt(rt::Point point) { return cells_[indexOf(point)]; }
    bool isLockField() const { return phase_ != Phase::Playing; }
    bool isWin() const { return phase_ == Phase::Won; }
    int score() const { return score_; }
    int openedCell() const { return openedCell_; }
    int openedBomb() const { return openedBomb_; }
    int countToOpenBomb() const { return countBomb_ - openedBomb_; } // returns the number of mines that are still closed

private:
    enum class Phase { NotStarted, Playing, Booster, AskingForHelp, Lost, Won };

    void init(std::vector<int> mines);
    std::vector<int> chooseMinePlaces() const;
    // Returns false if a cell has more than MAX_NEIGHBORS_BOMB mines next to it.
    bool tryToPlaceMines(const std::vector<int>& mines);
    std::size_t indexOf(rt::Point point) const { return std::size_t(int(point.y) * size_ + int(point.x)); }
    Cells neighboursOf(const BaseCell& cell);
    Cells closedCells(const std::function<bool(const BaseCell&)>& wanted);
    void touchMine(BaseCell& mine);
    void letPlayerAskFriend(BaseCell& mine);
    void openSurroundedCells(); // opens mines and empty cells if all cells around them are open
    void recalculateScore();
    void openAllAndWin();
    void win();
    void resumeFrom(Phase phase);

    rt::Sprite& container_;
    const int countBomb_, size_;
    int coverType_;
    std::deque<BaseCell> cells_;                        // row by row
    std::unique_ptr<rt::CallbackOwner> gameTimerOwner_; // owns the timers of the current game
    Phase phase_ = Phase::NotStarted;
    rt::Value stats_ = rt::Value::record();
    int explosions_ = 0, score_ = 0, openedCell_ = 0, openedBomb_ = 0;
};

} // namespace hollyfen
