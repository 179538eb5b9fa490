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
#include "runtime/anim/Clock.h"
#include "runtime/display/Stage.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

namespace hollyfen {
namespace {

constexpr double slideSeconds = 0.2;
constexpr int foot = 115;          // units of the board that stay below the panel's origin, behind the settings button
constexpr int window = 110;        // and how many of them show
constexpr int margin = 50;         // of the window, for buttons that spring
constexpr double reportRuns = 0.5; // alpha of the report button
constexpr const char* ON = "1";
constexpr const char* OFF = "2";

} // namespace

std::string SettingsPanelMobile::parseUIClass() const {
    if (Display::isMenu()) return "SettingsPanelMobileInt";
    return Display::isGame() || Display::isMinesweeperGame() ? "SettingsPanelMobileRu4Btns" : "SettingsPanelMobileRu3Btns";
}

rt::Sprite& SettingsPanelMobile::parseContainer() {
    board_ = add(rt::make<rt::Sprite>());
    return *board_;
}

void SettingsPanelMobile::created() {
    Container::created();
    btnMusic_ = &getChild<Button>("btnMusic");
    btnSound_ = &getChild<Button>("btnSound");
    btnMail = &getChild<Button>("btnMail");
    btnLang_ = child<Button>("btnLang");
    btnNotif_ = child<Button>("btnNotif");
    btnExit_ = child<Button>("btnExit");
    on(ADDED_TO_STAGE, this, &SettingsPanelMobile::firstArrival);
}

void SettingsPanelMobile::firstArrival() {
    if (std::exchange(arrived_, true)) return;
    const double width = board_->width(), height = board_->height();
    setClip(rt::Rect{-margin, -height - margin, width + 2 * margin, height + margin + window});
    showSwitches();
    rt::stage().on(TOUCH, this, &SettingsPanelMobile::onStageTouch);
    if (btnLang_ && btnExit_) btnExit_->setVisible(false);
    resetState();
}

void SettingsPanelMobile::resetState() {
    rt::clock().removeTweens(board_.get());
    board_->setY(0);
    panelShown = busy = false;
    setVisible(false);
    removeListenerFromBtn();
    addListenerFromBtn();
    syncLang();
}

// -- the slide

void SettingsPanelMobile::slideTo(double y, std::function<void()> atEnd) {
    busy = true;
    rt::clock().removeTweens(board_.get());
    rt::clock().tween(board_.get(), slideSeconds).y(y).onComplete(this, [this, atEnd = std::move(atEnd)] {
        busy = false;
        atEnd();
    });
}

void SettingsPanelMobile::show() {
    setTouchable(true);
    setVisible(true);
    slideTo(foot - board_->height(), [this] { panelShown = true; });
}

void SettingsPanelMobile::hide() {
    panelShown = false;
    slideTo(0, [this] { setVisible(false); });
}

// A tap on the settings button closes the panel here first; the button then finds it still visible and closes it once more.
void SettingsPanelMobile::onStageTouch(rt::TouchEvent& event) {
    if (!event.ended()) return;
    const rt::DisplayObject* const target = event.touch.target.get();
    if (!target || !target->isInside(*board_)) hide();
}

// -- the buttons

void SettingsPanelMobile::addListenerFromBtn() {
    const auto listen = [this](Button* button, void (SettingsPanelMobile::*handler)()) {
        if (button) button->on(Button::TRIGGERED, this, handler);
    };
    listen(btnMusic_, &SettingsPanelMobile::onMusic);
    listen(btnSound_, &SettingsPanelMobile::onSound);
    listen(btnMail, &SettingsPanelMobile::onMail);
    listen(btnLang_, &SettingsPanelMobile::onLang);
    listen(btnExit_, &SettingsPanelMobile::onExit);
    if (btnNotif_) btnNotif_->on(Button::TRIGGERED, this, [] { PushSettingDialogMobile::getInstance().show(); });
}

void SettingsPanelMobile::removeListenerFromBtn() {
    for (Button* const button : {btnMusic_, btnSound_, btnMail, btnLang_, btnNotif_, btnExit_})
        if (button) button->off(Button::TRIGGERED, this);
}

void SettingsPanelMobile::showSwitches() {
    btnMusic_->setFrame(SoundManager::isMusicEnabled() ? ON : OFF);
    btnSound_->setFrame(SoundManager::isSoundEnabled() ? ON : OFF);
}

void SettingsPanelMobile::onMusic() {
    SoundManager::turnMusicOnOff();
    showSwitches();
}

void SettingsPanelMobile::onSound() {
    SoundManager::turnSoundOnOff();
    showSwitches();
}

void SettingsPanelMobile::onMail() {
    if (btnMail->alpha() == reportRuns) return;
    const auto send = [](bool online) {
        if (!online) return;
        Log::add(Main::instance->getApplicationDump());
        Log::add(Connection::getSODump());
        LogLoader::sendReport();
    };
    NetworkChecker::getInstance().checkNetwork({this, send}, true);
}

void SettingsPanelMobile::onLang() {
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::LANG_READY, this, &SettingsPanelMobile::onLangReady);
    LevelLoadingPanel::getInstance().showWithoutCook();
    LangManager::setNextLang();
}

void SettingsPanelMobile::onLangReady() {
    syncLang();
    LevelLoadingPanel::getInstance().hideWithoutCook();
}

void SettingsPanelMobile::syncLang() {
    if (btnLang_) btnLang_->setFrame(LangManager::currentUIFrame());
}

void SettingsPanelMobile::onExit() {
    if (HelperHF::onScreenSessionHelper || ManualBooster::boosterPlay) return;
    BubbleMain* const level = Display::getInstance().game.get();
    if (Display::isGame() && level && !level->paused()) level->pause(true); // asks whether to leave
    if (Display::isMinesweeperGame() && MinesweeperGamePanel::currentInstanse) MinesweeperGamePanel::currentInstanse->quit();
    hide();
}

} // namespace hollyfen
