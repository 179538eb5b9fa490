#include "map/SettingsPanelMobile.h"

#include "app/Display.h"
#include "app/LogLoader.h"
#include "app/Main.h"
#include "base/NetworkEvent.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/BubbleMain.h"
#include "level/boosters/ManualBooster.h"
#include "minesweeper/MinesweeperGamePanel.h"
#include "notices/PushSettingDialogMobile.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {
namespace {

constexpr const char* FRAME_ON = "1";
constexpr const char* FRAME_OFF = "2";

} // namespace

// The layouts whose names end in "NoMail" have no button for sending a report. They are used if no URL for reports is configured.
std::string SettingsPanelMobile::parseUIClass() const {
    const bool canSendReports = !Connection::REPORT_URL.empty();
    if (Display::isMenu()) return canSendReports ? "SettingsPanelMobileInt" : "SettingsPanelMobileIntNoMail";
    if (Display::isGame() || Display::isMinesweeperGame())
        return canSendReports ? "SettingsPanelMobileRu4Btns" : "SettingsPanelMobileRu4BtnsNoMail";
    return canSendReports ? "SettingsPanelMobileRu3Btns" : "SettingsPanelMobileRu3BtnsNoMail";
}

void SettingsPanelMobile::onFirstAddedToStage() {
    btnMusic_ = &getChild<Button>("btnMusic");
    btnSound_ = &getChild<Button>("btnSound");
    btnMail_ = findChild<Button>("btnMail");
    btnLang_ = findChild<Button>("btnLang");
    btnNotif_ = findChild<Button>("btnNotif");
    btnExit_ = findChild<Button>("btnExit");
    updateSoundButtons();
    updateReportButton();
    const bool isInMainMenu = btnLang_ != nullptr;             // the other layouts have no language button
    if (isInMainMenu && btnExit_) btnExit_->setVisible(false); // this button leaves a level, so the main menu does not need it
    SlideOutPanel::onFirstAddedToStage();
}

void SettingsPanelMobile::resetState() {
    SlideOutPanel::resetState();
    updateLangButton();
}

void SettingsPanelMobile::show() {
    // If the URL for problem reports has arrived from the server, add the button for sending a report.
    if (layoutRecord_->classPath != parseUIClass()) {
        rebuild();
        onFirstAddedToStage();
    }
    SlideOutPanel::show();
}

// -- the buttons

void SettingsPanelMobile::addListenerFromBtn() {
    const auto listen = [this](Button* button, void (SettingsPanelMobile::*handler)()) {
        if (button) button->on(Button::TRIGGERED, this, handler);
    };
    listen(btnMusic_, &SettingsPanelMobile::onMusic);
    listen(btnSound_, &SettingsPanelMobile::onSound);
    listen(btnMail_, &SettingsPanelMobile::onSendReport);
    listen(btnLang_, &SettingsPanelMobile::onLang);
    listen(btnExit_, &SettingsPanelMobile::onExit);
    if (btnNotif_) btnNotif_->on(Button::TRIGGERED, this, [] { PushSettingDialogMobile::getInstance().show(); });
}

void SettingsPanelMobile::updateSoundButtons() {
    btnMusic_->setFrame(SoundManager::isMusicEnabled() ? FRAME_ON : FRAME_OFF);
    btnSound_->setFrame(SoundManager::isSoundEnabled() ? FRAME_ON : FRAME_OFF);
}

void SettingsPanelMobile::updateReportButton() {
    if (btnMail_) btnMail_->setAlpha(LogLoader::workDone() ? 1 : 0.5);
}

void SettingsPanelMobile::onMusic() {
    SoundManager::turnMusicOnOff();
    updateSoundButtons();
}

void SettingsPanelMobile::onSound() {
    SoundManager::turnSoundOnOff();
    updateSoundButtons();
}

void SettingsPanelMobile::onSendReport() {
    if (!LogLoader::workDone()) return;
    const auto sendReport = [](bool isOnline) {
        if (!isOnline) return;
        // The report contains the log, so add the state of the level and a summary of the saves to the log.
        Log::add(Main::instance->getApplicationDump());
        Log::add(Connection::getSODump());
        LogLoader::sendReport();
    };
    NetworkChecker::getInstance().checkNetwork({this, sendReport}, /*showToast=*/true);
}

void SettingsPanelMobile::onLang() {
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::LANG_READY, this, &SettingsPanelMobile::onLangReady);
    LevelLoadingPanel::getInstance().showWithoutCook(); // shows a spinner until onLangReady()
    LangManager::setNextLang();
}

void SettingsPanelMobile::onLangReady() {
    updateLangButton();
    LevelLoadingPanel::getInstance().hideWithoutCook();
}

void SettingsPanelMobile::updateLangButton() {
    if (btnLang_) btnLang_->setFrame(LangManager::currentUIFrame());
}

void SettingsPanelMobile::onExit() {
    const bool isTutorialShown = HelperHF::onScreenSessionHelper;
    if (isTutorialShown || ManualBooster::boosterPlay()) return;
    BubbleMain* const level = Display::getInstance().game.get();
    if (Display::isGame() && level && !level->isPaused()) level->setPaused(true); // asks the player whether to leave the level
    MinesweeperGamePanel* const miniGame = MinesweeperGamePanel::currentInstanse;
    if (Display::isMinesweeperGame() && miniGame) miniGame->askToQuit();
    hide();
}

} // namespace hollyfen
