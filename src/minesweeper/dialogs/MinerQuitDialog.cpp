#include "minesweeper/dialogs/MinerQuitDialog.h"

#include "base/lang/LangManager.h"
#include "minesweeper/MinesweeperManager.h"

namespace hollyfen {

// Fills the window that asks whether the player really wants to give up the current game of minesweeper.
void MinerQuitDialog::fillLayout() {
    setTextOf("header_text", LangManager::get("want_to_go"));
    setTextOf("bottomText", LangManager::get("lose_of_try"));

    // The player continues the game. Only close this window.
    onPress("btnContinue", LangManager::get("button_continue"), [this] { hide(); });

    // The player gives up. Return to the map.
    onPress("btnCancel", LangManager::get("button_quit"), [this] {
        MinesweeperManager::closeGame();
        hide();
    });
}

} // namespace hollyfen
