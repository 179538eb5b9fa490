#include "shop/PurchaseProofPopUp.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "analytics/OrvoStatWrapper.h"
#include "app/Display.h"
#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "runtime/data/Guard.h"
#include "server/Connection.h"
#include "shop/BuySeedsPopup.h"
#include "shop/ShopParts.h"
#include "toolkit/buttons/ButtonWithPrice.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

namespace hollyfen {
namespace {

// Add this offset to a booster's id to get the number of the text that explains the booster in the mini-game's rules.
constexpr int boosterRuleTextOffset = 5;
constexpr std::string_view giverPrefix = "quest_dialog_";

// Returns true if the player buys a single booster at a special price, for immediate use in a level or in the mini-game. In the
// shop, boosters are sold in larger quantities.
bool isSoldAsLevelBooster(const Booster& item) {
    const int id = item.numericId();
    const bool isPlaying = Display::isGame() || Display::isMinesweeperGame();
    const bool isUsedAtOnce = std::ranges::count(ShopListItems::IMMEDIATE_USE_LIST, id) > 0;
    return isPlaying && item.getLevelPrice() > 0 && !ShopListItems::isBossDamage(id) && !isUsedAtOnce;
}

std::string descriptionOf(const Booster& item) {
    if (Display::isMinesweeperGame() && item.type() == Booster::TYPE_BOOSTER)
        return LangManager::get("text_rool_game_" + std::to_string(item.numericId() + boosterRuleTextOffset));
    return LangManager::get("booster_description_" + item.id);
}

int placeOfPurchase() {
    if (Display::isMenu()) return OrvoStatWrapper::PAY_FROM_ACTION;
    if (Display::isMap()) return OrvoStatWrapper::PAY_FROM_SHOP;
    return OrvoStatWrapper::PAY_FROM_GAME;
}

void track(const char* path) { KontagentApiWrapperMobile::instance().trackEvent(path); }

} // namespace

// Called when the player wants to buy an item. Opens the window that asks them to confirm this. Calls `bought` after the
// purchase, and `closed` when the window has closed.
void PurchaseProofPopUp::askToBuy(Booster& item, OwnedCallback<> bought, OwnedCallback<> closed) {
    const bool canOpen = prepareToOpen(); // false if the window is already open, or if a loading screen is visible
    if (!canOpen) return closed();

    // In a level or in the mini-game, the player usually buys a single booster. In the shop, the player buys a pack.
    item.isLevelBooster = isSoldAsLevelBooster(item);

    // Store what the window needs, and show it.
    item_ = item.shared_from_this();
    onAccepted_ = std::move(bought);
    onClosed_ = std::move(closed);
    show();
}

void PurchaseProofPopUp::buyQuest(const QuestSkip& quest, OwnedCallback<> confirmed) {
    if (!prepareToOpen()) return;
    quest_ = quest;
    onAccepted_ = std::move(confirmed);
    show();
}

// Returns true if the window can open now. If a loading screen is shown, destroys the window and returns false.
bool PurchaseProofPopUp::prepareToOpen() {
    if (currentState() != CREATED) return false;
    if (!LevelLoadingPanel::onScreen) return true;
    destruct();
    return false;
}

// Fills the window that asks the player to confirm a purchase for gold. The player either buys an item, or pays to skip a quest.
void PurchaseProofPopUp::fillLayout() {
    if (item_)
        showItem();
    else
        showQuestToSkip(); // there is no item, so the player wants to skip a quest
    updatePriceAndAmount();
    keepGoldUpdated(*this); // shows how much gold the player has
    onPress("buy_button", LangManager::get(item_ ? "button_buy" : "skip"), [this] { confirm(); });
}

void PurchaseProofPopUp::showItem() {
    setTextOf("header", LangManager::get("booster_name_" + item_->id));
    setTextOf("desc_text", descriptionOf(*item_));
    showPictureIn(*this, "picture", item_->iconTexture());
}

void PurchaseProofPopUp::showQuestToSkip() {
    setTextOf("header", LangManager::get("proof_quest_purchase"));
    setTextOf("desc_text", LangManager::getText("skip_quest_text", LangManager::get("quest_title_" + std::to_string(quest_.id))));
    setTextOf("amount", {});
    const std::string giver = quest_.giver.substr(std::min(giverPrefix.size(), quest_.giver.size()));
    showPictureIn(*this, "picture", textureOf(Root3dAsset::ATLAS_ICONS, giver + "_quest_icon"));
}

void PurchaseProofPopUp::updatePriceAndAmount() {
    price_ = item_ ? Connection::priceOf(*item_, item_->isLevelBooster) : quest_.skipPrice;
    getChild<ButtonWithPrice>("buy_button").setPrice(std::to_string(price_));
    if (!item_) return;
    itemCount_ = item_->isLevelBooster ? 1 : item_->getCount();
    setTextOf("amount", amountText(*item_, itemCount_));
}

void PurchaseProofPopUp::onShow() {
    BasePopUp::onShow();
    track("boosterpopup/show");
}

// Called when the player presses the button that confirms the purchase.
void PurchaseProofPopUp::confirm() {
    if (isClosingOrClosed() || BuySeedsPopup::isOpen()) return; // the window is closing, or the player is buying gold

    // Without an item, the player pays to skip a quest. The function `onAccepted_` then takes the gold and ends the quest.
    if (!item_) {
        hide();
        return onAccepted_();
    }

    // The price may have changed since the window has opened, for example because a sale has ended. If the player would now pay
    // more or get less, do not buy the item yet. Only show the new price and amount. The player can then confirm again.
    const int shownPrice = price_, shownCount = itemCount_;
    updatePriceAndAmount(); // sets `price_` and `itemCount_` to the current values
    if (price_ > shownPrice || itemCount_ < shownCount) return showFailureMessage("sale_is_over"_text);

    // The price is still valid.
    buyItem();
}

// Called when the player has confirmed that they want to buy an item. Buys the item for gold. If the purchase fails, the window
// stays open, so that the player can try again.
void PurchaseProofPopUp::buyItem() {
    track("boosterpopup/buy"); // for the statistics
    HelperHF::hideBigArrow();  // the arrow of the tutorial, if there is one

    // Define what happens after the purchase. The window may have closed by then, so copy its values.
    const int price = price_, count = itemCount_, id = item_->numericId(), place = placeOfPurchase();
    const auto afterPurchase = [=, window = rt::Weak<PurchaseProofPopUp>(this), accepted = onAccepted_] {
        SoundManager::playSound(MSound::GOLD_SPENT);
        track("boosterpopup/buydone");
        OrvoStatWrapper::trackPaymentVirtual(price, count, {}, Main::player.level(), id, std::to_string(place));
        if (window) window->hide();
        accepted(); // tells the code that has opened this window, which can now use the item
    };
    const OwnedCallback<> onBought(rt::permanentCallbackOwner(), afterPurchase); // is called even if the window has closed

    // Start the purchase. Both functions take the player's gold, which older names call "seeds".
    if (item_->isLevelBooster)
        Connection::buyLevelBooster(item_, onBought); // buys a single booster during a level or the mini-game
    else
        Connection::buyBoosterForSeeds(item_, onBought); // buys a pack, as in the shop
}

void PurchaseProofPopUp::destruct() {
    const OwnedCallback<> closed = std::exchange(onClosed_, {});
    if (item_) item_->isLevelBooster = false;
    SingletonDialog::destruct();
    rt::runGuarded("after a confirmation", closed);
}

} // namespace hollyfen
