#include "toolkit/WebBrowser.h"

#include "base/Dim.h"
#include "base/Shell.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/display/Stage.h"
#include "runtime/net/Http.h"
#include "toolkit/Root3d.h"
#include "toolkit/buttons/ButtonAnim.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>

namespace hollyfen {

namespace {

using rt::devices::WebView;

constexpr const char* closeLayout = "CloseButtonMobileWebBrowser";

// What exists only while a page is open. Its listeners go with it.
struct Frame : rt::Owner {
    std::shared_ptr<Container> topBar;
    std::shared_ptr<Button> closeButton;
    ~Frame() override {
        if (topBar) topBar->destruct();
        if (closeButton) closeButton->destruct();
    }
};
std::unique_ptr<Frame> frame;

struct Address {
    std::string scheme, host, path;
};

std::string lowered(std::string_view text) {
    std::string lower(text);
    std::ranges::transform(lower, lower.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
    return lower;
}

// As a browser reads it: "\" counts as "/", and what stands before an "@" names no host.
Address addressOf(std::string_view url) {
    Address address;
    std::string rest(url.substr(0, url.find_first_of("?#")));
    std::ranges::replace(rest, '\\', '/');
    if (const std::size_t colon = rest.find("://"); colon != std::string::npos) {
        address.scheme = lowered(rest.substr(0, colon));
        rest.erase(0, colon + 3);
    }
    const std::size_t slash = std::min(rest.find('/'), rest.size());
    std::string host = rest.substr(0, slash);
    host.erase(0, host.rfind('@') + 1);
    address.host = lowered(host.substr(0, host.find(':')));
    address.path = rest.substr(slash);
    return address;
}

bool isWebPage(std::string_view url) {
    const std::string scheme = addressOf(url).scheme;
    return scheme == "http" || scheme == "https";
}

void onLocationChange(const rt::Event& event) {
    const std::string url = event.data.text();
    Log::add("[WebBrowser] LOCATION_CHANGE:", rt::withoutQuery(url));
    if (WebBrowser::isAllowed(url) || !WebBrowser::webView) return;
    WebBrowser::webView->stop();
    WebBrowser::webView->back();
}

void onLocationChanging(rt::Event& event) {
    const std::string url = event.data.text();
    Log::add("[WebBrowser] LOCATION_CHANGING:", rt::withoutQuery(url));
    if (!isWebPage(url)) event.stop();
}

// In pixels of the screen, above the game and out of its lock. Gives the height that it leaves to the page.
double buildBars() {
    const double unit = Dim::guiScale * (Root3d::instance ? Root3d::instance->scaleX() : 1);
    frame->topBar = rt::make<Container>(UIParser::parse("WebBrowserTopPanel"));
    frame->topBar->setScale(unit);
    frame->topBar->setWidth(1.3 * rt::stage().pixelWidth());
    rt::stage().above().add(frame->topBar);

    auto& button = frame->closeButton = Button::factory(UIParser::parse(closeLayout), closeLayout);
    button->setName("web_close");
    button->setScale(0.6 * unit);
    button->setPosition(rt::stage().pixelWidth() - button->width() / 0.9, 0.1 * button->height());
    if (auto* const breathing = dynamic_cast<ButtonAnim*>(button.get())) {
        breathing->tweenStop();
        breathing->tweenIsAllowed = false;
    }
    rt::stage().above().add(button);
    button->on(Button::TRIGGERED, frame.get(), [] { WebBrowser::close(); });
    return button->height();
}

void takeTouches(bool game) {
    if (Root3d::instance) Root3d::instance->setTouchable(game);
}

} // namespace

bool WebBrowser::isAllowed(std::string_view url) {
    if (checkURL.empty() || checkURL == "-") return true;
    const Address wanted = addressOf(checkURL), found = addressOf(url);
    const bool sameHost = found.host == wanted.host || found.host.ends_with("." + wanted.host);
    return isWebPage(url) && sameHost && found.path.starts_with(wanted.path);
}

void WebBrowser::show(const std::string& url) {
    if (webView) close();
    Log::add("[WebBrowser] Start show...");
    webView = rt::device().web;
    frame = std::make_unique<Frame>();
    webView->on(WebView::ERROR, frame.get(), [](rt::Event& event) { Log::add("[WebBrowser] ERROR:", event.data.text()); });
    webView->on(WebView::LOCATION_CHANGE, frame.get(), [](rt::Event& event) { onLocationChange(event); });
    webView->on(WebView::LOCATION_CHANGING, frame.get(), [](rt::Event& event) { onLocationChanging(event); });
    if (webView->inside()) {
        onScreen = true;
        takeTouches(false);
        const int top = int(buildBars());
        webView->show(0, top, rt::stage().pixelWidth(), rt::stage().pixelHeight() - top);
    } else {
        NotificationToaster::getInstance().show(LangManager::getText("web_page_opened"), NotificationToaster::CHECK_MARK);
    }
    if (!url.empty()) webView->load(url);
    Log::add("[WebBrowser] Finish show");
}

void WebBrowser::close(bool touchable, bool byBackKey) {
    Log::add("[WebBrowser] Start close");
    onScreen = false;
    if (const auto view = std::exchange(webView, nullptr)) {
        view->hide();
        frame.reset();
        LevelLoadingPanel::getInstance().hideWithoutCook();
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
        takeTouches(true);
        Shell::get().refreshLoginPanel();
    }
    if (byBackKey) LevelLoadingPanel::getInstance().hideWithoutCook();
    if (touchable || byBackKey) takeTouches(true);
}

} // namespace hollyfen
