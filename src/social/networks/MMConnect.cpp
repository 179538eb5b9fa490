#include "social/networks/MMConnect.h"

#include "base/log/Log.h"
#include "runtime/data/Digest.h"
#include "runtime/net/ParsedUrl.h"
#include "server/Connection.h"
#include "social/PellSocApi.h"
#include "social/networks/WebLogin.h"

namespace hollyfen {
namespace {

using rt::Value;

constexpr int authorizationFailedCode = 102;

std::string setting(std::string_view name) { return PellSocApi::settingsOf(PellSocApi::MMMOBILE)[name].text(); }

} // namespace

// Called when the game logs the player in again, for example after a lost connection. Asks the social network Mail.ru whether the
// player is still logged in. Calls `done` with the result.
void MMConnect::resumeSession(LoginCallback done) {
    const bool hasToken = !access_token.empty(); // the game gets this token at a login, but does not store it on the device

    // Ask for the player's profile. Mail.ru sends it only if the player is logged in.
    callApi("users.getInfo", Value::record({{"uids", uid}}), [done, hasToken](const ApiAnswer& answer) {
        const bool isLoggedIn = answer.kind == ApiAnswer::Good && !answer.value[0]["uid"].text().empty();
        if (isLoggedIn) return done(LoginOutcome::LoggedIn);

        // Without an error code, there is no valid answer from Mail.ru. So the player may still be logged in.
        const int error = answer.errorCode();
        if (error == 0) return done(LoginOutcome::Unknown);

        // Mail.ru has answered with an error. The player must log in again if the access token is missing or rejected. All other
        // errors can be temporary.
        const bool mustLogInAgain = !hasToken || error == authorizationFailedCode;
        done(mustLogInAgain ? LoginOutcome::Refused : LoginOutcome::Unknown);
    });
}

// Called when the player wants to log in to the social network Mail.ru. Opens the login page of Mail.ru. `done` is called with
// the result of the login.
void MMConnect::connect(LoginCallback done) {
    // Cancel all requests to the social network that are still waiting. They were made before this login.
    ApiRequestQueue::instance().cancelAll();

    // Tell the login page which game the player logs in to, and what the game wants to do. After the login, the page goes to the
    // address `redirect`.
    const std::string pages = setting("connect") + "/oauth/", redirect = pages + "success.html";
    const Value query = Value::record({{"client_id", setting("id")},
                                       {"response_type", "token"},
                                       {"display", "mobile"},
                                       {"scope", "messages,guestbook,stream"},
                                       {"redirect_uri", redirect}});

    // Open the page. After the login, exchangeToken() sends the received access token to the game server, which checks it. Then
    // the page closes, and `done` is called.
    WebLogin{.pageUrl = rt::withQuery(pages + "authorize", query),
             .allowedUrlPrefix = pages,
             .redirectUrl = redirect,
             .onRedirect = exchangeToken,
             .onOutcome = std::move(done)}
        .start();
}

// Called when the login page of Mail.ru has returned the result of the login, `variables`. Lets the game server check the login,
// and then calls `finish`.
void MMConnect::exchangeToken(const Value& variables, const LoginCallback& finish) {
    // Store the access token and the player's id. The game needs both for its requests to Mail.ru.
    access_token = variables["access_token"].text();
    uid = variables["x_mailru_vid"].text();
    if (variables.has("error") || access_token.empty() || uid.empty()) return finish(LoginOutcome::Refused);

    // Send the access token to the game server. ApiRequestQueue calls `makeUrl` just before it sends the request, so that the URL
    // contains the latest token.
    const auto makeUrl = [] {
        return rt::withQuery(Connection::MM_CONNECT_URL, Value::record({{"access_token", access_token}}));
    };

    // If the login is valid, the server answers with a key.
    ApiRequestQueue::instance().add(makeUrl, [finish](const ApiAnswer& answer) {
        if (answer.kind != ApiAnswer::Good || !answer.value.has("auth_key")) return finish(LoginOutcome::Unknown);
        auth_key = answer.value["auth_key"].text();
        finish(auth_key.empty() ? LoginOutcome::Refused : LoginOutcome::LoggedIn);
    });
}

// Sends a request to the social network Mail.ru, for example for the player's friends. `method` is the name of the request, such
// as "friends.get". `done` gets the answer.
void MMConnect::callApi(const std::string& method, const Value& parameters, ApiRequestQueue::AnswerCallback done) {
    // ApiRequestQueue calls this function only once, just before it sends the request. So the URL contains the latest access
    // token.
    const auto makeUrl = [method, query = parameters.copy()]() mutable {
        query.set("app_id", setting("id"));
        query.set("method", method);
        query.set("session_key", access_token);

        // The signature proves that the request comes from the game. Add it last, because it is calculated from all other
        // parameters.
        query.set("sig", rt::md5(uid + SocApiNetwork::textToSign(query) + setting("private_key")));
        return rt::withQuery(setting("api") + "/platform/api", query);
    };

    // Add the request to the queue. Requests are sent one after another.
    ApiRequestQueue::instance().add(makeUrl, [method, done](const ApiAnswer& answer) {
        if (answer.kind == ApiAnswer::InvalidJson) Log::e("MMConnect::onComplete error", answer.errorText());
        if (answer.kind == ApiAnswer::Good) Log::i("[MMConnect] answer ::", method, answer.value.size());
        done(answer);
    });
}

} // namespace hollyfen
