#pragma once

#include "social/networks/WebSocialNetwork.h"

namespace hollyfen {

// The adapter for the social network OK. A post appears as a link on the player's wall.
// A request is only sent to the first recipient.
class OKMNetwork : public WebSocialNetwork {
public:
    using WebSocialNetwork::WebSocialNetwork;
    std::string getUserNetworkId() const override;
    void getAppFriends(UsersCallback callback) override;
    void getAllFriends(UsersCallback callback) override;
    void showInviteWindow() override;
    void sendNoticeOnWall(const std::string& userId, const std::string& message, const WallPostImageType* image, int photoId = 0,
                          OwnedCallback<> onOK = {}, const std::string& imageKey = {}) override;
    void sendRequest(const std::string& message, const UserIds& ids, IdsCallback onOk = {}, IdsCallback onFail = {},
                     IdsCallback onCancel = {}) override;
    void getUserGroups(const std::string&, OwnedCallback<> callback) override { callback(); }
    void getUserSettings(OwnedCallback<> callback) override { callback(); }
    std::string loginData() const override;

protected:
    void callApi(const std::string& method, const rt::Value& parameters, ApiRequestQueue::AnswerCallback done) const override;
    ListRequest profilesRequest(const std::string& ids) const override;
    void readProfile(const rt::Value& profile, SocApiUser& user) const override;
    void onOrderFailed(const std::string& error) override;
};

} // namespace hollyfen
