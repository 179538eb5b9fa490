#include "social/networks/VKConnect.h"

#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "runtime/net/Address.h"
#include "social/PellSocApi.h"
#include "social/networks/WebLogin.h"

namespace hollyfen {
namespace {

using rt::Value;

constexpr const char* network = PellSocApi::VKMOBILE;

std::string setting(std::string_view name) { return PellSocApi::settingsOf(network)[name].text(); }

} // namespace

void VKConnect::connect(std::function<void(bool)> onDone) {
    RestQueue::instance().dropAll();
    const std::string stored = WebLogin::secret(network, "access_token");
    const std::string owner = SharedManager::getSetting(WebLogin::storeOf(network), "uid").text();
    if (stored.empty() || owner.empty()) return showLoginPage(std::move(onDone));
    accessToken_ = stored;
    uid = owner;
    api("users.get", Value::record({{"uids", uid}}), [onDone](const RestAnswer& answer) {
        // Only VK itself can say that the token is of no use any more.
        if (answer.kind == RestAnswer::Lost || answer.kind == RestAnswer::Broken) return onDone(false);
        if (!answer.value.has("error")) return onDone(answer.kind == RestAnswer::Good);
        Log::i("[VKConnect] The stored login is refused ::", answer.error());
        clearSO();
        connect(onDone);
    });
}

void VKConnect::showLoginPage(std::function<void(bool)> onDone) {
    const std::string host = setting("oauth"), redirect = host + "/blank.html";
    const Value query = Value::record({{"client_id", setting("id")},
                                       {"scope", "notify,friends,wall"},
                                       {"response_type", "token"},
                                       {"display", "mobile"},
                                       {"v", "4.0"},
                                       {"revoke", "1"},
                                       {"redirect_uri", redirect}});
    const auto onRedirect = [](const Value& variables, const std::function<void(bool)>& finish) {
        accessToken_ = variables["access_token"].text();
        uid = variables["user_id"].text();
        WebLogin::keepSecret(network, "access_token", accessToken_);
        SharedManager::setSetting(WebLogin::storeOf(network), "uid", uid);
        finish(!accessToken_.empty() && !uid.empty());
    };
    WebLogin{.page = rt::withQuery(host + "/authorize", query),
             .guard = host,
             .redirect = redirect,
             .onRedirect = onRedirect,
             .onOutcome = std::move(onDone)}
        .start();
}

void VKConnect::api(const std::string& method, const Value& parameters, RestQueue::Done done) {
    const auto address = [method, query = parameters.copy()]() mutable {
        query.set("access_token", accessToken_);
        return rt::withQuery(setting("api") + "/method/" + method, query);
    };
    RestQueue::instance().add(address, std::move(done));
}

void VKConnect::clearSO() { WebLogin::forget(network); }

} // namespace hollyfen
