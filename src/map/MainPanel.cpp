#include "map/MainPanel.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/GameUtils.h"
#include "base/GuiEvent.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "map/GPGPanelMobile.h"
#include "map/Map.h"
#include "map/SettingsPanelMobile.h"
#include "runtime/anim/Clock.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "server/SaveRecord.h"
#include "shop/wheel/WheelDialog.h"
#include "social/PellSocApi.h"
#include "social/mail/UserMail.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

constexpr double recoveryLifeTimerInterval = 1000; // milliseconds

// Returns true while the panel must keep showing the old numbers of lives and gold:
// - while the wheel of fortune turns, because the new numbers would reveal the prize
// - while the spinner is shown, because the player's data may be incomplete during a login
bool areCountersPaused() { return WheelDialog::isRoll || LevelLoadingPanel::shownWithoutCook; }

bool ownsAmulet(int item) { return UserBoosters::hasAmulet(std::to_string(item)); }

} // namespace

void MainPanel::onCreated() {
    Container::onCreated();
    instance = this;
    isShowingPopup = false;
    setName("mapPanel");
    panelLife_ = &getChild<Container>("panelLife");
    panelSeeds_ = &getChild<Container>("panelSeeds");

    tfLives_ = &panelLife_->getChild<rt::Text>("tfLives");
    const rt::Point middle = tfLives_->localBounds().centre();
    tfLives_->setPivot(middle.x, middle.y);
    tfLives_->setPosition(tfLives_->x() + middle.x, tfLives_->y() + middle.y);
    on(REMOVED_FROM_STAGE, this, &MainPanel::destruct);
}

void MainPanel::destruct() {
    if (instance == this) {
        instance = nullptr;
        isShowingPopup = false;
    }
    Container::destruct();
}

void MainPanel::listenToPlayerUpdates() {
    Map::updateLivesFromSave();
    Display::GLOBAL_DISPATCHER().on(GuiEvent::UI_UPDATE_USER, this, &MainPanel::onUserUpdated);
    // The list of boosters contains the amulet for endless lives, so the displayed number of lives depends on this list.
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER_BOOSTERS, this, &MainPanel::updateCounters);
    updateCounters();
    updateButtons();
    startRecoveryLifeTimer();
}

void MainPanel::onUserUpdated() {
    startRecoveryLifeTimer();
    updateCounters();
    updateButtons();
    if (ownsAmulet(ShopListItems::AMULET_OF_NEW_YEAR) && !std::exchange(newYearAmuletUpdateSent_, true))
        Connection::updateNewYearAmulet();
}

rt::DisplayObject* MainPanel::getWheelBtn() const { return findChild("btnWheel"); }

void MainPanel::setBtnWheelVisible(bool on) {
    getWheelBtn()->setVisible(on);
    updateActionButtons();
}

// -- lives and gold

void MainPanel::startRecoveryLifeTimer() {
    if (!recoveryLifeTimer_)
        recoveryLifeTimer_ = rt::timers().everyMilliseconds(recoveryLifeTimerInterval, this, [this] { updatePanels(); });
}

void MainPanel::stopRecoveryLifeTimer() { rt::timers().cancel(recoveryLifeTimer_); }

void MainPanel::updatePanels() {
    User& player = Main::player;
    if (player.life >= player.max_life) {
        stopRecoveryLifeTimer();
        player.setTimeLeftForNewLife(User::DEFAULT_LIFE_REFILL_TIME);
    } else if (player.timeLeftForNewLife() <= 0) {
        readRecoveredLifeFromSave();
    } else {
        player.setTimeLeftForNewLife(player.timeLeftForNewLife() - 1);
    }
    updateCounters();
    updateButtons();
}

