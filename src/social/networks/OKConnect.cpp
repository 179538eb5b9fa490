#include "social/networks/OKConnect.h"

#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "runtime/data/Digest.h"
#include "runtime/net/Address.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "social/PellSocApi.h"
#include "social/networks/WebLogin.h"
#include "toolkit/WebBrowser.h"

namespace hollyfen {
namespace {

using rt::Value;

constexpr const char* network = PellSocApi::OKMOBILE;
// Milliseconds after a failed refresh. Who has closed its page is not shown another by the very next call.
constexpr double restAfterFailure = 60'000;

std::string setting(std::string_view name) { return PellSocApi::settingsOf(network)[name].text(); }
std::int64_t deviceTime() { return std::int64_t(rt::wallClock()); }

std::string authorizePage(const std::string& redirect) {
    return rt::withQuery(setting("site") + "/oauth/authorize", Value::record({{"client_id", setting("id")},
                                                                              {"scope", "valuable_access"},
                                                                              {"response_type", "code"},
                                                                              {"layout", "m"},
                                                                              {"v", "4.0"},
                                                                              {"redirect_uri", redirect}}));
}

void goOffline(const std::string& why) {
    Log::e("OkConnect::onComplete error", why);
    if (PellSocApi::isOK()) MobileNetworkingManager::goOfflineWithSoc();
}

} // namespace

void OKConnect::connect(std::function<void(bool)> onDone) {
    const bool wasFetching = std::exchange(fetching_, true); // those who are dropped must not begin a refresh
    RestQueue::instance().dropAll();
    if (wasFetching) WebBrowser::close(false);
    fetchToken(std::move(onDone), [] {});
}

void OKConnect::fetchToken(std::function<void(bool)> onOutcome, std::function<void()> onAbandoned) {
    const std::string redirect = Connection::OK_CONNECT_URL, stored = WebLogin::secret(network, "refresh_token");
    if (!stored.empty()) WebLogin::forget(network); // it serves once
    fetching_ = true;
    WebLogin{.page =
                 stored.empty() ? authorizePage(redirect) : rt::withQuery(redirect, Value::record({{"refresh_token", stored}})),
             .redirect = redirect,
             .inFragment = false,
             .onRedirect = takeToken,
             .onOutcome =
                 [onOutcome](bool success) {
                     fetching_ = false;
                     onOutcome(success);
                 },
             .onAbandoned =
                 [onAbandoned] {
                     fetching_ = false;
                     onAbandoned();
                 }}
        .start();
}

void OKConnect::takeToken(const Value& variables, const std::function<void(bool)>& finish) {
    for (const auto& [name, kept] : {std::pair{"access_token", &access_token}, {"uid", &uid}, {"auth_key", &auth_key}})
        if (const std::string value = variables[std::string_view(name)].text(); !value.empty()) *kept = value;
    if (const std::string next = variables["refresh_token"].text(); !next.empty())
        WebLogin::keepSecret(network, "refresh_token", next);
    SharedManager::setSetting(WebLogin::storeOf(network), "expires", deviceTime()); // in spite of its name, when its life began
    failedAt_.reset();
    finish(!uid.empty() && !access_token.empty());
}

bool OKConnect::needsRefresh() {
    if (fetching_ || (failedAt_ && rt::milliseconds() - *failedAt_ < restAfterFailure)) return false;
    return deviceTime() - SharedManager::getSetting(WebLogin::storeOf(network), "expires").longInteger() > TOKEN_LIFE_TIME;
}

// After a failure the calls go out with the old token, and their callers get what OK says to that.
void OKConnect::refresh() {
    const auto goOn = [](bool success) {
        if (!success) failedAt_ = rt::milliseconds();
        RestQueue::instance().resume();
    };
    RestQueue::instance().hold();
    fetchToken(goOn, [goOn] { goOn(false); });
}

void OKConnect::api(const std::string& method, const Value& parameters, RestQueue::Done done) {
    const auto address = [method, query = parameters.copy()]() mutable {
        query.set("application_key", setting("public_key"));
        query.set("method", method);
        query.set("format", "JSON");
        const std::string signature = rt::md5(SocApiNetwork::signedText(query) + auth_key);
        query.set("access_token", access_token);
        query.set("sig", signature);
        return rt::withQuery(setting("api") + "/fb.do", query);
    };
    if (needsRefresh()) refresh();
    RestQueue::instance().add(address, [done](const RestAnswer& answer) {
        try {
            done(answer);
        } catch (const std::exception& error) {
            return goOffline(error.what());
        }
        if (answer.kind == RestAnswer::Broken) goOffline(answer.error());
    });
}

} // namespace hollyfen
