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
constexpr double closeButtonScale = 0.6; // compared with other interface elements

// The state of the open page. It owns the page's event listeners, which are therefore removed when the page closes.
struct OpenPage : rt::Owner {
    WebBrowser::PageOptions options;
    std::string lastReportedUrl;
    std::shared_ptr<Container> topBar;
    std::shared_ptr<Button> closeButton;
    ~OpenPage() override { removeTopBar(); }
    void removeTopBar() {
        if (topBar) topBar->destruct();
        if (closeButton) closeButton->destruct();
    }
};
std::unique_ptr<OpenPage> currentPage;

// Calls `onLocation`, but only once for each new address. The web view may report the same address twice: before and after it is
// loaded.
void reportLocation(const std::string& url) {
    if (url == currentPage->lastReportedUrl) return;
    currentPage->lastReportedUrl = url;
    // Call a copy of the callback, because the callback can close the page, which destroys the original.
    const auto onLocation = currentPage->options.onLocation;
    if (onLocation) onLocation(url);
}

void onLocationChange(const rt::Event& event) {
    const std::string url = event.data.text();
    Log::add("[WebBrowser] LOCATION_CHANGE:", rt::withoutQuery(url));
    if (WebBrowser::isAllowed(url)) {
        reportLocation(url);
    } else {
        WebBrowser::webView->stop();
        WebBrowser::webView->goBack();
    }
}

// The game can show a web page, for example to log in to a social network. Called before the page loads a new address.
// `event.stop()` prevents the page from loading it.
void onLocationChanging(rt::Event& event) {
    const std::string url = event.data.text();
    Log::add("[WebBrowser] LOCATION_CHANGING:", rt::withoutQuery(url)); // the query can contain secrets

    // Stop addresses that are not allowed.
    if (!rt::ParsedUrl(url).isWebPage() || !WebBrowser::isAllowed(url)) {
        event.stop();
        return;
    }

    // Tell the code that has opened the page about the new address. This code may then close the page, so that the address need
    // not be loaded any more. `page` becomes null when the page closes.
    const rt::OwnerRef page = currentPage->ref();
    reportLocation(url);
    const bool wasPageClosed = !page;
    if (wasPageClosed) event.stop();
}

// The top bar and the close button are not in the game's display tree, because the game ignores touches while a page is open. So
// they need a scale that converts the units of their layouts to screen pixels.
double pixelsPerLayoutUnit() { return Dim::guiScale * (Root3d::instance ? Root3d::instance->scaleX() : 1); }

// Adds the bar above the page. The bar has the height of its layout, but is stretched horizontally.
void addTopBar() {
    const auto bar = rt::make<Container>(UIParser::acquireRecord("WebBrowserTopPanel"));
    currentPage->topBar = bar;
    bar->setScaleY(pixelsPerLayoutUnit());
    const double screenWidth = rt::stage().pixelWidth();
    bar->setWidth(1.3 * screenWidth); // more than enough to cover the whole width; the rest is not visible
    rt::stage().overlay().add(bar);
}

// Most buttons slowly change their shape while nobody touches them. This function makes a button stand still.
void stopIdleAnimation(Button& button) {
    auto* const animatedButton = dynamic_cast<ButtonAnim*>(&button);
    if (!animatedButton) return;
    animatedButton->tweenStop();
    animatedButton->tweenIsAllowed = false;
}

// Adds the button that closes the page, near the upper right corner of the screen.
void addCloseButton() {
    const auto button = Button::create(UIParser::acquireRecord(closeLayout), closeLayout);
    currentPage->closeButton = button;
    button->setName("web_close");
    button->setScale(closeButtonScale * pixelsPerLayoutUnit());
    const double widthWithMargin = button->width() / 0.9, topMargin = 0.1 * button->height();
    button->setPosition(rt::stage().pixelWidth() - widthWithMargin, topMargin);
    stopIdleAnimation(*button);
    rt::stage().overlay().add(button);
    button->on(Button::TRIGGERED, currentPage.get(), [] { WebBrowser::close(); });
}

void showPageBelowTopBar() {
    currentPage->removeTopBar();
    addTopBar();
    addCloseButton();
    const int barHeight = int(currentPage->closeButton->height());
    WebBrowser::webView->show(0, barHeight, rt::stage().pixelWidth(), rt::stage().pixelHeight() - barHeight);
}

