#include "minesweeper/dialogs/MinesweeperDialogManager.h"

#include "base/log/Log.h"
#include "minesweeper/dialogs/MinerCherryExplode.h"
#include "minesweeper/dialogs/MinerDialog.h"
#include "minesweeper/dialogs/MinerHelpDialog.h"
#include "minesweeper/dialogs/MinerQuitDialog.h"
#include "minesweeper/dialogs/MinerRules.h"
#include "minesweeper/dialogs/MinerWinGame.h"
#include "social/PellSocApi.h"

namespace hollyfen {

namespace {

template <class Window>
void destroyIfExists() {
    if (Dialog* const window = Window::existingInstance()) window->destruct();
}

} // namespace

void MinesweeperDialogManager::showMain(bool win) { win ? MinerWinGame::instance().show() : MinerDialog::reopen(); }

// Only a player who is logged in with Facebook can ask a friend for help. All other players lose immediately.
void MinesweeperDialogManager::firstExplosionDialog(OwnedCallback<> goOn, OwnedCallback<> lose) {
    Log::add("MinesDM.firstExplosionDialog");
    PellSocApi::isFb() ? MinerHelpDialog::showLastChance(std::move(goOn), std::move(lose)) : lose();
}

void MinesweeperDialogManager::explosionDialog(OwnedCallback<> playAgain, OwnedCallback<> leave) {
    Log::add("MinesDM.explosionDialog");
    MinerCherryExplode::showLastChance(std::move(playAgain), std::move(leave));
}

// Only leaves the game. The window about the win opens later on the map, see showMain().
void MinesweeperDialogManager::showWin(const OwnedCallback<>& leave) {
    Log::add("MinesDM.showWin");
    leave();
}

void MinesweeperDialogManager::destroyGameDialogs() {
    destroyIfExists<MinerQuitDialog>();
    destroyIfExists<MinerRules>();
    destroyIfExists<MinerHelpDialog>();
    destroyIfExists<MinerCherryExplode>();
}

} // namespace hollyfen
