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

void LastChanceDialog::offerItem(int endCode, std::shared_ptr<Game> record, std::shared_ptr<Booster> item) {
    outcome_ = endCode;
    game_ = std::move(record);
    item_ = std::move(item);
    show();
}

bool LastChanceDialog::isTimed() const { return game_->type == Game::ON_TIME; }
bool LastChanceDialog::wasLostToCherryBomb() const { return outcome_ == BubbleMain::END_GAME_CHERRY_BOOM; }
bool LastChanceDialog::hasCherryBomb() { return BubbleField::getInstance() && BubbleField::getInstance()->hasCherryBomb(); }

// -- the offer

// The player has lost the level, but can continue it with an item that gives extra moves or time. If they own this item, shows a
// button to use it, and returns true. Otherwise, shows a button to buy it, with the text `buyLabel`. Called when the dialog
// opens, and again when the screen was rotated.
bool LastChanceDialog::showUseOrBuyButton(const std::string& buyLabel) {
    // Connect both buttons, but show only one of them. If the shop does not have the item (`item_` is null), show none.
    const bool isItemOwned = item_ && UserBoosters::getCountById(item_->numericId()) > 0;
    onPress("use_button", LangManager::get("button_continue"), [this] { useItem(); }).setVisible(isItemOwned);
    onPress("buy_button", buyLabel, [this] { buyItem(); }).setVisible(item_ && !isItemOwned);
    keepPriceUpdated(*this, "buy_button", item_); // shows the price on the button
    return isItemOwned;
}

// `on`: true while the player is buying or using the item.
void LastChanceDialog::setWaitingForItem(bool on) {
    isWaitingForItem_ = on;
    updateBuyButton();
}

// Called when the player has lost a level and wants to continue it with an item that they own, for example "+5 moves".
void LastChanceDialog::useItem() {
    // Ignore further taps until the server has answered.
    if (isWaitingForItem_ || isClosingOrClosed()) return;
    setWaitingForItem(true);
    LevelLoadingPanel::getInstance().keepSpinnerVisible(); // shows a spinner until allowSpinnerToHide() is called

    // When the server has answered, continue the level. Do this even if the server refuses, because the item has already been
    // removed from the player's save. The spinner must disappear even if this dialog no longer exists.
    const auto onUsed = [window = rt::Weak<LastChanceDialog>(this)](bool) {
        LevelLoadingPanel::getInstance().allowSpinnerToHide();
        if (window) window->onItemTaken();
    };

    // Remove the item from the player's save, and tell the server.
    Connection::updateBooster(item_->numericId(), {rt::permanentCallbackOwner(), onUsed});
}

// Called when the player has lost a level and wants to buy an item to continue it, for example "+5 moves".
void LastChanceDialog::buyItem() {
    // Ignore further taps until the purchase has ended.
    if (isWaitingForItem_ || isClosingOrClosed() || !item_) return;
    setWaitingForItem(true);

    // After the purchase, continue the level.
    const auto onBought = [this] {
        if (isClosingOrClosed()) return;
        setWaitingForItem(false);
        onItemTaken();
    };

    // If the purchase fails, for example because the player has too little gold, the dialog stays open.
    const auto onFailed = [this] {
        if (isClosingOrClosed()) return;
        setWaitingForItem(false);
        onPurchaseFailed();
    };

    // Buy the item for gold, which is called "seeds" here.
    Connection::buyBoosterForSeeds(item_, {this, onBought}, {this, onFailed});
}

// -- closing

void LastChanceDialog::onItemTaken() { resumeLevel(item_->getCount()); }

// Called when the player has got extra moves or extra time for a lost level. Adds them to the level, continues the level, and
// closes the dialog.
void LastChanceDialog::resumeLevel(const rt::Value& extraMovesOrTime) {
    BubbleMain* const level = BubbleMain::getInstance();
    if (isClosingOrClosed()) return;

    // Continue the level, if it still exists. `onHideComplete` would report the level as lost when this dialog has closed, so
    // remove this callback.
    const bool doesLevelExist = level && level->gameState == game_; // `game_` is the level for which this dialog was opened
    if (doesLevelExist) {
        onHideComplete = nullptr;
        level->dispatcher.dispatch(BubbleEvent(isTimed() ? BubbleEvent::ADD_TIME : BubbleEvent::ADD_MOVES, extraMovesOrTime));
        SoundManager::setPaused(false);
    }
    hide();
}

void LastChanceDialog::onCloseTriggeredHandler() {
    if (isWaitingForItem_ || isClosingOrClosed()) return;
    OrvoStatWrapper::trackMissionFailed(game_->level, game_->getLvlCompletePercentForStat());
    Dialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
