#pragma once

#include "social/networks/RestQueue.h"

#include <optional>

namespace hollyfen {

// The login to OK through a page of the game server, and signed calls to OK's API. A token is valid for half an hour. The first
// call after that time refreshes the token in the web view, and all calls wait until the refresh has ended.
class OKConnect {
public:
    static constexpr int TOKEN_LIFE_TIME = 1800; // seconds

    static inline std::string uid, access_token;
    static inline std::string auth_key; // signs the calls that use `access_token`

    static void resume(LoginCall done); // checks whether the current token is still valid; opens no page
    static void connect(LoginCall done);
    static void api(const std::string& method, const rt::Value& parameters, RestQueue::Done done);

private:
    static void call(const std::string& method, const rt::Value& parameters, RestQueue::Done done);
    static void fetchToken(LoginCall done);
    static void takeToken(const rt::Value& variables, const LoginCall& finish);
    static bool needsRefresh();
    static void refresh();

    static inline bool fetching_ = false;
    // Time of the last failed refresh, from rt::milliseconds(). None after a successful refresh.
    static inline std::optional<double> failedAt_;
};

} // namespace hollyfen
