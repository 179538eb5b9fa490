#pragma once

#include "minesweeper/field/BaseCell.h"

#include <deque>

namespace hollyfen {

// The rules of the mini-game: covered cells hide mines, and the game is won when all are open. The player marks nothing; a mine
// is found when the field opens it by itself, or a hint or a booster does. It sends `SapperEvent`s, and its timers end with each
// game. Points are column and row.
class MinerField : public rt::Dispatcher {
public:
    using Cells = BaseCell::List;
    static constexpr int MAX_NEIGHBORS_BOMB = 5;

    explicit MinerField(rt::Sprite& elementContainer, int countBomb = 8, int fieldSize = 8); // locked until `start`
    void start() { phase_ = Phase::Playing; }
    void restart(std::vector<int> mines = {}); // their places, counted row by row; none: drawn anew

    void touch(rt::Point point);
    void update(); // opens what has become certain, counts, and declares the win
    bool tryToShowHint() const { return !isLockField(); }
    void showHint();
    void continueAfterExplode(); // a friend has helped
    void explodeAll();

    bool tryUseBoosters(rt::Point point, int booster); // the field is free, and the booster has something to act on
    Cells getAffectedBoosterCells(int booster, rt::Point point);
    void startApplyBoosterAnimation(); // locks the field until one of the effects is through
    void applyBoosterWand(const Cells& cells);
    void applyBoosterLocust(const Cells& cells) { applyBoosterWand(cells); }
    void applyBoosterCat(const Cells& cells) { applyBoosterWand(cells); }
    void applyBoosterTambourin(const Cells& cells);

    void addStats(const char* key);
    rt::Value getResults();                 // empties the counters
    int getCostCell(rt::Point point) const; // stars that it releases now

    BaseCell& cellAt(rt::Point point) { return cells_[indexOf(point)]; }
    bool isLockField() const { return phase_ != Phase::Playing; }
    bool isWin() const { return phase_ == Phase::Won; }
    int score() const { return score_; }
    int openedCell() const { return openedCell_; }
    int openedBomb() const { return openedBomb_; }
    int countToOpenBomb() const { return countBomb_ - openedBomb_; }

private:
    enum class Phase { Waiting, Playing, Booster, Help, Lost, Won };

    void init(std::vector<int> mines);
    std::vector<int> drawMines() const;
    bool layMines(const std::vector<int>& mines); // false: a cell touches too many
    std::size_t indexOf(rt::Point point) const { return std::size_t(int(point.y) * size_ + int(point.x)); }
    Cells neighboursOf(const BaseCell& cell);
    Cells closedCells(const std::function<bool(const BaseCell&)>& wanted);
    void touchMine(BaseCell& mine);
    void count();
    void win();
    void unlockFrom(Phase phase);

    rt::Sprite& container_;
    const int countBomb_, size_;
    int coverType_;
    std::deque<BaseCell> cells_;      // row by row
    std::unique_ptr<rt::Owner> game_; // of the timers
    Phase phase_ = Phase::Waiting;
    rt::Value stats_ = rt::Value::record();
    int explosions_ = 0, score_ = 0, openedCell_ = 0, openedBomb_ = 0;
};

} // namespace hollyfen
