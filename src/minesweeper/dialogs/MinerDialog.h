#pragma once

#include "minesweeper/dialogs/PlayOfferDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class MinesweeperDifficult;

// The lobby of the mini-game. It shows the time left in the tournament, the top list with its prizes, the difficulties and the
// Play button. The map stays locked and frozen while the lobby, the rules or a game is open. The map is unlocked when the player
// closes the lobby.
class MinerDialog : public SingleDialog<MinerDialog, PlayOfferDialog> {
public:
    static void open();      // opens the rules instead when called for the first time on this device
    static void reopen();    // must be called after a game; requests new data first if the tournament has ended
    static bool isShowing(); // true while the lobby slides in, or is about to open and no other window is open
    // Unlocks the map and its buttons; the map stays frozen until the open window has closed.
    static void giveMapBack();
    // True if the lobby is open, loading or in the queue, or if one of the windows that lead to the lobby is open: `MinerRules`
    // or `MinerWinGame`.
    static bool isOnItsWay();
    static bool isShown() { return existing() && existing()->currentState() == SHOWED; }

    void show() override;
    void close() { onCloseTriggeredHandler(); }
    void onBack() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return byOrientation("MinesDialog", "MinesDialogLand"); }
    void fill() override;
    void showOffer(bool free) override { setTextOf("text_cherry_explosion", freeGamesText(free)); }
    void play() override { requestStart(chosenDifficulty_); }
    void onShowCompleteHandler() override;
    void onCloseTriggeredHandler() override;

private:
    void fillPlayer();
    void fillDifficulties();
    void fillTopList();
    void select(int difficulty);
    void onRules();

    static inline int chosenDifficulty_ = 0; // kept until the application exits
    std::vector<rt::Weak<MinesweeperDifficult>> tiles_;
};

} // namespace hollyfen
