#include "notices/UrgentUpdateDialog.h"

#include "app/Main.h"
#include "base/Dim.h"
#include "base/lang/LangManager.h"
#include "runtime/device/Device.h"
#include "server/Connection.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {

void UrgentUpdateDialog::showDialog() {
    needUpdate = true;
    LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
    if (HelperHF::hasInstance()) HelperHF::endLesson();
    if (currentState() == CREATED) show();
}

// Fills the window that tells the player to update the game. The servers no longer support this version, so the player cannot
// close the window.
void UrgentUpdateDialog::fillLayout() {
    setTextOf("header", LangManager::get("urgent_update_title"));
    setTextOf("desc_text", LangManager::get("urgent_update_desc"));

    // The only button opens the app store. If the address of the store is unknown, the button closes the game.
    const auto openStore = [] { rt::device().systemServices->openLink(Connection::STORE_LINK); };
    if (!Connection::STORE_LINK.empty())
        onPress("btnUpdate", LangManager::get("button_update"), openStore);
    else
        onPress("btnUpdate", LangManager::get("button_quit"), [] { Main::instance->close(); });
}

// Moves this window to the front, with a dark cover behind it. The usual cover, `Dialog::shade`, must stay too, because removing
// it would resume the level's countdown.
void UrgentUpdateDialog::onShow() {
    const auto holder = Root3d::instance->frontLayer().add(rt::make<rt::Sprite>());
    darkCover_ = holder->add(rt::make<rt::Quad>(1, 1, 0x000000)).get();
    darkCover_->setAlpha(SHADE_ALPHA / 2);
    holder->add(sharedPointer<>());
    fitDarkCoverToScreen();
    BasePopUp::onShow();
}

void UrgentUpdateDialog::onResize() {
    BasePopUp::onResize();
    fitDarkCoverToScreen();
}

void UrgentUpdateDialog::fitDarkCoverToScreen() {
    if (!darkCover_) return;
    parent()->setScale(Dim::guiScale);
    darkCover_->setSize(Dim::guiRect.width + 2, Dim::guiRect.height + 2);
}

} // namespace hollyfen
