#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Value.h"
#include "social/SocApiUser.h"

#include <string>
#include <vector>

namespace hollyfen {

class WallPostImageType;

// Interface to a social network. There is one adapter at a time, for the network on which the player plays. Each request for
// users calls back exactly once, with an empty list if it fails. If an adapter does not follow this rule, its header says so.
class SocApiNetwork : public rt::Owner {
public:
    using UsersCall = OwnedCall<const SocApiUsers&>;
    using Ids = std::vector<std::string>;
    using IdsCall = OwnedCall<const Ids&>;
    using OrderCall = OwnedCall<const rt::Value&>; // record: `itemName`, `itemType`

    explicit SocApiNetwork(const rt::Value& = {}) {} // start parameters
    virtual void start();                            // dispatches API_READY when the adapter is ready for requests

    virtual int referrer() const { return 0; }
    virtual std::string getUserNetworkId() const { return {}; }
    virtual void getAppUserInfo(UsersCall callback) { callback({}); } // the first user is the player
    virtual void setUserStatus(const std::string&, OwnedCall<>) {}
    virtual void getAppFriends(UsersCall callback) { callback({}); } // friends who play the game
    virtual void getAllFriends(UsersCall callback) { callback({}); } // friends who can get requests or invitations
    virtual void getProfiles(const Ids&, UsersCall callback) { callback({}); }
    virtual void showInviteWindow() {}
    // The callback is called when the network reports that the post was published. Some networks never report it.
    virtual void sendNoticeOnWall(const std::string& /*userId*/, const std::string& /*message*/, const WallPostImageType*,
                                  int /*photoId*/ = 0, OwnedCall<> = {}, const std::string& /*imageKey*/ = {}) {}
    virtual void getUserGroups(const std::string&, OwnedCall<>) {}
    virtual void getUserSettings(OwnedCall<>) {}
    // Buys one item in the store. If there is no network connection or another order is open, neither callback is called.
    void showPaymentOrOrderBox(double price, int count, const std::string& itemName, const std::string& itemType, OrderCall paid,
                               OrderCall failed = {});
    // The three callbacks are for sent, failed and cancelled requests.
    virtual Ids sendRequest(const std::string&, const Ids& ids, IdsCall = {}, IdsCall = {}, IdsCall = {}) { return ids; }
    virtual Ids sendInvite(const std::string&, const Ids& ids, IdsCall = {}, IdsCall = {}, IdsCall = {}) { return ids; }
    virtual std::string getLanguage() const { return "ru"; }
    virtual std::string loginData() const { return {}; }

    void trackInvitation(const Ids& invited) const; // reports the invited friends to the analytics

    // Adds the signature `sig`, which proves to the game server that the record comes from the game.
    void sigIt(rt::Value params) const;
    // Returns the sorted name=value pairs, from which all signatures are calculated.
    static std::string signedText(const rt::Value& params);

protected:
    virtual bool waitsForOpenOrder() const { return true; }
    virtual bool isOnlineForOrder() const; // tells the player if there is no connection
    virtual void onOrderPaid(double /*price*/, const std::string& /*productId*/) {}
    virtual void onOrderFailed(const std::string& /*error*/) {}

    void trackInvitation() const; // reports all friends who do not play the game as invited
    static std::string trackingTag(const std::string& message, const std::string& userId);
    static void trackPost(const std::string& tag);
    static std::string pictureAddress(const std::string& folder, const WallPostImageType* image, const char* ending);
    static std::string joined(const Ids& ids); // separated by commas

private:
    bool orderIsOpen_ = false;
};

} // namespace hollyfen
