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

void VKConnect::resumeSession(LoginCallback done) {
    accessToken_ = WebLogin::storedToken(network, "access_token");
    uid = SharedManager::getSetting(WebLogin::storageNameOf(network), "uid").text();
    callApi("users.get", Value::record({{"uids", uid}}), [done](const RestAnswer& answer) {
        const bool isLoggedIn = answer.kind == RestAnswer::Good && !answer.value["response"][0]["uid"].text().empty();
        if (isLoggedIn) return done(LoginOutcome::LoggedIn);
        const bool mustLogInAgain = answer.errorCode() == authorizationFailedCode;
        done(mustLogInAgain ? LoginOutcome::Refused : LoginOutcome::Unknown);
    });
}

void VKConnect::connect(LoginCallback done) {
    RestQueue::instance().cancelAll();
    const std::string host = setting("oauth"), redirect = host + "/blank.html";
    const Value query = Value::record({{"client_id", setting("id")},
                                       {"scope", "notify,friends,wall"},
                                       {"response_type", "token"},
                                       {"display", "mobile"},
                                       {"v", "4.0"},
                                       {"revoke", "1"},
                                       {"redirect_uri", redirect}});
    const auto onRedirect = [](const Value& variables, const LoginCallback& finish) {
        accessToken_ = variables["access_token"].text();
        uid = variables["user_id"].text();
        WebLogin::storeToken(network, "access_token", accessToken_);
        SharedManager::setSetting(WebLogin::storageNameOf(network), "uid", uid);
        finish(accessToken_.empty() || uid.empty() ? LoginOutcome::Refused : LoginOutcome::LoggedIn);
    };
    WebLogin{.pageUrl = rt::withQuery(host + "/authorize", query),
             .allowedUrlPrefix = host,
             .redirectUrl = redirect,
             .onRedirect = onRedirect,
             .onOutcome = std::move(done)}
        .start();
}

void VKConnect::callApi(const std::string& method, const Value& parameters, RestQueue::AnswerCallback done) {
    // RestQueue calls this function just before it sends the request, so that the URL contains the latest token.
    const auto makeUrl = [method, query = parameters.copy()]() mutable {
        query.set("access_token", accessToken_);
        return rt::withQuery(setting("api") + "/method/" + method, query);
    };
    RestQueue::instance().add(makeUrl, std::move(done));
}

} // namespace hollyfen
