#include "minesweeper/dialogs/MinerQuitDialog.h"

#include "base/lang/LangManager.h"
#include "minesweeper/MinesweeperManager.h"

namespace hollyfen {

void MinerQuitDialog::fillLayout() {
    setTextOf("header_text", LangManager::get("want_to_go"));
    setTextOf("bottomText", LangManager::get("lose_of_try"));
    onPress("btnContinue", LangManager::get("button_continue"), [this] { hide(); });
    onPress("btnCancel", LangManager::get("button_quit"), [this] {
        MinesweeperManager::closeGame();
        hide();
    });
}

} // namespace hollyfen
