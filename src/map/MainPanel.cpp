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
#include "server/PlayerSave.h"
#include "shop/wheel/WheelDialog.h"
#include "social/PellSocApi.h"
#include "social/SocNetworkPanelMobile.h"
#include "social/mail/UserMail.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

constexpr double lifeRecoveryTimerInterval = 1000; // milliseconds
// These pictures replace the number of lives and the time until the next life while the player has endless lives.
constexpr const char* infinitySigns[] = {"infinityLives", "infinityTime"};

// Returns true while the panel must keep showing the old numbers of lives and gold:
// - while the wheel of fortune turns, because the new numbers would reveal the prize
// - while the spinner is shown, because the player's data may be incomplete during a login
bool areCountersPaused() {
    const bool isSpinnerShown = LevelLoadingPanel::isSpinnerShown();
    return WheelDialog::isRoll || isSpinnerShown;
}

// Reduces the player's lives to the maximum. With endless lives, the player always has the maximum.
void limitLives(User& player, bool areEndless) {
    const bool hasTooMany = player.life > player.max_life;
    if (hasTooMany) player.setTimeLeftForNewLife(User::DEFAULT_LIFE_REFILL_TIME); // no life is refilling now
    if (hasTooMany || areEndless) player.life = player.max_life;
}

// Called when the number of lives of a guest, a player without an account, has changed. Uploads the guest's save, which contains
// this number.
void uploadGuestSave() {
    NetworkChecker::getInstance().checkNetwork([](bool isOnline) {
        const bool hasLoggedInMeanwhile = !PellSocApi::isNO();
        if (isOnline && !hasLoggedInMeanwhile) Connection::sendSaveToMobServer();
    });
}

} // namespace

