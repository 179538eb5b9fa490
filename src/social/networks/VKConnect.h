#pragma once

#include "social/networks/RestQueue.h"

namespace hollyfen {

// The login to VK, and the calls to its interface. A token of an earlier run spares the player the login page.
class VKConnect {
public:
    static inline std::string uid;

    static void connect(std::function<void(bool success)> onDone); // no call when the player closes the page
    static void api(const std::string& method, const rt::Value& parameters, RestQueue::Done done);
    static void clearSO(); // the stored login

private:
    static void showLoginPage(std::function<void(bool)> onDone);
    static inline std::string accessToken_;
};

} // namespace hollyfen
