#include "toolkit/WebBrowser.h"

#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/Shell.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/app/App.h"
#include "runtime/display/Stage.h"
#include "runtime/net/Http.h"
#include "runtime/net/ParsedUrl.h"
#include "toolkit/Root3d.h"
#include "toolkit/buttons/ButtonAnim.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"

namespace hollyfen {

namespace {

using rt::devices::WebView;

constexpr const char* closeLayout = "CloseButtonMobileWebBrowser";

// The state of the open page. It owns the page's event listeners, which are therefore removed when the page closes.
struct OpenPage : rt::Owner {
    WebBrowser::PageOptions options;
    std::string lastReportedUrl;
    std::shared_ptr<Container> topBar;
    std::shared_ptr<Button> closeButton;
    ~OpenPage() override { removeBars(); }
    void removeBars() {
        if (topBar) topBar->destruct();
        if (closeButton) closeButton->destruct();
    }
};
std::unique_ptr<OpenPage> currentPage;

// Calls `onLocation`, but only once for each new address. The web view may report the same address twice: before and after it is
// loaded.
void reportLocation(const std::string& url) {
    if (std::exchange(currentPage->lastReportedUrl, url) == url) return;
    // Call a copy of the callback, because the callback can close the page, which destroys the original.
    if (const auto onLocation = currentPage->options.onLocation) onLocation(url);
}

void onLocationChange(const rt::Event& event) {
    const std::string url = event.data.text();
    Log::add("[WebBrowser] LOCATION_CHANGE:", rt::withoutQuery(url));
    if (WebBrowser::isAllowed(url)) return reportLocation(url);
    WebBrowser::webView->stop();
    WebBrowser::webView->goBack();
}

// Called before the page loads a new address. `event.stop()` prevents the page from loading it.
void onLocationChanging(rt::Event& event) {
    const std::string url = event.data.text();
    Log::add("[WebBrowser] LOCATION_CHANGING:", rt::withoutQuery(url));
    if (!rt::ParsedUrl(url).isWebPage() || !WebBrowser::isAllowed(url)) return event.stop();
    const rt::OwnerRef showing = currentPage->ref();
    reportLocation(url);
    if (!showing) event.stop(); // reportLocation() has called a callback that has closed the page
}

// Builds the bar above the page, with the close button. Returns the height in pixels that the bar needs.
double buildBars() {
    const double unit = Dim::guiScale * (Root3d::instance ? Root3d::instance->scaleX() : 1);
    currentPage->topBar = rt::make<Container>(UIParser::acquireRecord("WebBrowserTopPanel"));
    currentPage->topBar->setScale(unit);
    currentPage->topBar->setWidth(1.3 * rt::stage().pixelWidth());
    // Do not add the bar to the game's display tree, because the game ignores touches while a page is open.
    rt::stage().overlay().add(currentPage->topBar);

    auto& button = currentPage->closeButton = Button::create(UIParser::acquireRecord(closeLayout), closeLayout);
    button->setName("web_close");
    button->setScale(0.6 * unit);
    button->setPosition(rt::stage().pixelWidth() - button->width() / 0.9, 0.1 * button->height());
    if (auto* const breathing = dynamic_cast<ButtonAnim*>(button.get())) {
        breathing->tweenStop();
        breathing->tweenIsAllowed = false;
    }
    rt::stage().overlay().add(button);
    button->on(Button::TRIGGERED, currentPage.get(), [] { WebBrowser::close(); });
    return button->height();
}

void showPageBelowBar() {
    currentPage->removeBars();
    const int top = int(buildBars());
    WebBrowser::webView->show(0, top, rt::stage().pixelWidth(), rt::stage().pixelHeight() - top);
}

void setGameTouchable(bool game) {
    if (Root3d::instance) Root3d::instance->setTouchable(game);
}

} // namespace

bool WebBrowser::isAllowed(std::string_view url) {
    if (checkURL.empty() || checkURL == "-") return true;
    return rt::ParsedUrl(url).isWithin(rt::ParsedUrl(checkURL));
}

bool WebBrowser::canTrackPageUrls() { return rt::device().webView->supported() && rt::device().webView->isEmbedded(); }

void WebBrowser::show(const std::string& url, PageOptions visit) {
    while (webView) close(); // use a loop, because the callback `onClosed` may open another page
    Log::add("[WebBrowser] Start show...");
    webView = rt::device().webView;
    checkURL = visit.allowedUrlPrefix;
    currentPage = std::make_unique<OpenPage>();
    currentPage->options = std::move(visit);
    currentPage->lastReportedUrl = url;
    webView->on(WebView::ERROR, currentPage.get(), [](rt::Event& event) {
        Log::add("[WebBrowser] ERROR:", rt::withoutQuery(event.data.text()));
        if (const auto onFailed = currentPage->options.onFailed) onFailed();
    });
    webView->on(WebView::FOCUS_IN, currentPage.get(), [] { Log::add("[WebBrowser] FOCUS_IN"); });
    webView->on(WebView::FOCUS_OUT, currentPage.get(), [] { Log::add("[WebBrowser] FOCUS_OUT"); });
    webView->on(WebView::LOCATION_CHANGE, currentPage.get(), [](rt::Event& event) { onLocationChange(event); });
    webView->on(WebView::LOCATION_CHANGING, currentPage.get(), [](rt::Event& event) { onLocationChanging(event); });
    if (webView->isEmbedded()) {
        onScreen = true;
        setGameTouchable(false);
        showPageBelowBar();
        // Fit the page to the game window whenever the player resizes this window.
        DimensionManager::dispatcher().on(DimensionManager::RESIZE, currentPage.get(), [] { showPageBelowBar(); });
    } else {
        NotificationToaster::getInstance().show(LangManager::getText("web_page_opened"), NotificationToaster::CHECK_MARK);
    }
    rt::app().on(rt::App::EXITING, currentPage.get(), [] {
        std::exchange(webView, nullptr)->hide();
        currentPage.reset();
    });
    if (!url.empty()) webView->load(url);
    Log::add("[WebBrowser] Finish show");
}

void WebBrowser::close(bool touchable, bool byBackKey) {
    Log::add("[WebBrowser] Start close");
    onScreen = false;
    std::function<void()> onClosed;
    if (const auto view = std::exchange(webView, nullptr)) {
        view->removeAllListeners();
        view->hide();
        onClosed = currentPage->options.onClosed;
        currentPage.reset();
        LevelLoadingPanel::getInstance().hideWithoutCook();
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
        setGameTouchable(true);
        Shell::get().refreshLoginPanel();
    }
    if (byBackKey) LevelLoadingPanel::getInstance().hideWithoutCook();
    if (touchable || byBackKey) setGameTouchable(true);
    if (onClosed) onClosed();
}

} // namespace hollyfen
