#include "shop/ReturnGoldPopup.h"

#include "base/lang/LangManager.h"
#include "server/Connection.h"

namespace hollyfen {

void ReturnGoldPopup::show() {
    refundedGold_ += Connection::refundMoneyAmount;
    const bool another = Connection::refundMoneyAmount != 0 && currentState() != CREATED;
    // If the window is still open from an earlier refund, it must now show the sum of both refunds.
    another ? rebuildWindow() : Dialog::show();
}

void ReturnGoldPopup::fillLayout() {
    setTextOf("header", LangManager::get("return_title"));
    setTextOf("desc_text", LangManager::get("return_desc"));
    setTextOf("amount", std::to_string(refundedGold_));
    onPress("btnAccept", LangManager::get("button_accept"), [this] { hide(); });
}

} // namespace hollyfen
