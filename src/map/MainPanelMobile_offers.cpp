#include "map/MainPanelMobile.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/BodyEvent.h"
#include "base/Dispatchers.h"
#include "base/GameConstants.h"
#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "data/SeedPacksList.h"
#include "map/GPGPanelMobile.h"
#include "map/SaleBadge.h"
#include "notices/StartWindowsManager.h"
#include "quests/QuestManager.h"
#include "quests/storage/QuestMobileLocalStorage.h"
#include "quests/views/QuestsListView.h"
#include "runtime/anim/Clock.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/SeedsSaleDialog.h"
#include "shop/ShopDialogMobile.h"
#include "shop/billing/InAppPurchaseManger.h"

namespace hollyfen {
namespace {

constexpr double secondsBetweenNetworkChecks = 5, secondsUntilUpload = 1;
constexpr double labelFadeSeconds = 2;
constexpr double questsReloadDelay = 2000; // milliseconds

// These two variables are not members of the panel, because they must keep their values when the panel is destroyed.
bool wasShopOnSale = false; // when updateShopLabel() was last called
std::weak_ptr<rt::DelayedCall> nextNetworkCheck;

// Uploads the save, unless the player has already chosen between two saves. If the save server has a different save of this
// player, it answers the upload with this save, and the game lets the player choose one of them.
void compareSaveWithServer() {
    const bool hasChosenSave = SharedManager::getSetting(SharedManager::KEY_COOKIES, SharedManager::HAS_SYNCHRONIZED).boolean();
    if (hasChosenSave) return;
    rt::clock().afterSeconds(secondsUntilUpload, rt::permanentCallbackOwner(), [] { Connection::sendSaveToMobServer(); });
}

// Called when the player enters the map without an internet connection. Checks the connection every five seconds. As soon as the
// game is online, requests the sales and compares the player's save with the server. This also works if the player has left the
// map.
void requestSalesWhenOnline() {
    rt::clock().remove(nextNetworkCheck.lock()); // cancels the check that an earlier call has planned
    NetworkChecker::getInstance().checkNetwork([](bool isOnline) {
        if (isOnline) {
            Connection::getStock(); // requests the current sales
            compareSaveWithServer();
        } else {
            // Still offline: try again in five seconds.
            nextNetworkCheck =
                rt::clock().afterSeconds(secondsBetweenNetworkChecks, rt::permanentCallbackOwner(), requestSalesWhenOnline);
        }
    });
}

bool hasQuests() { return Main::player.level() >= GameConstants::FIRST_LEVEL_WITH_QUESTS && Connection::IS_QUESTS_ENABLE; }

// Loads the current player's quests from the save. Returns null if there are no quests.
std::shared_ptr<QuestMobileLocalStorage> loadQuestStorage() {
    QuestManager::releaseInstance(); // unloads the quests that were loaded before
    if (!hasQuests()) return nullptr;
    const auto storage = std::make_shared<QuestMobileLocalStorage>();
    QuestManager::instance().setLocalStorage(storage); // QuestManager keeps the storage, and reads the quests from the save
    return storage;
}

// Lets QuestManager update the active quests. If the map shows their icons, these are updated too.
void updateQuests(QuestMobileLocalStorage& storage) {
    storage.dispatch(QuestMobileLocalStorage::CHANGE); // QuestManager listens to this event
}

// During a sale, the shop button has a label. Fades this label in or out.
void fadeShopLabel(rt::DisplayObject& label, bool isFadingIn) {
    rt::clock().removeTweens(&label); // an earlier fading may still be running
    label.setVisible(true);
    if (isFadingIn) label.setAlpha(0);
    rt::clock().tween(&label, labelFadeSeconds, rt::Ease::OutQuad).fadeTo(isFadingIn ? 1 : 0).onComplete([&label, isFadingIn] {
        label.setVisible(isFadingIn);
    });
}

} // namespace

// -- sales

// Called when the player enters the map. Keeps the sales on the panel up to date, and shows today's special offer.
void MainPanelMobile::showSalesAndSpecialOffer() {
    listenToSaleUpdates(); // updates the panel whenever the server sends new sales

    // The game has already requested the sales from the server. If the device is offline, this has failed. Then request them
    // again as soon as the device is online.
    if (!NetworkChecker::isOnline()) requestSalesWhenOnline();

    // Show today's special offer. The player pays for it with real money, so wait until the application store has sent the
    // prices.
    SeedPacksList::checkAction(); // starts the countdown if the offer has an end date
    showSpecialOfferWhenLoaded();
}

void MainPanelMobile::listenToSaleUpdates() {
    // The labels "sale" depend on the sales that the server sends.
    Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_SALES, this, &MainPanelMobile::updateActionLabels);
    // The button for the special offer is only visible while the game is online.
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, this, &MainPanelMobile::updateActionButtons);
}

// The special offer costs real money, so it can only be shown when the application store has sent its products.
void MainPanelMobile::showSpecialOfferWhenLoaded() {
    if (InAppPurchaseManger::gotProductsFromStore)
        showSaleDialogIfNeeded();
    else
        Connection::GLOBAL_DISPATCHER().on(NetworkEvent::APP_PRODUCTS_LOADED, this, &MainPanelMobile::onProductsLoaded);
}

