#pragma once

#include "social/networks/RestQueue.h"

namespace hollyfen {

// The login to VK, and the calls to its interface. A token of an earlier run spares the player the login page.
class VKConnect {
public:
    static inline std::string uid;

    static void resume(LoginCall done); // asks whether the stored login still holds
    static void connect(LoginCall done);
    static void api(const std::string& method, const rt::Value& parameters, RestQueue::Done done);

private:
    static inline std::string accessToken_;
};

} // namespace hollyfen
