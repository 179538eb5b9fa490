#pragma once

#include "minesweeper/dialogs/PlayOfferDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Shows the rules of the minesweeper mini-game. The window's Play button starts or continues a game, or opens the lobby.
class MinerRules : public SingleDialog<MinerRules, PlayOfferDialog> {
public:
    static constexpr int BEFORE_LOBBY = -1;
    // `difficulty`: the difficulty of the game that the Play button starts. BEFORE_LOBBY: the Play button opens the lobby.
    static void showBeforeStart(int difficulty);
    static void showInGame() { showBeforeStart(IN_GAME); }
    // Must be called when the tournament has ended. Closes the window, unless it was opened during a game.
    static void closeAtTournamentEnd();

protected:
    std::string parseUIClass() const override { return byOrientation("MinesRulesDialog", "MinesRulesDialogLand"); }
    void fillLayout() override;
    bool isFree() const override { return wasOpenedInGame() || PlayOfferDialog::isFree(); }
    bool needsNetwork() const override { return startsGame(); }
    void play() override { startsGame() ? requestGameStart(difficultyToStart_) : hide(); }
    void onHideCompleteHandler() override;

private:
    void returnToMap();

    static constexpr int IN_GAME = -2;
    bool wasOpenedInGame() const { return difficultyToStart_ == IN_GAME; }
    bool startsGame() const { return difficultyToStart_ >= 0; } // true if the Play button starts a game

    int difficultyToStart_ = BEFORE_LOBBY; // a difficulty, BEFORE_LOBBY or IN_GAME
};

} // namespace hollyfen
