#pragma once

#include "social/networks/RestQueue.h"
#include "social/networks/SocApiNetwork.h"

namespace hollyfen {

// Common base of VK, OK and Mail.ru. Friends are loaded in two requests: the first returns their ids, the second their profiles.
class WebNetwork : public SocApiNetwork {
public:
    using SocApiNetwork::SocApiNetwork;
    void getAppUserInfo(UsersCall callback) override { getProfiles({getUserNetworkId()}, std::move(callback)); }
    void getProfiles(const Ids& ids, UsersCall callback) override;

protected:
    static constexpr std::size_t unlimited = std::size_t(-1);
    struct Question {
        const char* method;
        rt::Value parameters;
        const char* member = nullptr; // field of the response that contains the list; null: the response is the list
    };

    virtual void call(const std::string& method, const rt::Value& parameters, RestQueue::Done done) const = 0;
    virtual Question questionForProfiles(const std::string& ids) const = 0;
    // Reads everything except the id and the names.
    virtual void readProfile(const rt::Value& profile, SocApiUser& user) const = 0;

    void getFriends(const Question& question, std::size_t most, UsersCall callback);
    // Returns the token, or an empty text if the connection to `server` would be unencrypted.
    static std::string tokenFor(const std::string& server, const std::string& token);

private:
    void askForList(const Question& question, std::function<void(const rt::Value& list)> answered);
};

} // namespace hollyfen
