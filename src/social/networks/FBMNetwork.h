#pragma once

#include "social/networks/SocApiNetwork.h"

#include <deque>
#include <string>

namespace hollyfen {

struct FBAction;

// The adapter for Facebook. It sends all requests through the device's Facebook module. The player must be logged in before this
// adapter is created.
class FBMNetwork : public SocApiNetwork {
public:
    // These values come from the server settings (see ServerConfig).
    static inline std::string APP_ID;
    static inline std::string FB_ACTION_URL; // address of the web page to which published stories link, see FBAction

    explicit FBMNetwork(const rt::Value& startParams) : startParams_(startParams) {}
    // If the player has opened the game through a friend's request on Facebook, finds out which friend has sent the request (see
    // referrer()). Then dispatches API_READY.
    void start() override;

    int referrer() const override { return referrer_; }
    std::string getUserNetworkId() const override { return startParams_["id"].text(); }
    void getAppUserInfo(UsersCallback callback) override;
    void getAppFriends(UsersCallback callback) override;
    void getAllFriends(UsersCallback callback) override; // loads the friends who can be invited to the game
    // If there is no internet connection, the callback is never called.
    void getProfiles(const UserIds& ids, UsersCallback callback) override;
    void getUserV22(const std::string& id, UsersCallback callback); // loads a single profile
    void showInviteWindow() override;
    void sendNoticeOnWall(const std::string& userId, const std::string& message, const WallPostImageType* image, int photoId = 0,
                          OwnedCallback<> onOK = {}, const std::string& imageKey = {}) override;
    // Opens a Facebook dialog with the message. After a success, `onOk` always gets all of `ids`.
    void sendRequest(const std::string& message, const UserIds& ids, IdsCallback onOk = {}, IdsCallback onFail = {},
                     IdsCallback onCancel = {}) override;
    // Opens the same dialog. `onOk` gets only the ids of the users who were really invited.
    void sendInvite(const std::string& message, const UserIds& ids, IdsCallback onOk = {}, IdsCallback onFail = {},
                    IdsCallback onCancel = {}) override;
    std::string getLanguage() const override;
    std::string loginData() const override { return "FB"; }

    void sendAction(const FBAction& action, const rt::Value& params);

    // These functions send events to Facebook's own statistics. They do nothing if the player is not logged in to Facebook.
    static void AppEvent_EVENT_NAME_ACHIEVED_LEVEL(int level);
    static void AppEvent_EVENT_NAME_ACTIVATED_APP();
    static void AppEvent_EVENT_NAME_INITIATED_CHECKOUT();
    static void AppEvent_EVENT_NAME_PURCHASED(int count);
    static void AppEvent_EVENT_NAME_COMPLETED_TUTORIAL();

protected:
    bool checkInternetConnection() const override;

private:
    // Sends a GET request. `answered` gets Facebook's response, or an absent value if the request has failed.
    void sendGetRequest(const std::string& path, const rt::Value& parameters, std::function<void(const rt::Value&)> answered);
    enum class FriendKind { Players, Invitable }; // the friends who play the game, or the friends who can be invited
    void getFriends(FriendKind kind, const rt::Value& parameters, UsersCallback callback);
    void sendNextProfileRequest();
    void finishProfileRequest(const SocApiUsers& users);
    static void openRequestDialog(const std::string& message, const UserIds& ids, IdsCallback onFinished, IdsCallback onFail,
                                  IdsCallback onCancel);

    rt::Value startParams_;
    int referrer_ = 0;
    std::string locale_; // the player's locale, for example "ru_RU"
    struct ProfileRequest {
        UserIds ids;
        UsersCallback callback;
    };
    // The queue of calls to getProfiles(). The request for the first element has been sent; the other elements are waiting.
    std::deque<ProfileRequest> profileRequests_;
};

} // namespace hollyfen
