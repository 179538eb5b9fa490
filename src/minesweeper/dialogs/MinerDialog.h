#pragma once

#include "minesweeper/dialogs/PlayOfferDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class MinesweeperDifficult;

// The lobby of the mini-game: the tournament's time, the top list with its prizes, the difficulty, and Play. The map stays locked
// and frozen from here through the rules to a game; only closing the lobby gives it back.
class MinerDialog : public SingleDialog<MinerDialog, PlayOfferDialog> {
public:
    static void open();        // the way in; the first time on a device the rules come before
    static void reopen();      // after a game, in whose time the next round may have begun
    static bool isShowing();   // it is on its way, or a window that leads to it, and nothing else is up
    static void giveMapBack(); // its buttons; the end of a window thaws it
    static bool isOnItsWay();  // or open: asked for, loading, behind another window, or behind one that leads to it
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

    static inline int chosenDifficulty_ = 0; // for the rest of the run
    std::vector<rt::Weak<MinesweeperDifficult>> tiles_;
};

} // namespace hollyfen
