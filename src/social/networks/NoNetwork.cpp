#include "social/networks/NoNetwork.h"

#include "base/GameUtils.h"
#include "runtime/device/Device.h"
#include "server/NetworkChecker.h"
#include "shop/InAppPurchaseManger.h"
#include "toolkit/windows/LevelLoadingPanel.h"

namespace hollyfen {

void NoNetwork::getAppUserInfo(UsersCall callback) {
    const auto player = std::make_shared<SocApiUser>();
    player->network_id = getUserNetworkId();
    player->first_name = player->last_name = "Player";
    callback({player});
}

void NoNetwork::getProfiles(const Ids&, UsersCall callback) { getAppUserInfo(std::move(callback)); }

void NoNetwork::showPaymentOrOrderBox(double, int, const std::string& itemName, const std::string& itemType, OrderCall callback,
                                      OrderCall failed) {
    if (!NetworkChecker::getInstance().networkAvailable()) {
        LevelLoadingPanel::getInstance().hideWithoutCook();
        return GameUtils::activateGlobalTouch();
    }
    const rt::Value order = rt::Value::record({{"itemName", itemName}, {"itemType", itemType}});
    InAppPurchaseManger::buy(
        order, [order, callback](const std::string&) { callback(order); },
        [order, failed](const std::string&) { failed(order); });
}

std::string NoNetwork::getLanguage() const { return rt::device().facts->language() == "ru" ? "ru" : "en"; }

} // namespace hollyfen
