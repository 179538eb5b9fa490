#pragma once

#include "social/networks/SocApiNetwork.h"

#include <deque>
#include <string>

namespace hollyfen {

struct FBAction;

// Facebook, through the device's module. The login is over when this adapter is made.
class FBMNetwork : public SocApiNetwork {
public:
    // Settings of the deployment.
    static inline std::string APP_ID;
    static inline std::string FB_ACTION_URL; // the game server's page that describes the objects of actions

    explicit FBMNetwork(const rt::Value& startParams) : startParams_(startParams) {}
    void start() override; // once it is known whose request has brought the player here

    int referrer() const override { return referrer_; }
    std::string getUserNetworkId() const override { return startParams_["id"].text(); }
    void getAppUserInfo(UsersCall callback) override;
    void getAppFriends(UsersCall callback) override;
    void getAllFriends(UsersCall callback) override;               // those who can be invited, with a token for an id
    void getProfiles(const Ids& ids, UsersCall callback) override; // no answer without a network
    void getUserV22(const std::string& id, UsersCall callback);    // one profile, asked for by itself
    void showInviteWindow() override;
    void sendNoticeOnWall(const std::string& userId, const std::string& message, const WallPostImageType* image, int photoId = 0,
                          OwnedCall<> onOK = {}, const std::string& imageKey = {}) override;
    Ids sendRequest(const std::string& message, const Ids& ids, IdsCall onOk = {}, IdsCall onFail = {},
                    IdsCall onCancel = {}) override;
    Ids sendInvite(const std::string& message, const Ids& ids, IdsCall onOk = {}, IdsCall onFail = {},
                   IdsCall onCancel = {}) override; // `onOk` gets those whom the dialog has invited
    std::string getLanguage() const override;
    std::string loginData() const override { return "FB"; }

    void sendAction(const FBAction& action, const rt::Value& params);

    // For Facebook's own statistics, while somebody is logged in there.
    static void AppEvent_EVENT_NAME_ACHIEVED_LEVEL(int level);
    static void AppEvent_EVENT_NAME_ACTIVATED_APP();
    static void AppEvent_EVENT_NAME_INITIATED_CHECKOUT();
    static void AppEvent_EVENT_NAME_PURCHASED(int count);
    static void AppEvent_EVENT_NAME_COMPLETED_TUTORIAL();

protected:
    bool isOnlineForOrder() const override;

private:
    // Exactly one call while this adapter lives, with an absent value after a failure.
    void get(const std::string& path, const rt::Value& parameters, std::function<void(const rt::Value&)> answered);
    void getFriends(const char* path, const rt::Value& parameters, SocApiUserPtr (*userOf)(const rt::Value&), UsersCall callback);
    void askForFirstProfiles();
    void answerFirstProfiles(const SocApiUsers& users);
    static void openRequestDialog(const std::string& message, const Ids& ids, IdsCall onFinished, IdsCall onFail,
                                  IdsCall onCancel);

    rt::Value startParams_;
    int referrer_ = 0;
    std::string language_;                                  // the player's locale, "ru_RU"
    std::deque<std::pair<Ids, UsersCall>> profileRequests_; // the first is under way
};

} // namespace hollyfen
