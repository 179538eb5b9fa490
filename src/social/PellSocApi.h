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

// The door to the social network on which the player plays, a guest's included.
class PellSocApi {
public:
    static constexpr const char* FBMOBILE = "fbm";
    static constexpr const char* VKMOBILE = "vkm";
    static constexpr const char* OKMOBILE = "okm";
    static constexpr const char* MMMOBILE = "mmm";
    static constexpr const char* NO = "no"; // a guest
    // Names of states; nobody plays on them.
    static constexpr const char* FB = "fb";
    static constexpr const char* VK = "vk";
    static constexpr const char* OK = "ok";
    static constexpr const char* MM = "mm";
    static constexpr const char* FBMOBILE_NO_COINTS = "fbm_no_coints";

    static rt::Dispatcher& GLOBAL_DISPATCHER();

    // Chooses the network named by the start parameter "network", or that of network(), and loads the player and his friends. It
    // ends with INIT_OK and the callback, for a guest before it returns.
    static void init(const rt::Value& startParams, OwnedCall<> callback = {});

    static const std::string& network();
    static void setNetwork(const std::string& code);  // the game then waits for the player's record
    static inline std::shared_ptr<SocApiNetwork> api; // none before the first init
    static inline std::shared_ptr<FriendsLoader> friendsLoader;
    static const rt::Value& startParams();

    // Settings of the deployment. No key may reach the log.
    static inline std::string auth_key; // signs the commands to the game server; a guest has none
    static inline std::string APP_GROUP_URL, APP_URL;
    static rt::Value settingsOf(const std::string& code); // ids, keys and hosts of one network

    // The player; empty or none before his network has told.
    static std::string network_user_id();
    static std::string third_part_id();
    static std::string KT_network_user_id(); // for the analytics services
    static std::string loginData();
    static const SocApiUserPtr& socApiUser();
    static std::string getVkReferrer() { return startParams()["referrer"].text(); }

    static std::string getNetworkNameByKey(const std::string& code); // "no" for any that is none of the four networks
    static bool isFb() { return network() == FBMOBILE; }
    static bool isVK() { return network() == VKMOBILE; }
    static bool isOK() { return network() == OKMOBILE; }
    static bool isMM() { return network() == MMMOBILE; }
    static bool isRUSoc() { return isVK() || isOK() || isMM(); }
    static bool isNO() { return network() == NO; }
    static bool isMobage() { return network() == "mbg"; }
    static bool isMixi() { return network() == "mixi"; }
    static bool isApiNO(); // the adapter is that of the guest

    static void fbAction(const FBAction& action, const rt::Value& params); // on Facebook only
    static void getProfiles(const std::vector<std::string>& ids, SocApiNetwork::UsersCall callback);

private:
    static void configure();
    static std::shared_ptr<SocApiNetwork> createApi();
    static void loadFriends();
};

} // namespace hollyfen