void MainPanelMobile::onProductsLoaded() {
    Connection::GLOBAL_DISPATCHER().off(NetworkEvent::APP_PRODUCTS_LOADED, this);
    updateActionButtons();
    showSaleDialogIfNeeded();
}

void MainPanelMobile::showSaleDialogIfNeeded() {
    if (!getChild("sale_btn").isVisible()) return;
    if (SeedsSaleDialog::need_to_show && SeedPacksList::needActionPack())
        StartWindowsManager::instance().add_to_show("SeedsSaleDialog");
    Connection::GLOBAL_DISPATCHER().on(BodyEvent::COINS_ACTION_COMPLETE, this, &MainPanelMobile::updateActionButtons);
}

void MainPanelMobile::updateActionLabels() {
    saleBadge_->update();
    updateQuestButtons();
    updateShopLabel();
}

// Called when the panel on the map is created, and when the sales in the shop change. During a sale, the shop button has a label.
void MainPanelMobile::updateShopLabel() {
    auto& label = getChild<Container>("btnShop").getChild<Container>("action_label");
    const bool isOnSale = ShopDialogMobile::isStockItemsAvailable();
    if (isOnSale) {
        label.setTextOf("txt_sale", LangManager::get("action")); // the word "Sale" in the player's language
        label.setPosition(80, -1);
    }

    // If a sale has begun or ended since the last call, fade the label in or out. Otherwise, show or hide it at once.
    if (isOnSale != wasShopOnSale)
        fadeShopLabel(label, isOnSale);
    else
        label.setVisible(isOnSale);
    wasShopOnSale = isOnSale;
}

// -- quests

void MainPanelMobile::listenToQuestUpdates() {
    Dispatchers::network().on(NetworkEvent::AUTH_OK, this, &MainPanelMobile::notifyQuestProfileChange);
    Dispatchers::network().on(NetworkEvent::UPDATE_USER, this, &MainPanelMobile::showFirstQuests);
    notifyQuestProfileChange(); // loads the quests after a short delay
}

void MainPanelMobile::notifyQuestProfileChange() {
    const bool isReloadPlanned = questsReloadTimer_ != 0;
    if (isReloadPlanned)
        reloadQuests();
    else
        questsReloadTimer_ = rt::timers().afterMilliseconds(questsReloadDelay, this, [this] { reloadQuests(); });
}

// Shows the list of quests if the player reaches the first level with quests while the map is open.
void MainPanelMobile::showFirstQuests() {
    const bool isListShownOrPlanned = questsList_ || questsReloadTimer_ != 0;
    if (!isListShownOrPlanned && hasQuests()) notifyQuestProfileChange();
}

void MainPanelMobile::reloadQuests() {
    rt::timers().cancel(questsReloadTimer_);
    removeQuests();
    showQuests();
}

// Called for example shortly after the player has entered the map, and after a login. The old list of quests is already removed.
// Loads the player's quests, and creates a new list at the right edge of the map.
void MainPanelMobile::showQuests() {
    const auto storage = loadQuestStorage();
    if (!storage) return; // the player has no quests yet

    // Create the list. It adds an icon for each quest to `questsHolder_`.
    questsHolder_ = rt::make<rt::Sprite>();
    questsHolder_->setName("quests");
    questsList_ = std::make_shared<QuestsListView>(*questsHolder_);
    updateQuests(*storage); // updates the player's progress, and the icons

    addQuestList(questsHolder_);   // adds the list to this panel
    if (!Display::isMap()) return; // the player is already leaving the map, so the list needs no position

    // Move the list to the right edge without an animation. Without this step, updateQuestButtons() would let the list slide in
    // from the upper left corner.
    const rt::Point place = questsPosition();
    questsHolder_->setPosition(place.x, place.y);
    updateQuestButtons(); // also sets the size of the list
}

// Adds the list of quests to this panel, so that it can never cover the button for the game services (`btnGPlay`) or the panel
// that slides out from behind this button.
void MainPanelMobile::addQuestList(const rt::SpritePtr& questList) {
    const bool hasSlideOutPanel = Main::gpgPanelInstance && Main::gpgPanelInstance->parent() == this;
    const int layer = hasSlideOutPanel ? indexOf(*Main::gpgPanelInstance) : indexOf(getChild("btnGPlay"));
    addAt(questList, layer);
}

void MainPanelMobile::removeQuests() {
    if (const auto list = std::exchange(questsList_, nullptr)) list->removeAllIcons();
    if (const auto holder = std::exchange(questsHolder_, nullptr)) holder->dispose();
}

// Called when the player leaves the map. If a level begins before the quests have loaded, loads the quests now, so that the level
// counts towards the quests.
void MainPanelMobile::closeQuestList() {
    const bool wasReloadPlanned = questsReloadTimer_ != 0;
    rt::timers().cancel(questsReloadTimer_);
    removeQuests();
    const bool hasLevelBegun = Display::isGame() || Display::isMinesweeperGame();
    if (!wasReloadPlanned || !hasLevelBegun) return;
    if (const auto storage = loadQuestStorage()) updateQuests(*storage);
}

} // namespace hollyfen
