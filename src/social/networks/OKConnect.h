#pragma once

#include "social/networks/ApiRequestQueue.h"
#include "social/networks/LoginOutcome.h"

#include <optional>

namespace hollyfen {

// The login to the social network OK, and signed calls to its API. If the access token
// has expired, the next call refreshes it first.
class OKConnect {
public:
    static constexpr int TOKEN_LIFE_TIME = 1800; // seconds

    static inline std::string uid, access_token;
    static inline std::string auth_key; // the key for the signature of each API call

    // Checks whether the current access token is still valid, without opening a page.
    static void resumeSession(LoginCallback done);
    static void connect(LoginCallback done);
    static void callApi(const std::string& method, const rt::Value& parameters, ApiRequestQueue::AnswerCallback done);

private:
    static void queueCall(const std::string& method, const rt::Value& parameters, ApiRequestQueue::AnswerCallback done);
    static void fetchToken(LoginCallback done);
    static void openTokenPage(const std::string& url, double timeout, LoginCallback done);
    static void storeTokens(const rt::Value& variables, const LoginCallback& finish);
    static bool needsTokenRefresh();
    static void refreshAccessToken();

    static inline bool isFetchingToken_ = false;
    // Time of the last failed refresh of the access token, from rt::gameMilliseconds(). Empty after a success.
    static inline std::optional<double> refreshFailedAt_;
};

} // namespace hollyfen
