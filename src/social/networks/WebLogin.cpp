#include "social/networks/WebLogin.h"

#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/anim/Timers.h"
#include "runtime/net/ParsedUrl.h"
#include "runtime/store/DataStores.h"
#include "toolkit/WebBrowser.h"
#include "toolkit/windows/NotificationToaster.h"

namespace hollyfen {
namespace {

constexpr const char* tokenNames[] = {"access_token", "refresh_token"};

class LoginAttempt : public std::enable_shared_from_this<LoginAttempt> {
public:
    explicit LoginAttempt(WebLogin login) : login_(std::move(login)) {}

    void begin() {
        const auto self = shared_from_this();
        WebBrowser::show(login_.pageUrl, {.allowedUrlPrefix = login_.allowedUrlPrefix,
                                          .onNewUrl = [self](const std::string& url) { self->onNewUrl(url); },
                                          // Close the page a little later, because the web view is still handling the failure.
                                          .onFailed = [self] { self->giveUpAfterMilliseconds(0); },
                                          .onClosed = [self] { self->onClosed(); }});
        if (login_.timeout > 0) giveUpAfterMilliseconds(login_.timeout);
    }

private:
    void onNewUrl(const std::string& url) {
        if (hasResult_) return;
        const rt::ParsedUrl address(url);
        const bool containsResult = address.isWithin(rt::ParsedUrl(login_.redirectUrl)) &&
                                    (login_.isResultInUrlFragment || address.query.starts_with("access_token"));
        if (containsResult) {
            hasResult_ = true;
            const std::string variables = address.query + "&" + (login_.isResultInUrlFragment ? address.fragment : "");
            login_.onRedirect(rt::parseQuery(variables),
                              [self = shared_from_this()](LoginOutcome outcome) { self->finish(outcome); });
        } else if (url.find("error") != url.npos) {
            finish(LoginOutcome::Refused);
        }
    }

    void giveUpAfterMilliseconds(double delay) {
        rt::timers().afterMilliseconds(delay, rt::permanentCallbackOwner(),
                                       [self = shared_from_this()] { self->finish(LoginOutcome::Unknown); });
    }
    void finish(LoginOutcome outcome) {
        if (isPageClosed_) return; // the web view may already show another page, which must stay open
        outcome_ = outcome;
        WebBrowser::closeIfOpen();
    }
    void onClosed() {
        isPageClosed_ = true;
        login_.onOutcome(outcome_);
    }

    const WebLogin login_;
    bool hasResult_ = false, isPageClosed_ = false;
    LoginOutcome outcome_ = LoginOutcome::Aborted;
};

} // namespace

// Opens the login page of a social network in the game's web view. When the page has closed, `onOutcome` gets the result of the
// login.
void WebLogin::start() const {
    // The login needs encrypted connections and a device that can show web pages inside the game. Otherwise, tell the player that
    // the login is not possible.
    const bool isSafe = rt::ParsedUrl(pageUrl).isSecure() && rt::ParsedUrl(redirectUrl).isSecure();
    if (!isSafe || !WebBrowser::canTrackPageUrls()) {
        Log::e("[WebLogin]", isSafe ? "This device has no web view" : "The settings contain no HTTPS addresses for this login");
        NotificationToaster::getInstance().show(LangManager::getText("login_not_possible"), NotificationToaster::CROSS_MARK,
                                                NotificationToaster::IfBusy::Replace);
        return onOutcome(LoginOutcome::Aborted);
    }

    // Open the page. The new object handles the login, and stays in memory until the page has closed.
    std::make_shared<LoginAttempt>(*this)->begin();
}

// A token proves that the player has logged in to a social network. Returns the stored token, or an empty text if there is none.
// `name`: "access_token" or "refresh_token"
std::string WebLogin::storedToken(const std::string& network, const char* name) {
    // Tokens belong in the secret store. If the token is still in the normal store, which is not encrypted, move it.
    rt::Value store = SharedManager::getStoreData(storageNameOf(network)); // the normal store itself, not a copy
    if (store.has(name)) {
        storeToken(network, name, store[std::string_view(name)].text());
        store.remove(name);
        SharedManager::flushData();
    }

    return rt::secrets().get(storageNameOf(network) + "/" + name);
}

void WebLogin::storeToken(const std::string& network, const char* name, const std::string& value) {
    rt::secrets().set(storageNameOf(network) + "/" + name, value);
}

void WebLogin::deleteStoredLogin(const std::string& network) {
    SharedManager::clear(storageNameOf(network));
    for (const char* name : tokenNames) storeToken(network, name, {});
}

} // namespace hollyfen
