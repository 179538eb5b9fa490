#include "server/Connection.h"

#include "analytics/KontagentApiWrapperMobile.h"
#include "base/TimeoutUtil.h"
#include "base/lang/LangManager.h"
#include "level/dialogs/BoosterUnlockedDialog.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/MessageDialog.h"

namespace hollyfen {

// Not built yet.
void Connection::sendSaveToMobServer(bool, const std::string&, const std::string&, OwnedCall<>, const std::string&) {}
void Connection::getStock() {}         // Not built yet.
void Connection::onUseBtnCallback() {} // Not built yet.
void Connection::sendAdLinkData() {}   // Not built yet.

void Connection::sendAdLinkData_complte(const std::string& answer) {
    IsSendAdLinkDataComplte = true;
    invokeArguments.clear();
    const rt::Value news = parseResponse(answer);
    if (news["notify_received_award_recently"].boolean())
        MessageDialog::getInstance().showMessage(LangManager::getText("bonus_header"),
                                                 LangManager::getText("notify_received_award_recently"));

    auto& analytics = KontagentApiWrapperMobile::instance().api;
    const std::string player = PellSocApi::KT_network_user_id();
    const rt::Value gifts = news["notify_reward"];
    if (gifts.isList()) {
        TimeoutUtil::timeout(rt::forever(), 30, [gifts] { BoosterUnlockedDialog::getInstance().showAdLinkGift(gifts); });
        analytics.trackRMK(player, kt_notify_reward_id, kt_notify_reward_desc, load()["user"]["level"].integer(),
                           daysInActive[PellSocApi::network()], kt_notify_n, kt_notify_slice);
    }
    analytics.trackEvent(
        player, gifts.isList() ? "success" : "failure",
        rt::Value::record({{"subtype1", "ad_reward"}, {"subtype2", "android"}, {"subtype3", kt_notify_reward_id}}));
}

int Connection::countBoosters(const rt::Value& list) {
    int count = 0;
    for (const rt::Value& entry : list.items()) count += entry["count"].integer();
    return count;
}

} // namespace hollyfen
