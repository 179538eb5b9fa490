#pragma once

#include "social/networks/SocApiNetwork.h"

#include <deque>
#include <string>

namespace hollyfen {

struct FBAction;

// Facebook, through the device's module. The player must be logged in before this adapter is created.
class FBMNetwork : public SocApiNetwork {
public:
    // Settings of the deployment.
    static inline std::string APP_ID;
    static inline std::string FB_ACTION_URL; // the game server's page that describes the objects of stories

    explicit FBMNetwork(const rt::Value& startParams) : startParams_(startParams) {}
    // Dispatches API_READY after it has found out whose request brought the player to the game.
    void start() override;

    int referrer() const override { return referrer_; }
    std::string getUserNetworkId() const override { return startParams_["id"].text(); }
    void getAppUserInfo(UsersCall callback) override;
    void getAppFriends(UsersCall callback) override;
    void getAllFriends(UsersCall callback) override; // friends who can be invited; Facebook gives a token instead of an id
    void getProfiles(const Ids& ids, UsersCall callback) override; // no callback if there is no network connection
    void getUserV22(const std::string& id, UsersCall callback);    // loads a single profile
    void showInviteWindow() override;
    void sendNoticeOnWall(const std::string& userId, const std::string& message, const WallPostImageType* image, int photoId = 0,
                          OwnedCall<> onOK = {}, const std::string& imageKey = {}) override;
    Ids sendRequest(const std::string& message, const Ids& ids, IdsCall onOk = {}, IdsCall onFail = {},
                    IdsCall onCancel = {}) override;
    Ids sendInvite(const std::string& message, const Ids& ids, IdsCall onOk = {}, IdsCall onFail = {},
                   IdsCall onCancel = {}) override; // `onOk` gets the ids of the invited users
    std::string getLanguage() const override;
    std::string loginData() const override { return "FB"; }

    void sendAction(const FBAction& action, const rt::Value& params);

    // Events for Facebook's own statistics. They are sent only if the player is logged in to Facebook.
    static void AppEvent_EVENT_NAME_ACHIEVED_LEVEL(int level);
    static void AppEvent_EVENT_NAME_ACTIVATED_APP();
    static void AppEvent_EVENT_NAME_INITIATED_CHECKOUT();
    static void AppEvent_EVENT_NAME_PURCHASED(int count);
    static void AppEvent_EVENT_NAME_COMPLETED_TUTORIAL();

protected:
    bool isOnlineForOrder() const override;

private:
    // Calls `answered` exactly once, with an absent value after a failure. It is not called if this adapter is destroyed first.
    void get(const std::string& path, const rt::Value& parameters, std::function<void(const rt::Value&)> answered);
    void getFriends(const char* path, const rt::Value& parameters, SocApiUserPtr (*userOf)(const rt::Value&), UsersCall callback);
    void askForFirstProfiles();
    void answerFirstProfiles(const SocApiUsers& users);
    static void openRequestDialog(const std::string& message, const Ids& ids, IdsCall onFinished, IdsCall onFail,
                                  IdsCall onCancel);

    rt::Value startParams_;
    int referrer_ = 0;
    std::string language_;                                  // the player's locale, for example "ru_RU"
    std::deque<std::pair<Ids, UsersCall>> profileRequests_; // the first request is running
};

} // namespace hollyfen
