#include "social/PellSocApi.h"

#include "app/Main.h"
#include "assets/Res.h"
#include "base/CRC32.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "server/MobileDevicePropertiesUtil.h"
#include "social/FriendsLoader.h"
#include "social/FriendsManager.h"
#include "social/networks/FBMNetwork.h"
#include "social/networks/MMMNetwork.h"
#include "social/networks/NoNetwork.h"
#include "social/networks/OKMNetwork.h"
#include "social/networks/VKMNetwork.h"

namespace hollyfen {
namespace {

std::string current = PellSocApi::NO;
rt::Value parameters;
OwnedCall<> completed;
rt::Owner starting; // owner of the listener for the event API_READY

rt::Value socialSettings() { return rt::json::parse(Res::mob_urls).value_or(rt::Value())["social"]; }

} // namespace

rt::Dispatcher& PellSocApi::GLOBAL_DISPATCHER() {
    static rt::Dispatcher dispatcher;
    return dispatcher;
}

const std::string& PellSocApi::network() { return current; }
void PellSocApi::setNetwork(const std::string& code) {
    current = code;
    configure(); // also sets `auth_key`, with which the game signs its commands to the game server
}
const rt::Value& PellSocApi::startParams() { return parameters; }

void PellSocApi::init(const rt::Value& startParams, OwnedCall<> callback) {
    completed = std::move(callback);
    // `parameters` must always be a record, because FBMNetwork stores the player's id in this record.
    parameters = startParams.isRecord() ? startParams : rt::Value::record();
    // If the code of the social network is unknown, getNetworkNameByKey() returns NO, and the player becomes a guest.
    if (startParams.has("network")) setNetwork(getNetworkNameByKey(startParams["network"].text()));
    configure();
    FriendsLoader::abandonLoad();

    GLOBAL_DISPATCHER().off(NetworkEvent::API_READY, &starting);
    GLOBAL_DISPATCHER().on(NetworkEvent::API_READY, &starting, &PellSocApi::loadFriends);
    api = createApi();
    api->start();
}

rt::Value PellSocApi::settingsOf(const std::string& code) { return socialSettings()[code]; }

void PellSocApi::configure() {
    if (getNetworkNameByKey(current) == NO) return; // if the player is a guest, keep the settings of the previous social network
    const rt::Value own = settingsOf(current);
    auth_key = socialSettings()["auth_key"].text();
    if (isFb()) FBMNetwork::APP_ID = own["id"].text();
    APP_GROUP_URL = own["group"].text();
    if (own.has("app")) APP_URL = own["app"].text();
}

std::shared_ptr<SocApiNetwork> PellSocApi::createApi() {
    if (isFb()) return std::make_shared<FBMNetwork>(parameters);
    if (isVK()) return std::make_shared<VKMNetwork>(parameters);
    if (isOK()) return std::make_shared<OKMNetwork>(parameters);
    if (isMM()) return std::make_shared<MMMNetwork>(parameters);
    return std::make_shared<NoNetwork>(parameters);
}

void PellSocApi::loadFriends() {
    GLOBAL_DISPATCHER().off(NetworkEvent::API_READY, &starting);
    const auto loader = friendsLoader = std::make_shared<FriendsLoader>(api);
    loader->on(FriendsLoader::FRIENDS_LOADED, loader.get(), [] {
        GLOBAL_DISPATCHER().dispatch(NetworkEvent::INIT_OK);
        const OwnedCall<> call = completed; // a copy, because the callback may call init(), which replaces `completed`
        call();
    });
    loader->load();
}

std::string PellSocApi::network_user_id() {
    // If the player's login to the social network is not valid at the moment, return the id from the save.
    const bool isLoggedOut = !isNO() && isApiNO();
    if (isLoggedOut) return SharedManager::getStoreData("as/" + current)["user"]["uid"].text();
    return api ? api->getUserNetworkId() : std::string();
}
std::string PellSocApi::loginData() { return api ? api->loginData() : std::string(); }
const SocApiUserPtr& PellSocApi::socApiUser() { return FriendsManager::instance().me; }
std::string PellSocApi::third_part_id() { return socApiUser() ? socApiUser()->third_party_id : std::string(); }
bool PellSocApi::isApiNO() { return dynamic_cast<const NoNetwork*>(api.get()) != nullptr; }

std::string PellSocApi::KT_network_user_id() {
    const rt::Value save = Connection::load();
    std::string id;
    if (!isNO()) id = third_part_id().empty() ? save["user"]["uid"].text() : third_part_id();
    if (id.empty()) id = MobileDevicePropertiesUtil::getSomeID();
    return std::to_string(CRC32::checkSum(id));
}

std::string PellSocApi::getNetworkNameByKey(const std::string& code) {
    for (const char* const known : {FBMOBILE, VKMOBILE, OKMOBILE, MMMOBILE})
        if (code == known) return code;
    return NO;
}

void PellSocApi::fbAction(const FBAction& action, const rt::Value& params) {
    if (!isFb()) return;
    if (auto* const facebook = dynamic_cast<FBMNetwork*>(api.get()))
        rt::guarded("Facebook action", [&] { facebook->sendAction(action, params); });
}

void PellSocApi::getProfiles(const std::vector<std::string>& ids, SocApiNetwork::UsersCall callback) {
    if (api) api->getProfiles(ids, std::move(callback));
}

} // namespace hollyfen
