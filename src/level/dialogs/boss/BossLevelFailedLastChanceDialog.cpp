#include "level/dialogs/boss/BossLevelFailedLastChanceDialog.h"

#include "analytics/OrvoStatWrapper.h"
#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "data/ShopListItems.h"
#include "shop/ShopParts.h"

namespace hollyfen {

namespace {
constexpr int offeredMoves = 5;
}

void BossLevelFailedLastChanceDialog::showResults(int endCode, const std::shared_ptr<Game>& record) {
    offerItem(endCode, record, ShopListItems::getInstance().getBoosterById(ShopListItems::FIVE_MOVES));
}

// Fills the dialog that offers five extra moves to a player who has lost a level with a boss. Called before the dialog appears,
// and again when the screen was rotated.
void BossLevelFailedLastChanceDialog::fillLayout() {
    // Write why the level was lost, and offer the extra moves: "Get 5 more moves and beat him!".
    setTextOf("header", LangManager::get(wasLostToCherryBomb() ? "header_level_failed_cherrybomb" : "no_more_moves_new"));
    setTextOf("title_text", LangManager::get("yolk_wants_you_dead"));
    setTextOf("desc_text_1", LangManager::getText("get_5_moves", offeredMoves));
    setTextOf("desc_text_2", LangManager::get("to_win"));

    // If the level was lost to a cherry bomb, also write that the extra moves delay the explosion.
    setTextOf("desc_text_3", wasLostToCherryBomb() ? LangManager::get("booster_bonus_cherrybombs") : "");

    // Show the player's gold, and the button to use or buy the extra moves.
    keepGoldUpdated(*this);
    showUseOrBuyButton();
}

void BossLevelFailedLastChanceDialog::onItemTaken() {
    LastChanceDialog::onItemTaken();
    OrvoStatWrapper::trackPaymentVirtual(item_->getPrice(), item_->getCount(), "", Main::player.level(),
                                         ShopListItems::FIVE_MOVES, std::to_string(OrvoStatWrapper::PAY_FROM_GAME));
}

} // namespace hollyfen
