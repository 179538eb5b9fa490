#include "level/dialogs/LastChanceDialog.h"

#include "analytics/OrvoStatWrapper.h"
#include "base/lang/LangManager.h"
#include "base/sound/SoundManager.h"
#include "data/Booster.h"
#include "data/UserBoosters.h"
#include "level/BubbleEvent.h"
#include "level/BubbleMain.h"
#include "level/field/BubbleField.h"
#include "server/Connection.h"
#include "shop/ShopParts.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {

void LastChanceDialog::open(int endCode, std::shared_ptr<Game> record, std::shared_ptr<Booster> item) {
    endCode_ = endCode;
    game_ = std::move(record);
    item_ = std::move(item);
    show();
}

bool LastChanceDialog::isTimed() const { return game_->type == Game::ON_TIME; }
bool LastChanceDialog::wasLostToCherryBomb() const { return endCode_ == BubbleMain::END_GAME_CHERRY_BOOM; }
bool LastChanceDialog::hasCherryBomb() { return BubbleField::getInstance() && BubbleField::getInstance()->hasCherryBomb(); }

// -- the offer

// The player has lost the level, but can continue it with an item that gives extra moves or time. If they own this item, shows a
// button to use it, and returns true. Otherwise, shows a button to buy it, with the text `buyLabel`.
bool LastChanceDialog::showUseOrBuyButton(const std::string& buyLabel) {
    // Connect both buttons, but show only one of them. If the shop does not have the item (`item_` is null), show none.
    const bool isItemOwned = item_ && UserBoosters::getCountById(rt::Value(item_->id).integer()) > 0;
    onPress("use_button", LangManager::get("button_continue"), [this] { useItem(); }).setVisible(isItemOwned);
    onPress("buy_button", buyLabel, [this] { buyItem(); }).setVisible(item_ && !isItemOwned);
    keepPriceUpdated(*this, "buy_button", item_); // shows the price on the button

    // This function is also called when the screen is rotated, because the buttons are then created again. If the player is
    // buying or using the item at this moment, subclasses must disable the new buttons.
    onTakingItemChanged(isTakingItem_);
    return isItemOwned;
}

// `on`: true while the player is buying or using the item.
void LastChanceDialog::setTakingItem(bool on) {
    isTakingItem_ = on;
    onTakingItemChanged(on);
}

void LastChanceDialog::useItem() {
    if (isTakingItem_ || isClosingOrClosed()) return;
    setTakingItem(true);
    LevelLoadingPanel::getInstance().holdSpinner();
    // Continue the level even if the server refuses the report (the argument is then false), because the item has already been
    // removed from the player's save.
    const auto onUsed = [window = rt::Weak<LastChanceDialog>(this)](bool) {
        LevelLoadingPanel::getInstance().releaseSpinner(); // must always be called, even if this dialog no longer exists
        if (window) window->onItemTaken();
    };
    Connection::updateBooster(rt::Value(item_->id).integer(), {rt::permanentOwner(), onUsed});
}

void LastChanceDialog::buyItem() {
    if (isTakingItem_ || isClosingOrClosed() || !item_) return;
    setTakingItem(true);
    const auto onBought = [this] {
        if (isClosingOrClosed()) return;
        setTakingItem(false);
        onItemTaken();
    };
    const auto onFailed = [this] {
        if (isClosingOrClosed()) return;
        setTakingItem(false);
        onPurchaseFailed();
    };
    Connection::buyBoosterForSeeds(item_, {this, onBought}, {this, onFailed});
}

// -- closing

void LastChanceDialog::onItemTaken() { resumeLevel(item_->getCount()); }

void LastChanceDialog::resumeLevel(const rt::Value& amount) {
    BubbleMain* const level = BubbleMain::getInstance();
    if (isClosingOrClosed()) return;
    if (level && level->gameState == game_) { // the lost level still exists
        onHideComplete = nullptr;             // do not report the level as lost
        level->dispatcher.dispatch(BubbleEvent(isTimed() ? BubbleEvent::ADD_TIME : BubbleEvent::ADD_MOVES, amount));
        SoundManager::setPaused(false);
    }
    hide();
}

void LastChanceDialog::onCloseTriggeredHandler() {
    if (isTakingItem_ || isClosingOrClosed()) return;
    OrvoStatWrapper::trackMissionFailed(game_->level, game_->getLvlCompletePercentForStat());
    Dialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
