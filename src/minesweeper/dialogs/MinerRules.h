#pragma once

#include "minesweeper/dialogs/PlayOfferDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Shows the rules of the mini-game in eight pictures. Before a game, the window leads to the lobby or starts the game. During a
// game, the player can only close the window and continue.
class MinerRules : public SingleDialog<MinerRules, PlayOfferDialog> {
public:
    static constexpr int BEFORE_LOBBY = -1;
    // `difficulty`: of the game that the Play button starts, or BEFORE_LOBBY.
    static void showBeforeStart(int difficulty);
    static void showInGame() { showBeforeStart(IN_GAME); }
    static void closeWithRound(); // must be called when the tournament has ended; does nothing during a game

protected:
    std::string parseUIClass() const override { return byOrientation("MinesRulesDialog", "MinesRulesDialogLand"); }
    void fill() override;
    bool isFree() const override { return openedWith_ == IN_GAME || PlayOfferDialog::isFree(); }
    bool needsNetwork() const override { return openedWith_ >= 0; }
    void play() override { openedWith_ >= 0 ? requestStart(openedWith_) : hide(); }
    void onHideCompleteHandler() override;

private:
    static constexpr int IN_GAME = -2;
    int openedWith_ = BEFORE_LOBBY;
};

} // namespace hollyfen
