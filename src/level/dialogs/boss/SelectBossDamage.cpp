#include "level/dialogs/boss/SelectBossDamage.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/BubbleMain.h"
#include "level/dialogs/LevelNavigation.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "map/Map.h"
#include "server/Connection.h"
#include "shop/PurchaseProofPopUp.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {
namespace {

// A choice in this dialog. The choice `bossDamageOptions[n]` below adds n points of damage to each hit on the boss.
struct BossDamageOption {
    const char* descriptionKey;
    int itemId, defaultPrice;
};
constexpr BossDamageOption bossDamageOptions[] = {{"strengthening"_text, 0, 0},
                                                  {"extra_damage"_text, ShopListItems::BOSS_DAMAGE_PLUS_1, 750},
                                                  {"extra_damage"_text, ShopListItems::BOSS_DAMAGE_PLUS_2, 1500}};
constexpr int bossDamageOptionCount = int(std::size(bossDamageOptions));
constexpr int firstBossLevel = 10;

std::string withNumber(const char* child, int damage) { return child + std::to_string(damage); }
ShopListItems::Item shopItemForExtraDamage(int damage) {
    return ShopListItems::getInstance().getBoosterById(bossDamageOptions[damage].itemId);
}
bool isVip() { return UserBoosters::hasAmulet(std::to_string(ShopListItems::VIP_SUBSCRIPTION_NEW)); }

bool isFree(int damage) {
    const bool isFirstFight = Main::player.level() == firstBossLevel && !Main::player.isLevelPlayed(firstBossLevel);
    return damage == 0 || isFirstFight || (damage == 1 && isVip());
}

// Opens the level in the next frame, in which the loading screen sends the event WAS_SHOWN.
void openLevelInNextFrame(LevelLoadingPanel& loadingScreen) {
    static rt::CallbackOwner listenerOwner;
    loadingScreen.on(LevelLoadingPanel::WAS_SHOWN, &listenerOwner, [&loadingScreen] {
        loadingScreen.off(LevelLoadingPanel::WAS_SHOWN, &listenerOwner);
        LevelNavigation::openLevel(Connection::levelData);
    });
}

// Shows the map instead of the loading screen.
void returnToMap(LevelLoadingPanel& loadingScreen) {
    if (Display::isMap())
        loadingScreen.hide();
    else
        Display::switchScreen(Display::MAP_SCREEN); // also hides the loading screen
}

// Called when the player starts a boss level, as soon as the loading screen covers the whole screen.
void openLevelOrOfferLives() {
    LevelLoadingPanel& loadingScreen = LevelLoadingPanel::getInstance();
    Display::getInstance().hideMainGame(); // if the player has just lost a level, removes it from the screen

    if (LevelNavigation::hasLife()) {
        openLevelInNextFrame(loadingScreen);
        LevelNavigation::spendLifeForLevel(); // each attempt costs a life
    } else {
        returnToMap(loadingScreen);
        NoMoreLivesDialog::getInstance().show(); // offers new lives
    }

    // If the map is behind the loading screen now, show the player's latest progress on it.
    if (Display::isMap()) Map::getInstance().updateMap();
}

} // namespace

// Fills the dialog in which the player chooses how hard each hit damages the boss: normally, or with 1 or 2 points of extra
// damage. Called before the dialog appears, and again when the screen was rotated.
void SelectBossDamage::fillLayout() {
    setTextOf("header", LangManager::get("boss_damage"));
    if (hasChild("title_text")) setTextOf("title_text", LangManager::get("boss_damage_desc"));

    // Set up the three choices. `damage` is the extra damage. The layout calls the buttons "damag0", "damag1" and "damag2".
    for (int damage = 0; damage < bossDamageOptionCount; ++damage) {
        setTextOf(withNumber("damag_text_", damage), damage > 0 ? withNumber("+", damage) : LangManager::get("no"));
        setTextOf(withNumber("extra_damage_text_", damage), LangManager::get(bossDamageOptions[damage].descriptionKey));
        onPress(withNumber("damag", damage), LangManager::get("button_continue"),
                [this, damage] { onExtraDamageChosen(damage); });
    }

    // Show the prices. Update them when a sale begins or ends, or when the player's boosters change. If showPrices() already
    // listens to these events, on() does nothing.
    for (const char* const change : {NetworkEvent::UPDATE_SALES, NetworkEvent::UPDATE_USER_BOOSTERS})
        Connection::GLOBAL_DISPATCHER().on(change, this, &SelectBossDamage::showPrices);
    showPrices();
}

// Shows the current prices of the extra damage. Also called while the dialog is open, because a sale or the player's VIP
// subscription may end.
void SelectBossDamage::showPrices() {
    // Write the prices for 1 and 2 points of extra damage. With the VIP subscription, the first point is free.
    for (int damage = 1; damage < bossDamageOptionCount; ++damage) {
        const auto item = shopItemForExtraDamage(damage);
        const int price = item ? Connection::priceOf(*item) : bossDamageOptions[damage].defaultPrice;
        const bool isFreeForVip = damage == 1 && isVip();
        setTextOf(withNumber("count_seed_", damage), std::to_string(isFreeForVip ? 0 : price));
    }

    // Players with the VIP subscription do not need the choice without extra damage. So make its button "damag0" half
    // transparent, and disable it.
    getChild("damag0").setAlpha(isVip() ? 0.5 : 1);
    updateButtons();
}

void SelectBossDamage::enableButtons(bool on) {
    areButtonsEnabled_ = on;
    updateButtons();
}

// Decides which of the three buttons the player can press.
void SelectBossDamage::updateButtons() {
    for (int damage = 0; damage < bossDamageOptionCount; ++damage) {
        const bool isOffered = damage > 0 || !isVip(); // players with the VIP subscription always get extra damage
        getChild(withNumber("damag", damage)).setTouchable(areButtonsEnabled_ && isOffered);
    }
}

// Called when the player has chosen how much extra damage each hit does to the boss: 0, 1 or 2 points.
void SelectBossDamage::onExtraDamageChosen(int damage) {
    if (isClosingOrClosed() || !areButtonsEnabled_) return;

    // If the choice costs nothing, start the level.
    if (isFree(damage)) return startBossLevel(damage);

    // A player without lives cannot start the level. So offer them lives, not extra damage.
    if (!LevelNavigation::hasLife()) return startLevelOrOfferLives();

    // Ask the player whether they want to buy the extra damage. Disable the buttons while this question is open.
    const auto item = shopItemForExtraDamage(damage);
    if (!item) return;
    enableButtons(false);
    const auto onBought = [this, damage] { startBossLevel(damage); };
    const auto onClosed = [this] { enableButtons(true); };
    PurchaseProofPopUp::getInstance().askToBuy(*item, {this, onBought}, {this, onClosed});
}

void SelectBossDamage::startBossLevel(int damage) {
    if (isClosingOrClosed()) return;
    Game::extraDamageToBoss = damage;
    startLevelOrOfferLives();
}

// Closes this dialog and shows the loading screen. Then the level opens or, if the player has no life, a dialog that offers
// lives.
void SelectBossDamage::startLevelOrOfferLives() {
    hide();
    LevelLoadingPanel::getInstance().show(&openLevelOrOfferLives);
}

void SelectBossDamage::onCloseTriggeredHandler() {
    if (isClosingOrClosed()) return;
    if (BubbleMain::getInstance() && !Display::isMap()) Display::switchScreen(Display::MAP_SCREEN);
    Dialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
