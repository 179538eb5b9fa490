#include "level/dialogs/boss/NoMoreCombinationsBossDialog.h"

#include "base/lang/LangManager.h"
#include "level/EndGameDialogManager.h"
#include "level/dialogs/LevelNavigation.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "level/dialogs/boss/SelectBossDamage.h"

namespace hollyfen {

void NoMoreCombinationsBossDialog::fillLayout() {
    setTextOf("header", LangManager::get("header_nocombo"));
    setTextOf("text_nocombo", LangManager::get("text_nocombo"));
    setTextOf("text_boss", LangManager::get("yolk_wants_you_dead"));
    setTextOf("text_try_again", LangManager::get("header_tryagain"));
    onPress("retry_button", LangManager::get("button_retry"), [this] { onRetry(); });
}

void NoMoreCombinationsBossDialog::onRetry() {
    if (isClosingOrClosed()) return;
    if (LevelNavigation::hasLife())
        onHideComplete = &SelectBossDamage::showSelectBossDamage;
    else
        NoMoreLivesDialog::getInstance().showAndRestartBoss();
    hide();
}

void NoMoreCombinationsBossDialog::onCloseTriggeredHandler() {
    if (isClosingOrClosed()) return;
    onHideComplete = [] {
        EndGameDialogManager::reportLevelResult();
        LevelNavigation::openMap();
    };
    Dialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
