#pragma once

#include "events/NetworkEvent.h"
#include "net/socialapi/Data/SocApiUser.h"
#include "net/socialapi/Networks/SocApiNetwork.h"

#include <functional>
#include <memory>
#include <string>

namespace hollyfen {

// An action published at Facebook.
struct FBAction {
    const char* action;
    const char* type;
    const char* name;
    static const FBAction USE_A_BOOSTER;
};
inline constexpr FBAction FBAction::USE_A_BOOSTER{"use", "booster", "use_a_booster"};

// Not built yet.
class PellSocApi {
public:
    static constexpr const char* NO = "no"; // a guest
    static rt::Dispatcher& GLOBAL_DISPATCHER() {
        static rt::Dispatcher dispatcher;
        return dispatcher;
    }
    static inline std::string network = "no";
    static inline std::string network_user_id;
    static inline std::shared_ptr<SocApiUser> socApiUser;
    static inline std::shared_ptr<SocApiNetwork> api; // of the network in force
    static void init(const rt::Value&, std::function<void()> ready = {}) {
        GLOBAL_DISPATCHER().dispatch(NetworkEvent::INIT_OK);
        if (ready) ready();
    }
    static bool isNO() { return network == NO; }
    static bool isMixi() { return network == "mixi"; }
    static bool isMobage() { return network == "mbg"; }
    static std::string KT_network_user_id() { return {}; }
    static std::string getNetworkNameByKey(const std::string& key) {
        return key == "fbm" || key == "vkm" || key == "okm" || key == "mmm" ? key : NO;
    }
    static void fbAction(const FBAction&, const rt::Value&) {}
};

} // namespace hollyfen
