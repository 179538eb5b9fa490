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

std::string bonusText(int amount, const char* unitKey) { return "+" + std::to_string(amount) + " " + LangManager::get(unitKey); }

} // namespace

void PackLevelFailedLastChanceDialog::showResults(int endCode, const std::shared_ptr<Game>& record, int discount) {
    discount_ = discount;
    open(endCode, record, ShopListItems::getInstance().getBoosterById(discount));
}

void PackLevelFailedLastChanceDialog::fillLayout() {
    const Booster::PackContents pack = contentsOf(item_);
    setTextOf("header", LangManager::get("pack_header"));
    setTextOf("desc_text", LangManager::get("pack_desc"));
    setTextOf("desc_text_2", LangManager::get(isTimed() ? "pack_desc_time" : "pack_desc_moves"));
    setTextOf("counter",
              isTimed() ? bonusText(pack.extraSeconds, "sec"_text) : bonusText(pack.extraMoves, "label_moves_left_2"_text));
    getChild(isTimed() ? "moves_icon" : "time_icon").setVisible(false);
    setTextOf("prolong_cherrybombs", bonusText(pack.extraCherryBombMoves, "booster_bonus_cherrybombs_text"_text));
    getChild("prolong_cherrybombs").setVisible(hasCherryBomb());
    getChild<Container>("discount_text").setTextOf("percent", "-" + std::to_string(discount_) + "%");
    onPress("buy_button", LangManager::get("button_continue"), [this] { buyItem(); }).setVisible(item_ != nullptr);
    keepPriceUpdated(*this, "buy_button", item_);
}

// The player has bought the pack. Reports this for the statistics, and continues the level with the contents of the pack.
void PackLevelFailedLastChanceDialog::onItemTaken() {
    PackManager::saveUserActions("pack_40"); // means a discount of at least 40 %
    if (discount_ == 50) PackManager::saveUserActions("pack_50");
    constexpr int notFailed = 0; // the value is 1 if the player has lost the level without buying the pack
    PackManager::instance().update_pack_status("FailsCount", game_->level, notFailed);

    const Booster::PackContents pack = contentsOf(item_);
    resumeLevel(rt::Value::record({{isTimed() ? "Time" : "Moves", isTimed() ? pack.extraSeconds : pack.extraMoves},
                                   {"CherryBombs", pack.extraCherryBombMoves}}));
}

void PackLevelFailedLastChanceDialog::onCloseTriggeredHandler() {
    if (!isTakingItem_ && !isClosingOrClosed()) PackManager::instance().update_pack_status("FailsCount", game_->level, 1);
    LastChanceDialog::onCloseTriggeredHandler();
}

} // namespace hollyfen
