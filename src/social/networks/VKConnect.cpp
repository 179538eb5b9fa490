#include "social/networks/VKConnect.h"

#include "base/SharedManager.h"
#include "runtime/net/Address.h"
#include "social/PellSocApi.h"
#include "social/networks/WebLogin.h"

namespace hollyfen {
namespace {

using rt::Value;

constexpr const char* network = PellSocApi::VKMOBILE;
constexpr int authorizationFailed = 5;

std::string setting(std::string_view name) { return PellSocApi::settingsOf(network)[name].text(); }

} // namespace

void VKConnect::resume(LoginCall done) {
    accessToken_ = WebLogin::secret(network, "access_token");
    uid = SharedManager::getSetting(WebLogin::storeOf(network), "uid").text();
    api("users.get", Value::record({{"uids", uid}}),
        [done](const RestAnswer& answer) { done(answer.session(answer.value["response"], {authorizationFailed})); });
}

void VKConnect::connect(LoginCall done) {
    RestQueue::instance().dropAll();
    const std::string host = setting("oauth"), redirect = host + "/blank.html";
    const Value query = Value::record({{"client_id", setting("id")},
                                       {"scope", "notify,friends,wall"},
                                       {"response_type", "token"},
                                       {"display", "mobile"},
                                       {"v", "4.0"},
                                       {"revoke", "1"},
                                       {"redirect_uri", redirect}});
    const auto onRedirect = [](const Value& variables, const LoginCall& finish) {
        accessToken_ = variables["access_token"].text();
        uid = variables["user_id"].text();
        WebLogin::keepSecret(network, "access_token", accessToken_);
        SharedManager::setSetting(WebLogin::storeOf(network), "uid", uid);
        finish(accessToken_.empty() || uid.empty() ? LoginOutcome::Refused : LoginOutcome::Good);
    };
    WebLogin{.page = rt::withQuery(host + "/authorize", query),
             .guard = host,
             .redirect = redirect,
             .onRedirect = onRedirect,
             .onOutcome = std::move(done)}
        .start();
}

void VKConnect::api(const std::string& method, const Value& parameters, RestQueue::Done done) {
    const auto address = [method, query = parameters.copy()]() mutable {
        query.set("access_token", accessToken_);
        return rt::withQuery(setting("api") + "/method/" + method, query);
    };
    RestQueue::instance().add(address, std::move(done));
}

} // namespace hollyfen
