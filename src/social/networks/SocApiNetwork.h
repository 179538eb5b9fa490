#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Value.h"
#include "social/SocApiUser.h"

#include <string>
#include <vector>

namespace hollyfen {

class WallPostImageType;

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
    // The callback comes when the network says that the post is made; not every network does.
    virtual void sendNoticeOnWall(const std::string& /*userId*/, const std::string& /*message*/, const WallPostImageType*,
                                  int /*photoId*/ = 0, OwnedCall<> = {}, const std::string& /*imageKey*/ = {}) {}
    virtual void getUserGroups(const std::string&, OwnedCall<>) {}
    virtual void getUserSettings(OwnedCall<>) {}
    // Buys one item in the store. Without a network, or while another order is open, neither callback comes.
    void showPaymentOrOrderBox(double price, int count, const std::string& itemName, const std::string& itemType, OrderCall paid,
                               OrderCall failed = {});
    // The callbacks: sent, failed, cancelled.
    virtual Ids sendRequest(const std::string&, const Ids& ids, IdsCall = {}, IdsCall = {}, IdsCall = {}) { return ids; }
    virtual Ids sendInvite(const std::string&, const Ids& ids, IdsCall = {}, IdsCall = {}, IdsCall = {}) { return ids; }
    virtual std::string getLanguage() const { return "ru"; }
    virtual std::string loginData() const { return {}; }

    void trackInvitation(const Ids& invited) const; // tells the analytics

    // Adds `sig`, by which the game server knows that the record comes from the game.
    void sigIt(rt::Value params) const;
    static std::string signedText(const rt::Value& params); // its sorted pairs, as all signatures take them

protected:
    virtual bool waitsForOpenOrder() const { return true; }
    virtual bool isOnlineForOrder() const; // tells the player when he is not
    virtual void onOrderPaid(double /*price*/, const std::string& /*productId*/) {}
    virtual void onOrderFailed(const std::string& /*error*/) {}

    void trackInvitation() const; // of all friends who do not play
    static std::string trackingTag(const std::string& message, const std::string& userId);
    static void trackPost(const std::string& tag);
    static std::string pictureAddress(const std::string& folder, const WallPostImageType* image, const char* ending);
    static std::string joined(const Ids& ids); // by commas

private:
    bool orderIsOpen_ = false;
};

} // namespace hollyfen
