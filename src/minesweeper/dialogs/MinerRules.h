#pragma once

#include "minesweeper/dialogs/MinesweeperDialogBase.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Shows the rules of the minesweeper mini-game. The window's Play button starts or continues a game, or opens the lobby.
class MinerRules : public SingletonDialog<MinerRules, MinesweeperDialogBase> {
public:
    static constexpr int NO_DIFFICULTY_YET = -1;
    // `difficulty`: the difficulty of the game that the Play button starts. NO_DIFFICULTY_YET: the Play button opens the lobby.
    static void showBeforeStart(int difficulty);
    static void showInGame() { showBeforeStart(GAME_ALREADY_RUNNING); }
    // Must be called when the tournament has ended. Closes the window, unless it was opened during a game.
    static void closeAtTournamentEnd();

protected:
    std::string parseUIClass() const override { return byOrientation("MinesRulesDialog", "MinesRulesDialogLand"); }
    void fillLayout() override;
    bool isFree() const override { return wasOpenedInGame() || MinesweeperDialogBase::isFree(); }
    bool needsNetwork() const override { return startsGame(); }
    void play() override { startsGame() ? requestGameStart(difficultyToStart_) : hide(); }
    void onHideCompleteHandler() override;

private:
    void returnToMap();

    static constexpr int GAME_ALREADY_RUNNING = -2;
    bool wasOpenedInGame() const { return difficultyToStart_ == GAME_ALREADY_RUNNING; }
    bool startsGame() const { return difficultyToStart_ >= 0; } // true if the Play button starts a game

    int difficultyToStart_ = NO_DIFFICULTY_YET; // a difficulty, NO_DIFFICULTY_YET or GAME_ALREADY_RUNNING
};

} // namespace hollyfen