// Called when the player enters the map. This panel is in front of the map, and shows the player's lives and gold and some
// buttons.
void MainPanel::onCreated() {
    Container::onCreated(); // creates the panel's children from its layout

    // Make the new panel available to the rest of the game.
    instance = this;
    isShowingPopup = false; // only true while the shop is opening
    setName("mapPanel");

    // Find the parts that show the lives and the gold. "Seeds" is an older name for gold.
    panelLife_ = &getChild<Container>("panelLife");
    panelSeeds_ = &getChild<Container>("panelSeeds");

    // When the player gets a life, the number of lives grows for a moment. Move the number's pivot to its centre, so that it
    // grows in all directions. The number itself stays in the same place.
    tfLives_ = &panelLife_->getChild<rt::Text>("tfLives");
    const rt::Point middle = tfLives_->localBounds().centre();
    tfLives_->setPivot(middle.x, middle.y);
    tfLives_->setPosition(tfLives_->x() + middle.x, tfLives_->y() + middle.y);

    // Destroy the panel's content when the player leaves the map.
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

// Called when the player's data has changed, for example the number of lives. Updates the panel.
void MainPanel::onUserUpdated() {
    startRecoveryLifeTimer(); // counts down to the next life; ends by itself if no life is missing
    updateCounters();         // lives and gold
    updateButtons();          // for example the number of letters

    // The New Year amulet is a booster that refills all lives every hour. If the player owns this amulet, ask the game server
    // once when the next refill is.
    const bool ownsNewYearAmulet = UserBoosters::hasAmulet(std::to_string(ShopListItems::AMULET_OF_NEW_YEAR));
    if (ownsNewYearAmulet && !newYearAmuletUpdateSent_) {
        newYearAmuletUpdateSent_ = true;
        Connection::updateNewYearAmulet();
    }
}

rt::DisplayObject* MainPanel::getWheelBtn() const { return findChild("btnWheel"); }

void MainPanel::setBtnWheelVisible(bool on) {
    getWheelBtn()->setVisible(on);
    updateActionButtons();
}

// -- lives and gold

void MainPanel::startRecoveryLifeTimer() {
    if (!lifeRecoveryTimer_)
        lifeRecoveryTimer_ = rt::timers().everyMilliseconds(lifeRecoveryTimerInterval, this, [this] { updatePanels(); });
}

void MainPanel::stopRecoveryLifeTimer() { rt::timers().cancel(lifeRecoveryTimer_); }

// Called once per second while a life is missing. Counts down the seconds until the player gets the next life, and updates the
// panel.
void MainPanel::updatePanels() {
    User& player = Main::player;
    if (player.life >= player.max_life) {
        // The player has all lives. Stop the countdown, and reset it for the next time.
        stopRecoveryLifeTimer();
        player.setTimeLeftForNewLife(User::DEFAULT_LIFE_REFILL_TIME);
    } else if (player.timeLeftForNewLife() > 0) {
        // One more second has passed.
        player.setTimeLeftForNewLife(player.timeLeftForNewLife() - 1);
    } else {
        // The countdown has ended. Give the player the new life, and start the next countdown.
        addRefilledLife();
    }

    updateCounters();
    updateButtons();
}

// Called when the countdown to the next life has ended. If the life has really refilled, gives it to the player, and starts the
// next countdown.
void MainPanel::addRefilledLife() {
    User& player = Main::player;
    const int previousLives = player.life;
    Map::updateLivesFromSave(); // adds the lives that have refilled
    const bool hasNewLife = player.life > previousLives;
    if (!hasNewLife) return; // the life still needs a moment, so updatePanels() tries again later

    player.setTimeLeftForNewLife(User::DEFAULT_LIFE_REFILL_TIME);
    addMagicToLivesPanel(); // lets the number of lives grow for a moment

    // For a player with an account, the game server counts the lives itself. A guest has no account.
    const bool isGuest = PellSocApi::isNO();
    if (isGuest) uploadGuestSave();
}

void MainPanel::addMagicToLivesPanel() {
    rt::clock().tween(tfLives_, 0.2, rt::Ease::InBounce).scaleTo(1.4).onComplete([this] {
        rt::clock().tween(tfLives_, 0.1, rt::Ease::InBounce).scaleTo(1);
    });
}

// Updates the lives and the gold on the panel. Called when the panel is created, when the player's data has changed, and every
// second while a life is missing.
void MainPanel::updateCounters() {
    // Find out whether the player has endless lives. This also corrects the number of lives.
    const bool haveEndlessLivesEnded = updateEndlessLives();

    // While the wheel of fortune turns or a spinner is shown, keep the old numbers. A new panel must show its first numbers at
    // once.
    const bool isNewPanel = !hasShownCounters_;
    if (areCountersPaused() && !isNewPanel) return;

    // Show the current numbers.
    showGold();
    showLives();
    hasShownCounters_ = true;

    // When the endless lives end, the infinity signs disappear. Show particles in their place.
    if (haveEndlessLivesEnded)
        for (const char* const sign : infinitySigns) showIceParticles(panelLife_->getChild(sign).bounds().centre());
}

// Some boosters give the player endless lives for a limited time. Finds out whether the player has such a booster now, and
// corrects the number of lives. Returns true if the endless lives have just ended.
bool MainPanel::updateEndlessLives() {
    const bool wereEndless = areLivesEndless_;
    areLivesEndless_ = PlayerSave::hasEndlessLives(UserBoosters::list());

    // When the endless lives end, the player gets back the real number of lives. Missing lives begin to refill.
    const bool haveEnded = wereEndless && !areLivesEndless_;
    if (haveEnded) {
        Map::updateLivesFromSave(); // reads the real number of lives from the save
        startRecoveryLifeTimer();   // counts down to the next life
    }

    // Reduce the lives to the maximum. With endless lives, the player always has the maximum.
    limitLives(Main::player, areLivesEndless_);
    return haveEnded;
}

// `panelSeeds_` shows the gold, in spite of its name and the name of its text field.
void MainPanel::showGold() { panelSeeds_->setTextOf("tfTime", std::to_string(Main::player.coins())); }

// Shows the number of lives and the time until the next life. If the player has endless lives, infinity signs replace both texts.
void MainPanel::showLives() {
    const User& player = Main::player;
    const bool areFull = player.life == player.max_life;

    // Prepare the two texts. For example, `number` is "3", and `time` is "12:34". If no life is missing, `time` is "5/5". With
    // endless lives, both texts stay empty.
    std::string number, time;
    if (!areLivesEndless_) {
        number = std::to_string(player.life);
        time = areFull ? fmt::format("{}/{}", player.life, player.max_life) : GameUtils::getLifeTime(player.timeLeftForNewLife());
    }

    // Show the texts or the infinity signs.
    tfLives_->setText(number);
    panelLife_->setTextOf("tfTime", time);
    for (const char* const sign : infinitySigns) panelLife_->getChild(sign).setVisible(areLivesEndless_);

    // The player can only buy lives if a life is missing. Otherwise, disable the button for buying lives.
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

// Adds three objects to this panel, if they are missing: the login button, and two panels that slide out from behind round
// buttons. Called often, because Display::switchScreen() removes some of these objects when it opens a screen.
void MainPanel::addMissingSlideOutPanels() {
    if (!Display::isMap()) return;

    // Create the panels that do not exist yet.
    if (!Main::settingsPanelInstance) Main::settingsPanelInstance = rt::make<SettingsPanelMobile>();
    if (!Main::gpgPanelInstance) Main::gpgPanelInstance = rt::make<GPGPanelMobile>();

    // Put each object behind its round button, unless it is already on this panel.
    const auto addBehind = [this](const char* button, const rt::DisplayObjectPtr& object) {
        const bool isMissing = object->parent() != this;
        if (isMissing) addAt(object, indexOf(getChild(button)));
    };
    addBehind("btnSettings", Main::settingsPanelInstance);
    addBehind("btnGPlay", Main::gpgPanelInstance);
    addBehind("btnGPlay", Main::socNetworkPanelInstance); // the login button, which exists since the start of the game
}

} // namespace hollyfen
