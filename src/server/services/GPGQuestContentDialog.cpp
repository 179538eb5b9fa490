#include "server/services/GPGQuestContentDialog.h"

#include "base/lang/LangManager.h"
#include "shop/ShopDialog.h"
#include "social/PellSocApi.h"

namespace hollyfen {

std::string GPGQuestContentDialog::headerText() const { return LangManager::get("life_recieved_bonus"); }

void GPGQuestContentDialog::onAccept() {
    if (const std::string sender = giftContent_["sender"].text(); !sender.empty() && PellSocApi::api)
        PellSocApi::api->sendRequest(LangManager::get("ny_thanks_request"), {sender});
    if (!isGPGgift_) ShopDialog::getInstance().showShifted();
}

} // namespace hollyfen
