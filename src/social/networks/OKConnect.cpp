#include "social/networks/OKConnect.h"

#include "base/SharedManager.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Digest.h"
#include "runtime/net/ParsedUrl.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"
#include "social/networks/WebLogin.h"
#include "toolkit/WebBrowser.h"

namespace hollyfen {
namespace {

using rt::Value;

constexpr const char* network = PellSocApi::OKMOBILE;
constexpr int sessionExpiredCode = 102, sessionUnknownCode = 103;
// Milliseconds from a failed refresh of the access token to the next attempt. Without this pause, each API call could open the
// web page for the refresh again.
constexpr double refreshRetryDelay = 60'000;
// Time limit in milliseconds for the web page that refreshes the access token. The limit can be short, because this page needs no
// input from the player.
constexpr double refreshTimeout = 15'000;

std::string setting(std::string_view name) { return PellSocApi::settingsOf(network)[name].text(); }
std::int64_t deviceTime() { return std::int64_t(rt::wallClock()); }

// Returns the address of the web page on which the player logs in to the social network OK. After the login, this page goes to
// the address `redirect`.
std::string authorizationUrl(const std::string& redirect) {
    return rt::withQuery(setting("site") + "/oauth/authorize", Value::record({{"client_id", setting("id")},
                                                                              {"scope", "valuable_access"},
                                                                              {"response_type", "code"},
                                                                              {"layout", "m"},
                                                                              {"v", "4.0"},
                                                                              {"redirect_uri", redirect}}));
}

} // namespace

// Asks the social network OK whether the player is still logged in. Does not show a login page. Calls `done` with the result.
void OKConnect::resumeSession(LoginCallback done) {
    // The game gets an access token at each login. After a restart, there is no token yet.
    const bool hasToken = !access_token.empty();
    const auto onAnswer = [done, hasToken](const ApiAnswer& answer) {
        // If the player is logged in, the answer contains their profile.
        const bool isLoggedIn = answer.kind == ApiAnswer::Good && !answer.value[0]["uid"].text().empty();
        if (isLoggedIn) return done(LoginOutcome::LoggedIn);

        // Without an error code, the player may still be logged in. For example, there may be no internet connection.
        const int error = answer.errorCode();
        if (error == 0) return done(LoginOutcome::Unknown);

        // OK has answered with an error. The player must log in again if the access token is missing, or if the login has ended.
        // After any other error, the player may still be logged in.
        const bool hasLoginEnded = error == sessionExpiredCode || error == sessionUnknownCode;
        const bool mustLogInAgain = !hasToken || hasLoginEnded;
        done(mustLogInAgain ? LoginOutcome::Refused : LoginOutcome::Unknown);
    };

    // Ask for the player's profile.
    queueCall("users.getInfo", Value::record({{"uids", uid}, {"fields", "first_name"}}), onAnswer);
}

// Starts a new login, and ends everything that could disturb it.
void OKConnect::connect(LoginCallback done) {
    const bool wasFetchingToken = isFetchingToken_;
    isFetchingToken_ = true;                         // from now on, no API call can start a refresh of the access token
    ApiRequestQueue::instance().cancelAll();         // all waiting API calls fail
    if (wasFetchingToken) WebBrowser::closeIfOpen(); // the previous login or refresh fails
    fetchToken(std::move(done));
}

// Gets a new access token, which the game needs for all requests to the social network OK. An access token expires after half an
// hour. If a refresh token is stored, our server exchanges it for a new access token. Otherwise, the player must log in.
void OKConnect::fetchToken(LoginCallback done) {
    // Without a refresh token, open the login page.
    const std::string refreshToken = WebLogin::storedToken(network, "refresh_token");
    if (refreshToken.empty()) {
        constexpr double noTimeout = 0;
        return openTokenPage(authorizationUrl(Connection::OK_CONNECT_URL), noTimeout, std::move(done));
    }

    // Called when our server has answered. If it has rejected the refresh token, delete this token and start again. This opens
    // the login page.
    const auto onRefreshed = [done](LoginOutcome outcome) {
        const bool isRefreshTokenRejected = outcome == LoginOutcome::Refused;
        if (!isRefreshTokenRejected) return done(outcome);
        WebLogin::deleteStoredLogin(network);
        fetchToken(done);
    };

    // Send the refresh token to our server. This also happens in a web page, but the player need not do anything there.
    const Value query = Value::record({{"refresh_token", refreshToken}});
    openTokenPage(rt::withQuery(Connection::OK_CONNECT_URL, query), refreshTimeout, onRefreshed);
}

// Opens a web page that gets a new access token: either the login page, or a page of our server that needs no input. At the end,
// the page goes to the address OK_CONNECT_URL, and the query of this address contains the tokens. `timeout`: time limit in
// milliseconds; 0: none
void OKConnect::openTokenPage(const std::string& url, double timeout, LoginCallback done) {
    isFetchingToken_ = true; // until the page has closed, the game does not start another refresh
    const auto onOutcome = [done](LoginOutcome outcome) {
        isFetchingToken_ = false;
        done(outcome);
    };

    WebLogin{.pageUrl = url,
             .redirectUrl = Connection::OK_CONNECT_URL,
             .isResultInUrlFragment = false, // the tokens are in the query
             .onRedirect = storeTokens,      // called when the page has gone to the address `redirectUrl`
             .onOutcome = onOutcome,         // called after the page has closed
             .timeout = timeout}
        .start();
}

// Called when the web page from openTokenPage() has returned new tokens. Stores them, and then calls `finish` with the result of
// the login. `variables` contains the tokens.
void OKConnect::storeTokens(const Value& variables, const LoginCallback& finish) {
    // Store the values that the game needs for its requests. If the page has not sent a value, keep the old value.
    const auto updateIfSent = [&variables](const char* name, std::string& stored) {
        const std::string value = variables[std::string_view(name)].text();
        if (!value.empty()) stored = value;
    };
    updateIfSent("access_token", access_token);
    updateIfSent("uid", uid);
    updateIfSent("auth_key", auth_key);

    // Store the new refresh token, because each refresh token can be used only once.
    WebLogin::storeToken(network, "refresh_token", variables["refresh_token"].text());

    // Store when the access token was created, so that the game knows when it expires. In spite of its name, "expires" is the
    // time of the creation.
    SharedManager::setSetting(WebLogin::storageNameOf(network), "expires", deviceTime());

    refreshFailedAt_.reset(); // the last refresh has not failed
    finish(uid.empty() || access_token.empty() ? LoginOutcome::Refused : LoginOutcome::LoggedIn);
}

bool OKConnect::needsTokenRefresh() {
    const bool hasJustFailed = refreshFailedAt_ && rt::gameMilliseconds() - *refreshFailedAt_ < refreshRetryDelay;
    if (isFetchingToken_ || hasJustFailed) return false;
    // In spite of its name, "expires" is the time when the access token was created.
    const std::int64_t creationTime = SharedManager::getSetting(WebLogin::storageNameOf(network), "expires").longInteger();
    return deviceTime() - creationTime > TOKEN_LIFE_TIME;
}

// Gets a new access token. Until then, all API calls wait. If there is no new token, the calls are sent with the old token.
void OKConnect::refreshAccessToken() {
    ApiRequestQueue::instance().pause();
    fetchToken([](LoginOutcome outcome) {
        if (outcome != LoginOutcome::LoggedIn) refreshFailedAt_ = rt::gameMilliseconds();
        ApiRequestQueue::instance().resume();
    });
}

void OKConnect::callApi(const std::string& method, const Value& parameters, ApiRequestQueue::AnswerCallback done) {
    if (needsTokenRefresh()) refreshAccessToken();
    queueCall(method, parameters, std::move(done));
}

// Sends a request to the social network OK, for example for the player's friends. `method` is the name of the request, such as
// "friends.get". `done` gets the answer. Unlike callApi(), this function does not refresh an expired access token.
void OKConnect::queueCall(const std::string& method, const Value& parameters, ApiRequestQueue::AnswerCallback done) {
    // ApiRequestQueue calls this function only once, just before it sends the request, so that the URL contains the latest access
    // token.
    const auto makeUrl = [method, query = parameters.copy()]() mutable {
        query.set("application_key", setting("public_key"));
        query.set("method", method);
        query.set("format", "JSON");

        // The signature proves that the request comes from the game. It is calculated from the parameters above, without the
        // access token.
        const std::string signature = rt::md5(SocApiNetwork::textToSign(query) + auth_key);
        query.set("access_token", access_token);
        query.set("sig", signature);
        return rt::withQuery(setting("api") + "/fb.do", query);
    };

    // Add the request to the queue. Requests are sent one after another.
    ApiRequestQueue::instance().add(makeUrl, std::move(done));
}

} // namespace hollyfen
