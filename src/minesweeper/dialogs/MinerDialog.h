#pragma once

#include "minesweeper/dialogs/MinesweeperDialogBase.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class MinesweeperDifficult;

// The lobby of the minesweeper mini-game, with the tournament's top list and the difficulties. The map stays locked until the
// player closes the lobby.
class MinerDialog : public SingletonDialog<MinerDialog, MinesweeperDialogBase> {
public:
    static void open();   // opens this dialog, or first the rules if they were never shown on this device
    static void reopen(); // opens this dialog after a game
    // True while this dialog slides in. Also true if no window is open, but a window of the mini-game is waiting to open.
    static bool isShowing();
    // Unlocks the map and its buttons. If a window is still open, the map does not react to touches until this window has closed.
    static void unlockMap();
    // True if this dialog is loading, waiting to open, or open. Also true if the window `MinerRules` or `MinerWinGame` exists,
    // because this dialog opens after these windows.
    static bool isOpenOrOpening();
    static bool isShown() { return existingInstance() && existingInstance()->currentState() == SHOWED; }

    void show() override;
    void close() { onCloseTriggeredHandler(); }
    void onBack() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return byOrientation("MinesDialog", "MinesDialogLand"); }
    void fillLayout() override;
    void updateOfferText(bool free) override { setTextOf("text_cherry_explosion", freeGamesText(free)); }
    void play() override { requestGameStart(chosenDifficulty_); }
    void onShowCompleteHandler() override;
    void onCloseTriggeredHandler() override;

private:
    void showPlayerData();
    void showDifficultyTiles();
    void showTopList();
    void selectDifficulty(int difficulty);
    void openRules();

    static inline int chosenDifficulty_ = 0; // the difficulty that the player has selected; kept until the application exits
    std::vector<rt::Weak<MinesweeperDifficult>> tiles_;
};

} // namespace hollyfen
