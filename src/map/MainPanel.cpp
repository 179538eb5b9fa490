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
#include "social/SocNetworkPanelMobile.h"
#include "social/mail/UserMail.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

constexpr double recoveryLifeTimerInterval = 1000; // milliseconds
// These pictures replace the number of lives and the time until the next life while the player has endless lives.
constexpr const char* infinitySigns[] = {"infinityLives", "infinityTime"};

// Returns true while the panel must keep showing the old numbers of lives and gold:
// - while the wheel of fortune turns, because the new numbers would reveal the prize
// - while the spinner is shown, because the player's data may be incomplete during a login
bool areCountersPaused() {
    const bool isSpinnerShown = LevelLoadingPanel::shownWithoutCook;
    return WheelDialog::isRoll || isSpinnerShown;
}

// Reduces the player's lives to the maximum. With endless lives, the player always has the maximum.
void limitLives(User& player, bool areEndless) {
    const bool hasTooMany = player.life > player.max_life;
    if (hasTooMany) player.setTimeLeftForNewLife(User::DEFAULT_LIFE_REFILL_TIME); // no life is refilling now
    if (hasTooMany || areEndless) player.life = player.max_life;
}

} // namespace

void MainPanel::onCreated() {
    Container::onCreated();
    instance = this;
    isShowingPopup = false;
    setName("mapPanel");
    panelLife_ = &getChild<Container>("panelLife");
    panelSeeds_ = &getChild<Container>("panelSeeds");

    // Move the pivot of the number of lives to its centre, because addMagicToLivesPanel() enlarges the number.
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

// Called when the map opens. Shows the player's lives, gold and mail on the panel in front of the map. From now on, the panel
// updates them whenever they change.
void MainPanel::listenToPlayerUpdates() {
    Map::updateLivesFromSave(); // the panel must show the latest number of lives

    // Update the panel whenever the player's data changes. The list of boosters also matters, because it contains the amulet that
    // gives endless lives.
    Display::GLOBAL_DISPATCHER().on(GuiEvent::UI_UPDATE_USER, this, &MainPanel::onUserUpdated);
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER_BOOSTERS, this, &MainPanel::updateCounters);

    // Show the current data.
    updateCounters();         // lives and gold
    updateButtons();          // for example the number of letters
    startRecoveryLifeTimer(); // shows every second how long the player must wait for the next life
}

void MainPanel::onUserUpdated() {
    startRecoveryLifeTimer();
    updateCounters();
    updateButtons();
    const bool ownsNewYearAmulet = UserBoosters::hasAmulet(std::to_string(ShopListItems::AMULET_OF_NEW_YEAR));
    if (ownsNewYearAmulet && !newYearAmuletUpdateSent_) {
        newYearAmuletUpdateSent_ = true;
        Connection::updateNewYearAmulet(); // asks the game server for the remaining time of the amulet's countdown
    }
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

// Called once per second until no life is missing.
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
    const int previousLives = player.life;
    Map::updateLivesFromSave();
    if (player.life <= previousLives) return;
    player.setTimeLeftForNewLife(User::DEFAULT_LIFE_REFILL_TIME);
    addMagicToLivesPanel();

    // Only a guest's save must be uploaded. For a player with an account, the game server counts the lives itself.
    if (!PellSocApi::isNO()) return;
    NetworkChecker::getInstance().checkNetwork([](bool isOnline) {
        const bool isStillGuest = PellSocApi::isNO();
        if (isOnline && isStillGuest) Connection::sendSaveToMobServer();
    });
}

void MainPanel::addMagicToLivesPanel() {
    rt::clock().tween(tfLives_, 0.2, rt::Ease::InBounce).scaleTo(1.4).onComplete([this] {
        rt::clock().tween(tfLives_, 0.1, rt::Ease::InBounce).scaleTo(1);
    });
}

// Updates the numbers of lives and gold.
void MainPanel::updateCounters() {
    const bool haveEndlessLivesEnded = updateEndlessLives();
    const bool isNewPanel = !hasShownCounters_;     // a new panel must show its first numbers at once
    if (areCountersPaused() && !isNewPanel) return; // also skips the particles, which are only decoration
    showGold();
    showLives();
    hasShownCounters_ = true;
    if (haveEndlessLivesEnded) // the signs for endless lives disappear, so show particles in their place
        for (const char* const sign : infinitySigns) showIceParticles(panelLife_->getChild(sign).bounds().centre());
}

// Finds out whether the player has endless lives, and adapts the number of lives. Returns true if the endless lives have just
// ended.
bool MainPanel::updateEndlessLives() {
    const bool wereEndless = areLivesEndless_;
    areLivesEndless_ = SaveRecord::hasEndlessLives(UserBoosters::list());
    const bool haveEnded = wereEndless && !areLivesEndless_;
    if (haveEnded) {
        Map::updateLivesFromSave(); // reads the real number of lives
        startRecoveryLifeTimer();
    }
    limitLives(Main::player, areLivesEndless_);
    return haveEnded;
}

// `panelSeeds_` shows the gold, in spite of its name and the name of its text field.
void MainPanel::showGold() { panelSeeds_->setTextOf("tfTime", std::to_string(Main::player.coins())); }

void MainPanel::showLives() {
    const User& player = Main::player;
    const bool areFull = player.life == player.max_life;
    std::string number, time;
    if (!areLivesEndless_) {
        number = std::to_string(player.life);
        time = areFull ? fmt::format("{}/{}", player.life, player.max_life) : GameUtils::getLifeTime(player.timeLeftForNewLife());
    }
    tfLives_->setText(number);
    panelLife_->setTextOf("tfTime", time);
    for (const char* const sign : infinitySigns) panelLife_->getChild(sign).setVisible(areLivesEndless_);
    if (areLivesFull_ != areFull) panelLife_->getChild<Button>("btnAdd").setDisabled(areFull);
    areLivesFull_ = areFull;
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
    const int letterCount = UserMail::hasMail();
    Button& mail = getChild<Button>("btnMail");
    mail.setVisible(letterCount > 0);
    mail.setLabel(letterCount > 0 ? std::to_string(letterCount) : "");
    mail.getChild("counter").setVisible(letterCount > 0);
    updateQuestButtons(); // the list of quests is placed below the mail button
}

void MainPanel::recreateSlideOutPanels() {
    Main::settingsPanelInstance = nullptr;
    Main::gpgPanelInstance = nullptr;
    addMissingSlideOutPanels();
}

// Adds the slide-out panels and the login button if they are missing. Display::switchScreen() removes some of them, even if
// the new screen is the map again.
void MainPanel::addMissingSlideOutPanels() {
    if (!Display::isMap()) return;
    if (!Main::settingsPanelInstance) Main::settingsPanelInstance = rt::make<SettingsPanelMobile>();
    if (!Main::gpgPanelInstance) Main::gpgPanelInstance = rt::make<GPGPanelMobile>();
    const auto addBehind = [this](const char* button, const rt::DisplayPtr& object) {
        const bool isMissing = object->parent() != this;
        if (isMissing) addAt(object, indexOf(getChild(button)));
    };
    addBehind("btnSettings", Main::settingsPanelInstance);
    addBehind("btnGPlay", Main::gpgPanelInstance);
    addBehind("btnGPlay", Main::socNetworkPanelInstance); // the login button
}

} // namespace hollyfen
