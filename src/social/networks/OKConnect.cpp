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

std::string authorizationUrl(const std::string& redirect) {
    return rt::withQuery(setting("site") + "/oauth/authorize", Value::record({{"client_id", setting("id")},
                                                                              {"scope", "valuable_access"},
                                                                              {"response_type", "code"},
                                                                              {"layout", "m"},
                                                                              {"v", "4.0"},
                                                                              {"redirect_uri", redirect}}));
}

} // namespace

void OKConnect::resumeSession(LoginCallback done) {
    const std::vector<int> ending =
        access_token.empty() ? std::vector<int>() : std::vector{sessionExpiredCode, sessionUnknownCode};
    queueCall("users.getInfo", Value::record({{"uids", uid}, {"fields", "first_name"}}),
              [done, ending](const RestAnswer& answer) { done(answer.sessionOutcome(answer.value, ending)); });
}

void OKConnect::connect(LoginCallback done) {
    // Set `isFetchingToken_` before the waiting calls are cancelled, so that their callbacks cannot start a refresh of the access
    // token.
    const bool wasFetching = std::exchange(isFetchingToken_, true);
    RestQueue::instance().cancelAll();
    if (wasFetching) WebBrowser::closeIfOpen();
    fetchToken(std::move(done));
}

void OKConnect::fetchToken(LoginCallback done) {
    const std::string redirect = Connection::OK_CONNECT_URL, kept = WebLogin::storedToken(network, "refresh_token");
    isFetchingToken_ = true;
    WebLogin{.pageUrl =
                 kept.empty() ? authorizationUrl(redirect) : rt::withQuery(redirect, Value::record({{"refresh_token", kept}})),
             .redirectUrl = redirect,
             .isResultInFragment = false,
             .onRedirect = storeTokens,
             .onOutcome =
                 [done, kept](LoginOutcome outcome) {
                     isFetchingToken_ = false;
                     if (outcome != LoginOutcome::Refused || kept.empty()) return done(outcome);
                     // Delete the rejected refresh token, so that fetchToken() shows the login page.
                     WebLogin::deleteStoredLogin(network);
                     fetchToken(done);
                 },
             .timeout = kept.empty() ? 0 : refreshTimeout}
        .start();
}

void OKConnect::storeTokens(const Value& variables, const LoginCallback& finish) {
    for (const auto& [name, kept] : {std::pair{"access_token", &access_token}, {"uid", &uid}, {"auth_key", &auth_key}})
        if (const std::string value = variables[std::string_view(name)].text(); !value.empty()) *kept = value;
    // Each refresh token can be used only once, so the new refresh token must be stored.
    WebLogin::storeToken(network, "refresh_token", variables["refresh_token"].text());
    // In spite of its name, "expires" is the time when the access token was created.
    SharedManager::setSetting(WebLogin::storageNameOf(network), "expires", deviceTime());
    refreshFailedAt_.reset();
    finish(uid.empty() || access_token.empty() ? LoginOutcome::Refused : LoginOutcome::LoggedIn);
}

bool OKConnect::needsTokenRefresh() {
    if (isFetchingToken_ || (refreshFailedAt_ && rt::gameMilliseconds() - *refreshFailedAt_ < refreshRetryDelay)) return false;
    return deviceTime() - SharedManager::getSetting(WebLogin::storageNameOf(network), "expires").longInteger() > TOKEN_LIFE_TIME;
}

// Gets a new access token. Until then, all API calls wait. If there is no new token, the calls are sent with the old token.
void OKConnect::refreshAccessToken() {
    RestQueue::instance().pause();
    fetchToken([](LoginOutcome outcome) {
        if (outcome != LoginOutcome::LoggedIn) refreshFailedAt_ = rt::gameMilliseconds();
        RestQueue::instance().resume();
    });
}

void OKConnect::callApi(const std::string& method, const Value& parameters, RestQueue::AnswerCallback done) {
    if (needsTokenRefresh()) refreshAccessToken();
    queueCall(method, parameters, std::move(done));
}

void OKConnect::queueCall(const std::string& method, const Value& parameters, RestQueue::AnswerCallback done) {
    const auto address = [method, query = parameters.copy()]() mutable {
        query.set("application_key", setting("public_key"));
        query.set("method", method);
        query.set("format", "JSON");
        const std::string signature = rt::md5(SocApiNetwork::textToSign(query) + auth_key);
        query.set("access_token", access_token);
        query.set("sig", signature);
        return rt::withQuery(setting("api") + "/fb.do", query);
    };
    RestQueue::instance().add(address, std::move(done));
}

} // namespace hollyfen
