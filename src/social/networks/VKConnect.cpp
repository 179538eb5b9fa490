#include "social/networks/VKConnect.h"

#include "base/SharedManager.h"
#include "runtime/net/ParsedUrl.h"
#include "social/PellSocApi.h"
#include "social/networks/WebLogin.h"

namespace hollyfen {
namespace {

using rt::Value;

constexpr const char* network = PellSocApi::VKMOBILE;
constexpr int authorizationFailedCode = 5;

std::string setting(std::string_view name) { return PellSocApi::settingsOf(network)[name].text(); }

} // namespace

// Called when the game logs the player in again, for example after a restart. Asks the social network VK whether the player is
// still logged in. Calls `done` with the result.
void VKConnect::resumeSession(LoginCallback done) {
    // Load the access token and the player's id, which were stored at the last login.
    accessToken_ = WebLogin::storedToken(network, "access_token");
    uid = SharedManager::getSetting(WebLogin::storageNameOf(network), "uid").text();

    // Ask for the player's profile. VK sends it only if the player is logged in.
    callApi("users.get", Value::record({{"uids", uid}}), [done](const ApiAnswer& answer) {
        const bool isLoggedIn = answer.kind == ApiAnswer::Good && !answer.value["response"][0]["uid"].text().empty();
        if (isLoggedIn) return done(LoginOutcome::LoggedIn);

        // There is no profile. The player must log in again only if VK has rejected the access token. Other errors can be
        // temporary.
        const bool mustLogInAgain = answer.errorCode() == authorizationFailedCode;
        done(mustLogInAgain ? LoginOutcome::Refused : LoginOutcome::Unknown);
    });
}

// Called when the player wants to log in to the social network VK. Opens the login page of VK. `done` is called with the result
// of the login.
void VKConnect::connect(LoginCallback done) {
    // Cancel all requests to the social network that are still waiting. They were made before this login.
    ApiRequestQueue::instance().cancelAll();

    // Tell the login page which game the player logs in to, and what the game wants to do. After the login, the page goes to the
    // address `redirect`.
    const std::string host = setting("oauth"), redirect = host + "/blank.html";
    const Value query = Value::record({{"client_id", setting("id")},
                                       {"scope", "notify,friends,wall"},
                                       {"response_type", "token"},
                                       {"display", "mobile"},
                                       {"v", "4.0"},
                                       {"revoke", "1"},
                                       {"redirect_uri", redirect}});

    // Called after the login. `variables` contains the access token, which the game needs for all requests to VK. Store it, so
    // that the player stays logged in after a restart of the game.
    const auto onRedirect = [](const Value& variables, const LoginCallback& finish) {
        accessToken_ = variables["access_token"].text();
        uid = variables["user_id"].text();
        WebLogin::storeToken(network, "access_token", accessToken_);
        SharedManager::setSetting(WebLogin::storageNameOf(network), "uid", uid);
        finish(accessToken_.empty() || uid.empty() ? LoginOutcome::Refused : LoginOutcome::LoggedIn);
    };

    // Open the login page. When it has closed, `done` is called.
    WebLogin{.pageUrl = rt::withQuery(host + "/authorize", query),
             .allowedUrlPrefix = host,
             .redirectUrl = redirect,
             .onRedirect = onRedirect,
             .onOutcome = std::move(done)}
        .start();
}

void VKConnect::callApi(const std::string& method, const Value& parameters, ApiRequestQueue::AnswerCallback done) {
    // ApiRequestQueue calls this function just before it sends the request, so that the URL contains the latest token.
    const auto makeUrl = [method, query = parameters.copy()]() mutable {
        query.set("access_token", accessToken_);
        return rt::withQuery(setting("api") + "/method/" + method, query);
    };
    ApiRequestQueue::instance().add(makeUrl, std::move(done));
}

} // namespace hollyfen
