#pragma once

#include "social/networks/RestQueue.h"

namespace hollyfen {

// The login to Mail.ru, and signed calls to its API. The game server exchanges the login's token for a key of its own. Neither
// the token nor the key is stored on the device.
class MMConnect {
public:
    static inline std::string uid, access_token;
    static inline std::string auth_key; // key from the game server

    static void resume(LoginCall done); // checks whether the login is still valid; a login is lost when the game is closed
    static void connect(LoginCall done);
    static void api(const std::string& method, const rt::Value& parameters, RestQueue::Done done);

private:
    static void exchangeToken(const rt::Value& variables, const LoginCall& finish);
};

} // namespace hollyfen
