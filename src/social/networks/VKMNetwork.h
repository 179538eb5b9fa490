#pragma once

#include "social/networks/WebSocialNetwork.h"

namespace hollyfen {

// The adapter for VK. Posts and requests open VK's share page. VK does not report whether the player has published them.
class VKMNetwork : public WebSocialNetwork {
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

protected:
    void callApi(const std::string& method, const rt::Value& parameters, ApiRequestQueue::AnswerCallback done) const override;
    ListRequest profilesRequest(const std::string& ids) const override;
    void readProfile(const rt::Value& profile, SocApiUser& user) const override;
};

} // namespace hollyfen