// Called when the player should get a new life. Reads the number of lives from the save instead of adding a life. If the server
// corrects the clock, adding a life here could give the player the same life twice.
void MainPanel::readRecoveredLifeFromSave() {
    User& player = Main::player;
    const int before = player.life;
    Map::updateLivesFromSave();
    if (player.life <= before) return;
    player.setTimeLeftForNewLife(User::DEFAULT_LIFE_REFILL_TIME);
    addMagicToLivesPanel();
    if (!PellSocApi::isNO()) return;
    NetworkChecker::getInstance().checkNetwork([](bool online) {
        if (online && PellSocApi::isNO()) Connection::sendSaveToMobServer();
    });
}

void MainPanel::addMagicToLivesPanel() {
    rt::clock().tween(tfLives_, 0.2, rt::Ease::InBounce).scaleTo(1.4).onComplete([this] {
        rt::clock().tween(tfLives_, 0.1, rt::Ease::InBounce).scaleTo(1);
    });
}

void MainPanel::updateCounters() {
    User& player = Main::player;
    const bool endless = SaveRecord::hasEndlessLives(UserBoosters::list());
    const bool melts = std::exchange(areLivesEndless_, endless) && !endless;
    if (melts) { // the endless lives have just ended: read the real number of lives from the save
        Map::updateLivesFromSave();
        startRecoveryLifeTimer();
    }
    if (player.life > player.max_life) player.setTimeLeftForNewLife(User::DEFAULT_LIFE_REFILL_TIME);
    if (player.life > player.max_life || endless) player.life = player.max_life;
    const bool isNew = !areLivesFull_;
    if (!isNew && areCountersPaused()) return;

    panelSeeds_->setTextOf("tfTime", std::to_string(player.coins()));
    const bool full = player.life == player.max_life;
    tfLives_->setText(endless ? "" : std::to_string(player.life));
    panelLife_->setTextOf("tfTime", endless ? ""
                                    : full  ? fmt::format("{}/{}", player.life, player.max_life)
                                            : GameUtils::getLifeTime(player.timeLeftForNewLife()));
    for (const char* const name : {"infinityLives", "infinityTime"}) {
        rt::DisplayObject& sign = panelLife_->getChild(name);
        sign.setVisible(endless);
        if (melts) showIceParticles(sign.bounds().centre());
    }
    if (std::exchange(areLivesFull_, full) != full) panelLife_->getChild<Button>("btnAdd").setDisabled(full);
}

void MainPanel::showIceParticles(rt::Point place) {
    for (const char* const preset : {ParticlesPreset::DESTRUCTION_ICE, ParticlesPreset::DESTRUCTION_SNOWBALL})
        ParticleManager::createParticles(*panelLife_, preset, place.x, place.y);
}

// -- mail button and slide-out panels

void MainPanel::updateButtons() {
    updateMailButton();
    addMissingSlideOutPanels();
}

void MainPanel::updateMailButton() {
    const int letters = UserMail::hasMail();
    Button& mail = getChild<Button>("btnMail");
    mail.setVisible(letters > 0);
    mail.setLabel(letters > 0 ? std::to_string(letters) : "");
    mail.getChild("counter").setVisible(letters > 0);
    updateQuestButtons();
}

void MainPanel::recreateSlideOutPanels() {
    Main::settingsPanelInstance = nullptr;
    Main::gpgPanelInstance = nullptr;
    addMissingSlideOutPanels();
}

// Adds the slide-out panels and the Facebook button if they are missing. Display::switchScreen() removes some of them, even if
// the new screen is the map again.
void MainPanel::addMissingSlideOutPanels() {
    if (!Display::isMap()) return;
    if (!Main::settingsPanelInstance) Main::settingsPanelInstance = rt::make<SettingsPanelMobile>();
    if (!Main::gpgPanelInstance) Main::gpgPanelInstance = rt::make<GPGPanelMobile>();
    const auto putBelow = [this](const rt::DisplayPtr& panel, const char* button) {
        if (panel->parent() != this) addAt(panel, indexOf(getChild(button)));
    };
    putBelow(Main::settingsPanelInstance, "btnSettings");
    putBelow(Main::gpgPanelInstance, "btnGPlay");
    putBelow(getChild("socNetworkPanel").sharedPointer(), "btnGPlay");
}

} // namespace hollyfen
