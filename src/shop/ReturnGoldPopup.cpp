#include "shop/ReturnGoldPopup.h"

#include "base/lang/LangManager.h"
#include "server/Connection.h"

namespace hollyfen {

void ReturnGoldPopup::show() {
    refundedGold_ += Connection::refundMoneyAmount;
    const bool isOpenFromEarlierRefund = Connection::refundMoneyAmount != 0 && currentState() != CREATED;
    if (isOpenFromEarlierRefund)
        rebuildWindow(); // the window now shows the sum of both refunds
    else
        Dialog::show();
}

void ReturnGoldPopup::fillLayout() {
    setTextOf("header", LangManager::get("return_title"));
    setTextOf("desc_text", LangManager::get("return_desc"));
    setTextOf("amount", std::to_string(refundedGold_));
    onPress("btnAccept", LangManager::get("button_accept"), [this] { hide(); });
}

} // namespace hollyfen
