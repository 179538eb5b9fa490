#pragma once

#include "social/networks/ApiRequestQueue.h"
#include "social/networks/LoginOutcome.h"

namespace hollyfen {

// The login to VK, and calls to VK's API. The access token is stored, so that the player stays logged in after a restart.
class VKConnect {
public:
    static inline std::string uid;

    static void resumeSession(LoginCallback done); // checks whether the stored login is still valid
    static void connect(LoginCallback done);
    static void callApi(const std::string& method, const rt::Value& parameters, ApiRequestQueue::AnswerCallback done);

private:
    static inline std::string accessToken_;
};

} // namespace hollyfen
