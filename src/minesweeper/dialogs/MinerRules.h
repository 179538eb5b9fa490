#pragma once

#include "minesweeper/dialogs/PlayOfferDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// The rules in eight pictures. Before a game they lead to the lobby or start the game; during one they only let it go on.
class MinerRules : public SingleDialog<MinerRules, PlayOfferDialog> {
public:
    static constexpr int BEFORE_LOBBY = -1;
    static void showBeforeStart(int difficulty); // that Play starts, or BEFORE_LOBBY
    static void showInGame() { showBeforeStart(IN_GAME); }
    static void closeWithRound(); // unless a game runs below them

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
