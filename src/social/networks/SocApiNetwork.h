#pragma once

#include "base/OwnedCallback.h"
#include "runtime/data/Value.h"
#include "social/SocApiUser.h"

#include <string>
#include <vector>

namespace hollyfen {

class WallPostImageType;

// Interface to a social network. Each social network has its own adapter, a subclass of this class.
// Functions that load users call their callback exactly once, with an empty list after a failure.
// If an adapter behaves differently, its header says so.
class SocApiNetwork : public rt::CallbackOwner {
public:
    using UsersCallback = OwnedCallback<const SocApiUsers&>;
    using UserIds = std::vector<std::string>;
    using IdsCallback = OwnedCallback<const UserIds&>;
    using OrderCallback = OwnedCallback<const rt::Value&>; // gets a record with `itemName` and `itemType`

    explicit SocApiNetwork(const rt::Value& = {}) {} // start parameters; most adapters ignore them
    virtual void start();                            // dispatches API_READY when the adapter can handle requests

    virtual int referrer() const { return 0; }
    virtual std::string getUserNetworkId() const { return {}; }
    virtual void getAppUserInfo(UsersCallback callback) { callback({}); } // loads the player's profile
    virtual void setUserStatus(const std::string&, OwnedCallback<>) {}
    virtual void getAppFriends(UsersCallback callback) { callback({}); } // loads the friends who play the game
    virtual void getAllFriends(UsersCallback callback) { callback({}); } // loads all friends
    virtual void getProfiles(const UserIds&, UsersCallback callback) { callback({}); }
    virtual void showInviteWindow() {}
    // Publishes a post on the player's wall. The callback is called when the social network reports that the post was published.
    // VK never reports this.
    virtual void sendNoticeOnWall(const std::string& /*userId*/, const std::string& /*message*/, const WallPostImageType*,
                                  int /*photoId*/ = 0, OwnedCallback<> = {}, const std::string& /*imageKey*/ = {}) {}
    virtual void getUserGroups(const std::string&, OwnedCallback<>) {}
    virtual void getUserSettings(OwnedCallback<>) {}
    // Buys one item in the app store. If there is no internet connection or another purchase is running, nothing is bought, and
    // neither callback is called.
    void showPaymentOrOrderBox(double price, int count, const std::string& itemName, const std::string& itemType,
                               OrderCallback paid, OrderCallback failed = {});
    // These functions send a message to other users. The callbacks are for success, failure and cancellation, in this order.
    // Not every social network reports all of these results.
    virtual void sendRequest(const std::string&, const UserIds&, IdsCallback = {}, IdsCallback = {}, IdsCallback = {}) {}
    virtual void sendInvite(const std::string&, const UserIds&, IdsCallback = {}, IdsCallback = {}, IdsCallback = {}) {}
    virtual std::string getLanguage() const { return "ru"; }
    virtual std::string loginData() const { return {}; }

    // Reports to the analytics service that the player has invited these friends.
    void trackInvitation(const UserIds& invited) const;

    // Adds the signature `sig`, which proves to the game server that the record comes from the game.
    void sigIt(rt::Value params) const;
    // Returns the text from which all signatures are calculated: the sorted pairs "name=value" without separators.
    static std::string textToSign(const rt::Value& params);

protected:
    virtual bool allowsOnlyOneOrder() const { return true; }
    virtual bool checkInternetConnection() const; // if there is no internet connection, returns false and shows a message
    virtual void onOrderPaid(double /*price*/, const std::string& /*productId*/) {}
    virtual void onOrderFailed(const std::string& /*error*/) {}

    // Reports to the analytics service that the player has invited all friends who do not play the game.
    void trackInvitationToNonPlayers() const;
    static std::string trackingTag(const std::string& message, const std::string& userId);
    static void trackPost(const std::string& tag);
    static std::string wallPostPictureUrl(const WallPostImageType* image, const char* ending, const std::string& folder = {});
    static std::string commaSeparated(const UserIds& ids);

private:
    bool isOrderOpen_ = false;
};

} // namespace hollyfen
