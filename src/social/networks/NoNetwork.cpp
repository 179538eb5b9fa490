#include "social/networks/NoNetwork.h"

#include "runtime/device/Device.h"

namespace hollyfen {

void NoNetwork::getAppUserInfo(UsersCallback callback) {
    const auto player = std::make_shared<SocApiUser>();
    player->network_id = getUserNetworkId();
    player->first_name = player->last_name = "Player";
    callback({player});
}

void NoNetwork::getProfiles(const UserIds&, UsersCallback callback) { getAppUserInfo(std::move(callback)); }

std::string NoNetwork::getLanguage() const { return rt::device().info->language() == "ru" ? "ru" : "en"; }

} // namespace hollyfen
