#pragma once

#include "social/networks/ApiRequestQueue.h"
#include "social/networks/SocApiNetwork.h"

namespace hollyfen {

// Base class of the adapters for VK, OK and Mail.ru. These adapters first request the ids of the friends, and then the profiles.
class WebSocialNetwork : public SocApiNetwork {
public:
    using SocApiNetwork::SocApiNetwork;
    void getAppUserInfo(UsersCallback callback) override { getProfiles({getUserNetworkId()}, std::move(callback)); }
    void getProfiles(const UserIds& ids, UsersCallback callback) override;

protected:
    static constexpr std::size_t unlimited = std::size_t(-1);
    struct ListRequest { // a request for a list
        const char* method;
        rt::Value parameters;
        const char* listField = nullptr; // null: the response itself is the list
    };

    virtual void callApi(const std::string& method, const rt::Value& parameters, ApiRequestQueue::AnswerCallback done) const = 0;
    virtual ListRequest profilesRequest(const std::string& ids) const = 0;
    // Copies the photo and other data from the profile to `user`. The id and the names have already been copied.
    virtual void readProfile(const rt::Value& profile, SocApiUser& user) const = 0;

    void getFriends(const ListRequest& request, std::size_t maxCount, UsersCallback callback);
    // Returns `token` if the connection to `server` is encrypted. Otherwise returns an empty text, so that the token is not sent.
    static std::string tokenIfServerIsSecure(const std::string& server, const std::string& token);

private:
    void loadList(const ListRequest& request, std::function<void(const rt::Value& list)> onList);
};

} // namespace hollyfen
