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

bool LastChanceDialog::showUseOrBuyButton(const std::string& buyLabel) {
    const bool owned = item_ && UserBoosters::getCountById(rt::Value(item_->id).integer()) > 0;
    onPress("use_button", LangManager::get("button_continue"), [this] { useItem(); }).setVisible(owned);
    onPress("buy_button", buyLabel, [this] { buyItem(); }).setVisible(item_ && !owned);
    keepPriceUpdated(*this, "buy_button", item_);
    onTakingItemChanged(isTakingItem_);
    return owned;
}

void LastChanceDialog::setTakingItem(bool on) {
    isTakingItem_ = on;
    onTakingItemChanged(on);
}

void LastChanceDialog::useItem() {
    if (isTakingItem_ || isClosingOrClosed()) return;
    setTakingItem(true);
    LevelLoadingPanel::getInstance().holdSpinner();
    const auto taken = [window = rt::Weak<LastChanceDialog>(this)](bool) {
        LevelLoadingPanel::getInstance().releaseSpinner(); // must always be called, even if this dialog no longer exists
        if (window) window->onItemTaken();
    };
    Connection::updateBooster(rt::Value(item_->id).integer(), {rt::permanentOwner(), taken});
}

void LastChanceDialog::buyItem() {
    if (isTakingItem_ || isClosingOrClosed() || !item_) return;
    setTakingItem(true);
    const auto ending = [this](void (LastChanceDialog::*end)()) {
        return OwnedCallback<>(this, [this, end] {
            if (isClosingOrClosed()) return;
            setTakingItem(false);
            (this->*end)();
        });
    };
    Connection::buyBoosterForSeeds(item_, ending(&LastChanceDialog::onItemTaken), ending(&LastChanceDialog::onPurchaseFailed));
}

// -- closing

void LastChanceDialog::onItemTaken() { resumeLevel(item_->getCount()); }

void LastChanceDialog::resumeLevel(const rt::Value& amount) {
    BubbleMain* const level = BubbleMain::getInstance();
    if (isClosingOrClosed()) return;
    if (level && level->gameState == game_) {
        onHideComplete = nullptr;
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
