#pragma once

#include "social/networks/RestQueue.h"

namespace hollyfen {

// The login to Mail.ru, whose token the game server exchanges for a key of its own, and the signed calls to its interface.
// Nothing of it is stored.
class MMConnect {
public:
    static inline std::string uid, access_token;
    static inline std::string auth_key; // of the game server

    static void resume(LoginCall done); // asks whether the login of this run still holds
    static void connect(LoginCall done);
    static void api(const std::string& method, const rt::Value& parameters, RestQueue::Done done);

private:
    static void exchangeToken(const rt::Value& variables, const LoginCall& finish);
};

} // namespace hollyfen
