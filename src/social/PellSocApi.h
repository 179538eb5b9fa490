#pragma once

#include "base/NetworkEvent.h"
#include "base/OwnedCall.h"
#include "social/SocApiUser.h"
#include "social/networks/FBAction.h"
#include "social/networks/SocApiNetwork.h"

#include <memory>
#include <string>
#include <vector>

namespace hollyfen {

class FriendsLoader;

// Access to the social network on which the player plays. Guests have the network NO.
class PellSocApi {
public:
    static constexpr const char* FBMOBILE = "fbm";
    static constexpr const char* VKMOBILE = "vkm";
    static constexpr const char* OKMOBILE = "okm";
    static constexpr const char* MMMOBILE = "mmm";
    static constexpr const char* NO = "no"; // a guest
    // Names of button states. They are never the value of network().
    static constexpr const char* FB = "fb";
    static constexpr const char* VK = "vk";
    static constexpr const char* OK = "ok";
    static constexpr const char* MM = "mm";
    static constexpr const char* FBMOBILE_NO_COINTS = "fbm_no_coints";

    static rt::Dispatcher& GLOBAL_DISPATCHER();

    // Loads the player and their friends from the network that the start parameter "network" names. Without this parameter, the
    // current network() is used. Ends with the event INIT_OK and the callback. For a guest, both come before init() returns.
    static void init(const rt::Value& startParams, OwnedCall<> callback = {});

    static const std::string& network();
    static void setNetwork(const std::string& code);  // also applies the network's settings
    static inline std::shared_ptr<SocApiNetwork> api; // null before the first init()
    static inline std::shared_ptr<FriendsLoader> friendsLoader;
    static const rt::Value& startParams();

    // Settings of the deployment. Never write the keys to the log.
    static inline std::string auth_key; // signs the commands to the game server; empty until a social network was set
    static inline std::string APP_GROUP_URL, APP_URL;
    static rt::Value settingsOf(const std::string& code); // ids, keys and hosts of one network

    // Data of the player; empty or null until the network has reported them.
    static std::string network_user_id();
    static std::string third_part_id();
    static std::string KT_network_user_id(); // for the analytics services
    static std::string loginData();
    static const SocApiUserPtr& socApiUser();
    static std::string getVkReferrer() { return startParams()["referrer"].text(); }

    static std::string getNetworkNameByKey(const std::string& code); // returns NO if `code` is not one of the four networks
    static bool isFb() { return network() == FBMOBILE; }
    static bool isVK() { return network() == VKMOBILE; }
    static bool isOK() { return network() == OKMOBILE; }
    static bool isMM() { return network() == MMMOBILE; }
    static bool isRUSoc() { return isVK() || isOK() || isMM(); }
    static bool isNO() { return network() == NO; }
    static bool isMobage() { return network() == "mbg"; }
    static bool isMixi() { return network() == "mixi"; }
    static bool isApiNO(); // true if the player is not logged in, even if network() is a social network

    static void fbAction(const FBAction& action, const rt::Value& params); // does nothing if the network is not Facebook
    static void getProfiles(const std::vector<std::string>& ids, SocApiNetwork::UsersCall callback);

private:
    static void configure();
    static std::shared_ptr<SocApiNetwork> createApi();
    static void loadFriends();
};

} // namespace hollyfen
