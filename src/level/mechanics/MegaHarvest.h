#pragma once

#include "level/LevelState.h"
#include "level/field/BubbleActionVO.h"

#include <vector>

namespace hollyfen {

// The bonus round, which starts when the targets of the level are met. It turns the remaining moves or time into bombs and
// points. Its states are:
// - not started
// - announced: a panel tells the player that the bonus round begins
// - active: the panel has disappeared. Batches of bombs are created and explode, until no moves are left
class MegaHarvest : public LevelPart {
public:
    static constexpr int SECONDS_FOR_BOMB = 5;
    enum Mode { MODE_ADD_EXTRABONUSES = 1, MODE_ADD_BOMBS = 2 };
    static MegaHarvest& getInstance() { return levelPart<MegaHarvest>(); }
    bool isAllowed() const; // true from level 2 on, and for two test groups of players also in level 1
    static bool isActive() { return getInstance().megaHarvester; }
    void startOrContinue(); // starts the bonus round or the next batch of bombs; does nothing while a batch is being created

    bool megaHarvester = false; // true if the bonus round has been announced and the announcement has disappeared
    // With MODE_ADD_EXTRABONUSES, startOrContinue() only raises the value of some pieces. The player keeps all moves and goes on
    // playing. No level uses this mode.
    Mode harvestMode = MODE_ADD_BOMBS;

private:
    void announce();
    void runNextStep();
    void addBombsOrEndLevel(int count);
    void plantBomb();
    void convertRemainingMovesOrTimeToScore();
    void convertNextMoveOrTimeToScore();
    void raisePieceValues();
    void raiseNextPieceValue();
    void finishRaisingPieceValues();

    bool isBonusRoundAnnounced_ = false;
    bool isStepRunning_ = false; // true while pieces, moves or seconds are changed one after another
    // The pieces that will become bombs. With MODE_ADD_EXTRABONUSES, the pieces that will count as one more piece when they are
    // collected. The last piece in this list is changed first.
    std::vector<BallPtr> piecesToChange_;
    int remainingMoves_ = 0;
};

} // namespace hollyfen
