#pragma once

#include "social/networks/ApiRequestQueue.h"
#include "social/networks/LoginOutcome.h"

namespace hollyfen {

// The login to Mail.ru, and signed calls to its API. The access token is not stored, so a login is only valid until the game
// ends.
class MMConnect {
public:
    static inline std::string uid, access_token;
    static inline std::string auth_key; // sent by the game server if the login is valid; API calls do not use this key

    static void resumeSession(LoginCallback done); // checks whether the login from this run of the game is still valid
    static void connect(LoginCallback done);
    static void callApi(const std::string& method, const rt::Value& parameters, ApiRequestQueue::AnswerCallback done);

private:
    static void exchangeToken(const rt::Value& variables, const LoginCallback& finish);
};

} // namespace hollyfen
