#include "level/dialogs/PackLevelFailedLastChanceDialog.h"

#include "base/lang/LangManager.h"
#include "base/lang/TextKey.h"
#include "data/ShopListItems.h"
#include "level/Game.h"
#include "shop/PackManager.h"
#include "shop/ShopParts.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {
namespace {

Booster::PackContents contentsOf(const ShopListItems::Item& pack) {
    return pack && pack->pack_data() ? *pack->pack_data() : Booster::PackContents();
}

// Tells the server which discount the player has used, for the statistics.
void reportDiscount(int percent) {
    PackManager::saveUserActions("pack_40"); // reported for every discount
    if (percent == 50) PackManager::saveUserActions("pack_50");
}

// Reports to the statistics whether the player has bought the pack, or has lost the level without it.
enum class PackDecision { Bought, Refused };
void reportPackDecision(int level, PackDecision decision) {
    PackManager::instance().update_pack_status("FailsCount", level, decision == PackDecision::Refused ? 1 : 0);
}

std::string bonusText(int amount, const char* unitKey) { return "+" + std::to_string(amount) + " " + LangManager::get(unitKey); }

} // namespace

void PackLevelFailedLastChanceDialog::showResults(int endCode, const std::shared_ptr<Game>& record, int discount) {
    discount_ = discount;
    offerItem(endCode, record, ShopListItems::getInstance().getBoosterById(discount));
}

// Fills the dialog that offers a pack to a player who has lost a level. A pack contains extra moves or seconds at a reduced
// price. Called before the dialog appears, and again when the screen was rotated.
void PackLevelFailedLastChanceDialog::fillLayout() {
    const Booster::PackContents pack = contentsOf(item_);
    setTextOf("header", LangManager::get("pack_header"));
    setTextOf("desc_text", LangManager::get("pack_desc"));

    // Write how many extra moves or seconds the pack contains, for example "+5 moves". The layout has an icon for both, so hide
    // the wrong one.
    setTextOf("desc_text_2", LangManager::get(isTimed() ? "pack_desc_time" : "pack_desc_moves"));
    setTextOf("counter",
              isTimed() ? bonusText(pack.extraSeconds, "sec"_text) : bonusText(pack.extraMoves, "label_moves_left_2"_text));
    getChild(isTimed() ? "moves_icon" : "time_icon").setVisible(false);

    // The pack also delays the explosion of cherry bombs. Say so if there are cherry bombs on the field.
    setTextOf("prolong_cherrybombs", bonusText(pack.extraCherryBombCountdown, "booster_bonus_cherrybombs_text"_text));
    getChild("prolong_cherrybombs").setVisible(hasCherryBomb());

    // Show the discount, for example "-40%", and the button with the price. If the shop does not have the pack, hide the button.
    getChild<Container>("discount_text").setTextOf("percent", "-" + std::to_string(discount_) + "%");
    onPress("buy_button", LangManager::get("button_continue"), [this] { buyItem(); }).setVisible(item_ != nullptr);
    keepPriceUpdated(*this, "buy_button", item_);
}

// The player has bought the pack. Continues the level with the extra moves or seconds that the pack contains.
void PackLevelFailedLastChanceDialog::onItemTaken() {
    reportDiscount(discount_);
    reportPackDecision(game_->level, PackDecision::Bought);
    const Booster::PackContents pack = contentsOf(item_);
    resumeLevel(rt::Value::record({{isTimed() ? "Time" : "Moves", isTimed() ? pack.extraSeconds : pack.extraMoves},
                                   {"CherryBombs", pack.extraCherryBombCountdown}}));
}

void PackLevelFailedLastChanceDialog::onCloseTriggeredHandler() {
    if (!isWaitingForItem_ && !isClosingOrClosed()) reportPackDecision(game_->level, PackDecision::Refused);
    LastChanceDialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
