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

std::string currentNetwork = PellSocApi::NO;
rt::Value storedStartParams;
OwnedCallback<> onInitComplete;
rt::CallbackOwner apiReadyListenerOwner;

rt::Value socialSettings() { return rt::json::parse(Res::mob_urls).value_or(rt::Value())["social"]; }

} // namespace

rt::EventDispatcher& PellSocApi::GLOBAL_DISPATCHER() {
    static rt::EventDispatcher dispatcher;
    return dispatcher;
}

const std::string& PellSocApi::network() { return currentNetwork; }
void PellSocApi::setNetwork(const std::string& code) {
    currentNetwork = code;
    applyNetworkSettings(); // also sets `auth_key`, with which the game signs its commands to the game server
}
const rt::Value& PellSocApi::startParams() { return storedStartParams; }

// Called at the start of the game, and when the player has logged in or out. Connects the game to the player's social network,
// and loads the player's profile and friends. Then calls `callback`.
// `startParams`: contains the code of the social network in the member `network` if the player has changed to another one.
void PellSocApi::init(const rt::Value& startParams, OwnedCallback<> callback) {
    // Stop an earlier login that has not finished yet.
    FriendsLoader::abandonLoad();
    GLOBAL_DISPATCHER().off(NetworkEvent::API_READY, &apiReadyListenerOwner);

    // Choose the social network. If its code is unknown, the player becomes a guest.
    storedStartParams = startParams.isRecord() ? startParams : rt::Value::record(); // without parameters, an empty record
    const bool hasNewNetwork = startParams.has("network");
    setNetwork(hasNewNetwork ? getNetworkNameByKey(startParams["network"].text()) : network());

    // Connect to the network. When this is done, the event API_READY calls loadFriends(). This function loads the player's
    // profile and friends, and then calls `onInitComplete`.
    onInitComplete = std::move(callback);
    GLOBAL_DISPATCHER().on(NetworkEvent::API_READY, &apiReadyListenerOwner, &PellSocApi::loadFriends);
    api = createSocialNetworkApi();
    api->start();
}

rt::Value PellSocApi::settingsOf(const std::string& code) { return socialSettings()[code]; }

// Called when the game has chosen the player's social network. Reads the settings for this network, such as the game's id there.
void PellSocApi::applyNetworkSettings() {
    const bool isGuest = getNetworkNameByKey(currentNetwork) == NO; // a guest is a player without a login
    if (isGuest) return;                                            // there are no settings for guests

    const rt::Value own = settingsOf(currentNetwork); // the settings that belong only to this network
    // This key is the same for all networks. With it, the game signs its commands to the game server.
    auth_key = socialSettings()["auth_key"].text();
    if (isFb()) FBMNetwork::APP_ID = own["id"].text();
    APP_GROUP_URL = own["group"].text();
    if (own.has("app")) APP_URL = own["app"].text(); // not all networks have this address
}

std::shared_ptr<SocApiNetwork> PellSocApi::createSocialNetworkApi() {
    if (isFb()) return std::make_shared<FBMNetwork>(storedStartParams);
    if (isVK()) return std::make_shared<VKMNetwork>(storedStartParams);
    if (isOK()) return std::make_shared<OKMNetwork>(storedStartParams);
    if (isMM()) return std::make_shared<MMMNetwork>(storedStartParams);
    return std::make_shared<NoNetwork>(storedStartParams);
}

// Called when the game is connected to the player's social network. Loads the player's profile and friends.
void PellSocApi::loadFriends() {
    GLOBAL_DISPATCHER().off(NetworkEvent::API_READY, &apiReadyListenerOwner); // the event that has called this function
    const auto loader = std::make_shared<FriendsLoader>(api);
    friendsLoader = loader;

    // When everything is loaded, tell the game that the player can continue.
    loader->on(FriendsLoader::FRIENDS_LOADED, loader.get(), [] {
        GLOBAL_DISPATCHER().dispatch(NetworkEvent::INIT_OK);
        // Call a copy, because the callback may call init(), which replaces the original.
        const OwnedCallback<> callback = onInitComplete;
        callback();
    });

    loader->load();
}

bool PellSocApi::isApiNO() { return dynamic_cast<const NoNetwork*>(api.get()) != nullptr; }

std::string PellSocApi::network_user_id() {
    if (isLoginPending()) return SharedManager::getStoreData("as/" + currentNetwork)["user"]["uid"].text(); // from the save
    return api ? api->getUserNetworkId() : std::string();
}
std::string PellSocApi::loginData() { return api ? api->loginData() : std::string(); }
const SocApiUserPtr& PellSocApi::socApiUser() { return FriendsManager::instance().playerProfile; }
// Returns the id that Facebook gives the player for use by other companies, its "third-party id".
std::string PellSocApi::third_part_id() { return socApiUser() ? socApiUser()->third_party_id : std::string(); }

// Returns the player's id for the statistics services, such as KontagentApi ("KT"). It is a checksum of one of these ids:
// - on Facebook: the id that Facebook gives the player for use by other companies
// - on another social network: the player's id there
// - for a guest: the id of the device
std::string PellSocApi::KT_network_user_id() {
    const rt::Value save = Connection::load(); // contains the player's id on the social network
    const bool isGuest = isNO();
    std::string id;
    if (!isGuest) {
        id = third_part_id(); // only Facebook sends this id
        if (id.empty()) id = save["user"]["uid"].text();
    }
    if (id.empty()) id = MobileDevicePropertiesUtil::getSomeID(); // the id of the device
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
        rt::runGuarded("Facebook action", [&] { facebook->sendAction(action, params); });
}

void PellSocApi::getProfiles(const std::vector<std::string>& ids, SocApiNetwork::UsersCallback callback) {
    if (api) api->getProfiles(ids, std::move(callback));
}

} // namespace hollyfen
