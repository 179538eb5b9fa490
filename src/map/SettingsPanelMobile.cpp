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

// Called when this panel first appears on the screen, and again after it was rebuilt with another layout. Finds the panel's
// buttons and shows their current state.
void SettingsPanelMobile::onFirstAddedToStage() {
    // Every layout contains the first two buttons. The others exist only in some layouts; findChild() returns null if one is
    // missing.
    btnMusic_ = &getChild<Button>("btnMusic");
    btnSound_ = &getChild<Button>("btnSound");
    btnMail_ = findChild<Button>("btnMail");
    btnLang_ = findChild<Button>("btnLang");
    btnNotif_ = findChild<Button>("btnNotif");
    btnExit_ = findChild<Button>("btnExit");

    // Show whether the music and the sounds are on, and whether the player can send a report now.
    updateSoundButtons();
    updateReportButton();

    // The exit button leaves a level, so hide it in the main menu. Only the main menu's layout has a language button.
    const bool isInMainMenu = btnLang_ != nullptr;
    if (isInMainMenu && btnExit_) btnExit_->setVisible(false);

    // Close the panel, and make its buttons react to taps.
    SlideOutPanel::onFirstAddedToStage();
}

void SettingsPanelMobile::resetState() {
    SlideOutPanel::resetState();
    updateLangButton();
}

void SettingsPanelMobile::show() {
    // If the URL for problem reports has arrived from the server, add the button for sending a report.
    if (layout_->classPath != parseUIClass()) {
        rebuild();
        onFirstAddedToStage();
    }
    SlideOutPanel::show();
}

// -- the buttons

// Makes the buttons of the settings panel react to taps. Some buttons are null, because not every screen has all of them.
void SettingsPanelMobile::addListenerFromBtn() {
    const auto listen = [this](Button* button, void (SettingsPanelMobile::*handler)()) {
        if (button) button->on(Button::TRIGGERED, this, handler);
    };
    listen(btnMusic_, &SettingsPanelMobile::toggleMusic);
    listen(btnSound_, &SettingsPanelMobile::toggleSound);
    listen(btnMail_, &SettingsPanelMobile::onSendReport);
    listen(btnLang_, &SettingsPanelMobile::onLang);
    listen(btnExit_, &SettingsPanelMobile::onExit);
    // This button opens the settings for notifications.
    if (btnNotif_) btnNotif_->on(Button::TRIGGERED, this, [] { PushSettingDialogMobile::getInstance().show(); });
}

void SettingsPanelMobile::updateSoundButtons() {
    btnMusic_->setFrame(SoundManager::isMusicEnabled() ? FRAME_ON : FRAME_OFF);
    btnSound_->setFrame(SoundManager::isSoundEnabled() ? FRAME_ON : FRAME_OFF);
}

void SettingsPanelMobile::updateReportButton() {
    if (btnMail_) btnMail_->setAlpha(LogLoader::workDone() ? 1 : 0.5);
}

void SettingsPanelMobile::toggleMusic() {
    SoundManager::turnMusicOnOff();
    updateSoundButtons();
}

void SettingsPanelMobile::toggleSound() {
    SoundManager::turnSoundOnOff();
    updateSoundButtons();
}

// Called when the player taps the button for sending a problem report to the support team.
void SettingsPanelMobile::onSendReport() {
    if (!LogLoader::workDone()) return; // the previous report is still being sent

    // Send the report if there is an internet connection.
    const auto sendReport = [](bool isOnline) {
        if (!isOnline) return;
        // The report contains the log, so add the state of the level and a summary of the saves to the log.
        Log::add(Main::instance->getApplicationDump());
        Log::add(Connection::getSODump());
        LogLoader::sendReport();
    };
    NetworkChecker::getInstance().checkNetwork({this, sendReport}, /*showToast=*/true); // without a connection, tells the player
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

// Called when the player taps the exit button in a level or in the minesweeper mini-game. Asks whether they want to leave.
void SettingsPanelMobile::onExit() {
    // The player cannot leave while the tutorial explains something, or while the animation of a booster plays.
    const bool isTutorialShown = HelperHF::onScreenSessionHelper; // true while a level shows its lesson
    if (isTutorialShown || ManualBooster::boosterPlay()) return;

    // In a level: setPaused(true) pauses the level and opens the window with the question.
    BubbleMain* const level = Display::getInstance().game.get();
    if (Display::isGame() && level && !level->isPaused()) level->setPaused(true);

    // In the mini-game: open the window with the question.
    MinesweeperGamePanel* const miniGame = MinesweeperGamePanel::currentInstanse;
    if (Display::isMinesweeperGame() && miniGame) miniGame->askToQuit();

    hide(); // closes the settings panel
}

} // namespace hollyfen
