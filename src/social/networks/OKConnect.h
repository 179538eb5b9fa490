#pragma once

#include "social/networks/RestQueue.h"

#include <optional>

namespace hollyfen {

// The login to OK, by way of the game server's page for it, and the signed calls to its interface. A token lives half an hour;
// the first call after that has it refreshed in the web view, and all calls wait for that.
class OKConnect {
public:
    static constexpr int TOKEN_LIFE_TIME = 1800; // seconds

    static inline std::string uid, access_token;
    static inline std::string auth_key; // signs the calls made with this token

    static void resume(LoginCall done); // asks whether the present token still holds; opens no page
    static void connect(LoginCall done);
    static void api(const std::string& method, const rt::Value& parameters, RestQueue::Done done);

private:
    static void call(const std::string& method, const rt::Value& parameters, RestQueue::Done done);
    static void fetchToken(LoginCall done);
    static void takeToken(const rt::Value& variables, const LoginCall& finish);
    static bool needsRefresh();
    static void refresh();

    static inline bool fetching_ = false;
    static inline std::optional<double> failedAt_; // of the last refresh, in milliseconds of the run
};

} // namespace hollyfen
