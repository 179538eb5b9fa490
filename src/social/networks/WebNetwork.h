#pragma once

#include "social/networks/RestQueue.h"
#include "social/networks/SocApiNetwork.h"

namespace hollyfen {

// What VK, OK and Mail.ru have in common: friends are asked for as ids, and the ids as profiles.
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
        const char* member = nullptr; // of the answer, that holds the list; none: the answer is the list
    };

    virtual void call(const std::string& method, const rt::Value& parameters, RestQueue::Done done) const = 0;
    virtual Question questionForProfiles(const std::string& ids) const = 0;
    virtual void readProfile(const rt::Value& profile, SocApiUser& user) const = 0; // all but id and names

    void getFriends(const Question& question, std::size_t most, UsersCall callback);
    static std::string tokenFor(const std::string& server, const std::string& token); // empty when others could read along

private:
    void askForList(const Question& question, std::function<void(const rt::Value& list)> answered);
};

} // namespace hollyfen
