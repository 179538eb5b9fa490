#pragma once

#include "base/NetworkEvent.h"
#include "base/OwnedCallback.h"
#include "social/SocApiUser.h"
#include "social/networks/FBAction.h"
#include "social/networks/SocApiNetwork.h"

#include <memory>
#include <string>
#include <vector>

namespace hollyfen {

class FriendsLoader;

// Access to the player's social network. If the player is a guest, network() returns NO.
class PellSocApi {
public:
    static constexpr const char* FBMOBILE = "fbm";
    static constexpr const char* VKMOBILE = "vkm";
    static constexpr const char* OKMOBILE = "okm";
    static constexpr const char* MMMOBILE = "mmm";
    static constexpr const char* NO = "no"; // the player is a guest
    // network() never returns the next five values. FBMOBILE_NO_COINTS is the name of a picture of the login button.
    static constexpr const char* FB = "fb";
    static constexpr const char* VK = "vk";
    static constexpr const char* OK = "ok";
    static constexpr const char* MM = "mm";
    static constexpr const char* FBMOBILE_NO_COINTS = "fbm_no_coints";

    static rt::EventDispatcher& GLOBAL_DISPATCHER();

    // Loads the player's profile and friends. Then dispatches INIT_OK and calls `callback`.
    // For a guest, this happens before init() returns.
    // `startParams`: may contain the code of a new social network in the member `network`
    static void init(const rt::Value& startParams, OwnedCallback<> callback = {});

    static const std::string& network();
    static void setNetwork(const std::string& code);  // also applies the settings for this social network
    static inline std::shared_ptr<SocApiNetwork> api; // null before the first init()
    static inline std::shared_ptr<FriendsLoader> friendsLoader;
    static const rt::Value& startParams();

    // These values come from the server settings (see ServerConfig). Keys must never be written to the log.
    static inline std::string auth_key; // signing key for commands to the game server; empty until a social network is used
    static inline std::string APP_GROUP_URL, APP_URL;
    static rt::Value settingsOf(const std::string& code); // the ids, keys and hosts of one social network

    // The next functions return data of the player. Except for KT_network_user_id(), the data is empty or null until the social
    // network has sent it.
    static std::string network_user_id();
    static std::string third_part_id();
    static std::string KT_network_user_id(); // the player's id for the statistics services; guests also have such an id
    static std::string loginData();
    static const SocApiUserPtr& socApiUser();
    static std::string getVkReferrer() { return startParams()["referrer"].text(); }

    // Returns `code` if it is the code of one of the four social networks. Otherwise returns NO.
    static std::string getNetworkNameByKey(const std::string& code);
    static bool isFb() { return network() == FBMOBILE; }
    static bool isVK() { return network() == VKMOBILE; }
    static bool isOK() { return network() == OKMOBILE; }
    static bool isMM() { return network() == MMMOBILE; }
    static bool isRUSoc() { return isVK() || isOK() || isMM(); }
    static bool isNO() { return network() == NO; } // true if the player is a guest
    static bool isMobage() { return network() == "mbg"; }
    static bool isMixi() { return network() == "mixi"; }
    // True after the start of the game until the player is logged in again to their social network. During this time, network()
    // already returns this social network.
    static bool isLoginPending() { return !isNO() && isApiNO(); }
    static bool isApiNO(); // true for guests, and while isLoginPending()

    static void fbAction(const FBAction& action, const rt::Value& params); // does nothing if the player is not on Facebook
    static void getProfiles(const std::vector<std::string>& ids, SocApiNetwork::UsersCallback callback);

private:
    static void applyNetworkSettings();
    static std::shared_ptr<SocApiNetwork> createSocialNetworkApi();
    static void loadFriends();
};

} // namespace hollyfen
