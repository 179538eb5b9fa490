#include "shop/ReturnGoldPopup.h"

#include "base/lang/LangManager.h"
#include "server/Connection.h"

namespace hollyfen {

void ReturnGoldPopup::show() {
    amount_ += Connection::refundMoneyAmount;
    const bool another = Connection::refundMoneyAmount != 0 && currentState() != CREATED;
    // If the window is still open from an earlier refund, it must now show the sum of both refunds.
    another ? recreate() : Dialog::show();
}

void ReturnGoldPopup::fillLayout() {
    setTextOf("header", LangManager::get("return_title"));
    setTextOf("desc_text", LangManager::get("return_desc"));
    setTextOf("amount", std::to_string(amount_));
    onPress("btnAccept", LangManager::get("button_accept"), [this] { hide(); });
}

} // namespace hollyfen
