#pragma once

#include "social/networks/RestQueue.h"

namespace hollyfen {

// The login to Mail.ru, and signed calls to its API. The access token and the game server's key are not stored on the device.
class MMConnect {
public:
    static inline std::string uid, access_token;
    static inline std::string auth_key; // the key from the game server

    static void resume(LoginCall done); // checks whether the login from this run of the game is still valid
    static void connect(LoginCall done);
    static void api(const std::string& method, const rt::Value& parameters, RestQueue::Done done);

private:
    static void exchangeToken(const rt::Value& variables, const LoginCall& finish);
};

} // namespace hollyfen