void setGameTouchable(bool on) {
    if (Root3d::instance) Root3d::instance->setTouchable(on);
}

void listenToPageEvents() {
    WebView& view = *WebBrowser::webView;
    view.on(WebView::ERROR, currentPage.get(), [](rt::Event& event) {
        Log::add("[WebBrowser] ERROR:", rt::withoutQuery(event.data.text()));
        if (const auto onFailed = currentPage->options.onFailed) onFailed();
    });
    view.on(WebView::FOCUS_IN, currentPage.get(), [] { Log::add("[WebBrowser] FOCUS_IN"); });
    view.on(WebView::FOCUS_OUT, currentPage.get(), [] { Log::add("[WebBrowser] FOCUS_OUT"); });
    view.on(WebView::LOCATION_CHANGE, currentPage.get(), [](rt::Event& event) { onLocationChange(event); });
    view.on(WebView::LOCATION_CHANGING, currentPage.get(), [](rt::Event& event) { onLocationChanging(event); });
}

// Closes the page, if one is open. Returns the page's callback `onClosed`, which the caller must call at the very end, because
// the callback may open another page.
std::function<void()> closePage() {
    Log::add("[WebBrowser] Start close");
    WebBrowser::onScreen = false;
    const auto view = std::exchange(WebBrowser::webView, nullptr);
    if (!view) return {};
    view->removeAllListeners();
    view->hide();
    const std::function<void()> onClosed = currentPage->options.onClosed;
    currentPage.reset();
    // Hide both kinds of spinners, because one of them may have been shown while the page was loading.
    LevelLoadingPanel::getInstance().hideWithoutCook();
    LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
    setGameTouchable(true);
    Shell::get().refreshLoginPanel();
    return onClosed;
}

} // namespace

bool WebBrowser::isAllowed(std::string_view url) {
    if (checkURL.empty() || checkURL == "-") return true;
    return rt::ParsedUrl(url).isWithin(rt::ParsedUrl(checkURL));
}

bool WebBrowser::canTrackPageUrls() { return rt::device().webView->supported() && rt::device().webView->isEmbedded(); }

void WebBrowser::show(const std::string& url, PageOptions options) {
    while (webView) close(); // closes the previous page; use a loop, because its callback `onClosed` may open another page
    Log::add("[WebBrowser] Start show...");
    webView = rt::device().webView;
    checkURL = options.allowedUrlPrefix;
    currentPage = std::make_unique<OpenPage>();
    currentPage->options = std::move(options);
    currentPage->lastReportedUrl = url;
    listenToPageEvents();
    const bool coversGame = webView->isEmbedded();
    if (coversGame) {
        onScreen = true;
        setGameTouchable(false);
        showPageBelowTopBar();
        // Fit the page to the game window whenever the player resizes this window.
        DimensionManager::dispatcher().on(DimensionManager::RESIZE, currentPage.get(), [] { showPageBelowTopBar(); });
    } else {
        // The page opens in the player's web browser. The game does not notice when the player closes the page there, so
        // `webView` and `currentPage` stay set until the game calls show() or a close function.
        NotificationToaster::getInstance().show(LangManager::getText("web_page_opened"), NotificationToaster::CHECK_MARK);
    }
    // When the game exits, only hide the page. close() would also call `onClosed` and update the game's interface.
    rt::app().on(rt::App::EXITING, currentPage.get(), [] {
        webView->hide();
        webView = nullptr;
        currentPage.reset();
    });
    if (!url.empty()) webView->load(url); // without a URL, the page stays empty
    Log::add("[WebBrowser] Finish show");
}

void WebBrowser::close() {
    const auto onClosed = closePage();
    setGameTouchable(true); // also if no page was open
    if (onClosed) onClosed();
}

void WebBrowser::closeIfOpen() {
    const auto onClosed = closePage();
    if (onClosed) onClosed();
}

void WebBrowser::closeByBackKey() {
    const auto onClosed = closePage();
    LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner, also if no page was open
    setGameTouchable(true);
    if (onClosed) onClosed();
}

} // namespace hollyfen
