#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Value.h"
#include "social/SocApiUser.h"

#include <string>
#include <vector>

namespace hollyfen {

// What the game asks of a social network. There is one adapter at a time, that of the network on which the player plays. The
// questions for users are answered exactly once each, with an empty list when nothing can be had.
class SocApiNetwork : public rt::Owner {
public:
    using UsersCall = OwnedCall<const SocApiUsers&>;
    using Ids = std::vector<std::string>;
    using IdsCall = OwnedCall<const Ids&>;
    using OrderCall = OwnedCall<const rt::Value&>; // record: `itemName`, `itemType`

    explicit SocApiNetwork(const rt::Value& = {}) {} // the start parameters
    virtual void start();                            // sends API_READY when it can be asked

    virtual int referrer() const { return 0; }
    virtual std::string getUserNetworkId() const { return {}; }
    virtual void getAppUserInfo(UsersCall callback) { callback({}); } // the first one is the player
    virtual void setUserStatus(const std::string&, OwnedCall<>) {}
    virtual void getAppFriends(UsersCall callback) { callback({}); } // who play the game
    virtual void getAllFriends(UsersCall callback) { callback({}); } // who can be asked or invited
    virtual void getProfiles(const Ids&, UsersCall callback) { callback({}); }
    virtual void showInviteWindow() {}
    virtual void sendNoticeOnWall(const std::string& /*userId*/, const std::string& /*message*/, int /*image*/, int /*photoId*/,
                                  OwnedCall<>, const std::string& /*imageKey*/ = {}) {}
    virtual void getUserGroups(const std::string&, OwnedCall<>) {}
    virtual void getUserSettings(OwnedCall<>) {}
    virtual void showPaymentOrOrderBox(double /*price*/, int /*count*/, const std::string& /*itemName*/,
                                       const std::string& /*itemType*/, OrderCall, OrderCall /*failed*/ = {}) {}
    virtual Ids sendRequest(const std::string&, const Ids& ids, IdsCall = {}, IdsCall = {}, IdsCall = {}) { return ids; }
    virtual Ids sendInvite(const std::string&, const Ids& ids, IdsCall = {}, IdsCall = {}, IdsCall = {}) { return ids; }
    virtual std::string getLanguage() const { return "ru"; }
    virtual std::string loginData() const { return {}; }

    // Adds `sig`, by which the game server knows that the record comes from the game.
    void sigIt(rt::Value params) const;
};

} // namespace hollyfen
