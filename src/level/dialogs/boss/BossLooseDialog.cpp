#include "level/dialogs/boss/BossLooseDialog.h"

#include "base/lang/LangManager.h"
#include "level/Game.h"
#include "level/dialogs/LevelNavigation.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "level/dialogs/boss/SelectBossDamage.h"

namespace hollyfen {
namespace {

constexpr double lossReportDelay = 200; // milliseconds between the opening of the dialog and the call of `onComplete`

// Calls `callback` and clears it, so that another call of this function does nothing.
void runOnce(std::function<void()>& callback) {
    if (const auto call = std::exchange(callback, nullptr)) call();
}

} // namespace

void BossLooseDialog::fillLayout() {
    setTextOf("title_text", LangManager::get("level_not_complete"));
    setTextOf("desc_text_2", LangManager::get("boss_win"));
    onPress("ok_button", LangManager::get("button_retry"), [this] { okHandler(); });
}

TopFriendsDialog::TopFriendsData BossLooseDialog::topFriendsData() const { return {game->level}; }

void BossLooseDialog::onShowCompleteHandler() {
    rt::timers().afterMilliseconds(lossReportDelay, this, [this] { runOnce(onComplete); });
    TopFriendsDialog::onShowCompleteHandler();
}

void BossLooseDialog::okHandler() {
    if (isClosingOrClosed()) return;
    if (LevelNavigation::hasLife())
        SelectBossDamage::showSelectBossDamage();
    else
        NoMoreLivesDialog::getInstance().showAndRestartBoss();
    hide();
}

void BossLooseDialog::onCloseTriggeredHandler() {
    if (isClosingOrClosed()) return;
    Dialog::onCloseTriggeredHandler();
    runOnce(onClose);
    LevelNavigation::openMap();
}

void BossLooseDialog::onHideCompleteHandler() {
    runOnce(onComplete); // has not been called yet if the player closed the dialog while it was sliding in
    runOnce(onClose);
    Dialog::onHideCompleteHandler();
}

} // namespace hollyfen
