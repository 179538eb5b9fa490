#include "level/dialogs/boss/BossIntroDialog.h"

#include "level/dialogs/Wording.h"
#include "level/dialogs/boss/SelectBossDamage.h"
#include "map/Map.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {

// Opens the dialog for this boss level. If the dialog is already open for another level, changes its content.
void BossIntroDialog::startNewGame(const rt::Value& level) {
    level_ = level["id"].integer();
    if (LevelLoadingPanel::onScreen) LevelLoadingPanel::getInstance().hide();
    if (currentState() == CREATED) return show();
    rebuildWindow();
    if (currentState() == SHOWED) refreshTopPanel();
}

void BossIntroDialog::fillLayout() {
    setTextOf("healder_text", levelTitle(level_));
    setTextOf("title_text", LangManager::get("title_text_boss_level_info"));
    onPress("btnPlay", LangManager::get("button_start"), [this] {
        if (!isClosingOrClosed()) wasStartPressed_ = true;
        hide();
    });
}

void BossIntroDialog::hide() {
    if (!onScreen()) return;
    TopFriendsDialog::hide();
    Map::IS_LEVEL_INFO_SHOWN = false;
}

void BossIntroDialog::onHideCompleteHandler() {
    Dialog::onHideCompleteHandler();
    if (wasStartPressed_) SelectBossDamage::showSelectBossDamage();
}

void BossIntroDialog::destruct() {
    // If the dialog is destroyed before it has appeared, clear the flag here. Otherwise, the map would not open any other level.
    if (!isClosingOrClosed()) Map::IS_LEVEL_INFO_SHOWN = false;
    SingletonDialog::destruct();
}

} // namespace hollyfen
