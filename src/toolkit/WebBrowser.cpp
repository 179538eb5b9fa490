#include "toolkit/WebBrowser.h"

#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/GameApi.h"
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

constexpr const char* closeButtonLayout = "CloseButtonMobileWebBrowser";
constexpr double closeButtonScale = 0.6; // compared with other interface elements

// The state of the open page. It owns the page's event listeners, which are therefore removed when the page closes.
struct WebPage : rt::CallbackOwner {
    WebBrowser::PageOptions options;
    std::string lastReportedUrl;
    std::shared_ptr<Container> topBar;
    std::shared_ptr<Button> closeButton;
    ~WebPage() override { removeTopBar(); }
    void removeTopBar() {
        if (topBar) topBar->destruct();
        if (closeButton) closeButton->destruct();
    }
};
std::unique_ptr<WebPage> currentPage;

// Calls the page's callback `onNewUrl`, but only once for each new address. The web view may report the same address twice:
// before and after it is loaded.
void reportNewUrl(const std::string& url) {
    if (url == currentPage->lastReportedUrl) return;
    currentPage->lastReportedUrl = url;
    // Call a copy of the callback, because the callback can close the page, which destroys the original.
    const auto onLocation = currentPage->options.onNewUrl;
    if (onLocation) onLocation(url);
}

// The game can show a web page, for example to log in to a social network. Called when this page has gone to a new address.
void onLocationChange(const rt::Event& event) {
    const std::string url = event.data.text();
    Log::add("[WebBrowser] LOCATION_CHANGE:", rt::withoutQuery(url)); // the query can contain secrets

    // Tell the code that has opened the page about the new address. If the address is not allowed, go back to the previous
    // address.
    if (WebBrowser::isAllowed(url)) {
        reportNewUrl(url);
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
    if (!rt::ParsedUrl(url).isHttpOrHttps() || !WebBrowser::isAllowed(url)) {
        event.stop();
        return;
    }

    // Tell the code that has opened the page about the new address. This code may then close the page, so that the address need
    // not be loaded any more. `page` becomes null when the page closes.
    const rt::OwnerRef page = currentPage->weakRef();
    reportNewUrl(url);
    const bool wasPageClosed = !page;
    if (wasPageClosed) event.stop();
}

// Returns how many screen pixels correspond to one unit of a layout. The bar and the close button above a web page need this
// number. They are not part of the game's display tree, so their sizes and positions are screen pixels.
double pixelsPerLayoutUnit() { return Dim::guiScale * (Root3d::instance ? Root3d::instance->scaleX() : 1); }

// Adds a bar above the web page. The close button will be in front of this bar.
void addTopBar() {
    // Create the bar from its layout.
    const auto bar = rt::make<Container>(UIParser::loadLayoutRecord("WebBrowserTopPanel"));
    currentPage->topBar = bar;

    // Set the bar's height. The layout contains the height in layout units, so convert it to screen pixels.
    bar->setScaleY(pixelsPerLayoutUnit());

    // Set the bar's width, directly in screen pixels. The bar begins at the left edge of the screen and ends far outside the
    // right edge. So the player never sees its right end.
    const double screenWidth = rt::stage().pixelWidth();
    bar->setWidth(1.3 * screenWidth);

    rt::stage().overlay().add(bar); // a layer in front of the game
}

// Most buttons slowly change their shape while nobody touches them. This function makes a button stand still.
void stopIdleAnimation(Button& button) {
    auto* const animatedButton = dynamic_cast<ButtonAnim*>(&button);
    if (!animatedButton) return;
    animatedButton->tweenStop();
    animatedButton->tweenIsAllowed = false;
}

// Adds the button that closes the web page, near the upper right corner of the screen.
void addCloseButton() {
    // Create the button from its layout.
    const auto button = Button::create(UIParser::loadLayoutRecord(closeButtonLayout), closeButtonLayout);
    currentPage->closeButton = button;
    button->setName("web_close");
    button->setScale(closeButtonScale * pixelsPerLayoutUnit());

    // Place the button. Leave a small margin on the right and above it, about a tenth of the button's size.
    const double widthWithMargin = button->width() / 0.9, topMargin = 0.1 * button->height();
    button->setPosition(rt::stage().pixelWidth() - widthWithMargin, topMargin);

    stopIdleAnimation(*button);        // otherwise, the button would slowly change its shape
    rt::stage().overlay().add(button); // a layer in front of the game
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

// Shows the page in front of the game, which ignores touches until the page closes.
void showPageInFrontOfGame() {
    WebBrowser::onScreen = true;
    setGameTouchable(false);
    showPageBelowTopBar();
    DimensionManager::dispatcher().on(DimensionManager::RESIZE, currentPage.get(), [] { showPageBelowTopBar(); });
}

// Called when the game exits. Does not call `onClosed`, because the game does not continue.
void discardPage() {
    WebBrowser::webView->hide();
    WebBrowser::webView = nullptr;
    currentPage.reset();
}

// Called when a web page is opened. The web view shows the page, and reports with these events what happens to it. The game stops
// listening when the page closes, because `currentPage` owns the listeners.
void listenToPageEvents() {
    WebView& view = *WebBrowser::webView;

    // The page cannot be loaded.
    view.on(WebView::ERROR, currentPage.get(), [](rt::Event& event) {
        Log::add("[WebBrowser] ERROR:", rt::withoutQuery(event.data.text()));
        if (const auto onFailed = currentPage->options.onFailed) onFailed();
    });

    // These two events are only written to the log.
    view.on(WebView::FOCUS_IN, currentPage.get(), [] { Log::add("[WebBrowser] FOCUS_IN"); });
    view.on(WebView::FOCUS_OUT, currentPage.get(), [] { Log::add("[WebBrowser] FOCUS_OUT"); });

    // The page has gone to a new address (LOCATION_CHANGE), or is about to do so (LOCATION_CHANGING).
    view.on(WebView::LOCATION_CHANGE, currentPage.get(), [](rt::Event& event) { onLocationChange(event); });
    view.on(WebView::LOCATION_CHANGING, currentPage.get(), [](rt::Event& event) { onLocationChanging(event); });
}

// Stores the settings of a new page, and listens to its events. `url`: the page's first address
void startPage(const std::string& url, WebBrowser::PageOptions options) {
    WebBrowser::webView = rt::device().webView;
    WebBrowser::checkURL = options.allowedUrlPrefix; // the page can only open addresses that begin with this text; "-": all
    currentPage = std::make_unique<WebPage>();
    currentPage->options = std::move(options);
    currentPage->lastReportedUrl = url;
    listenToPageEvents();
}

// Closes the web page, if one is open. Returns the page's callback `onClosed`, which can be empty. The caller must call it at the
// very end, because it may open another page.
std::function<void()> closePageAndTakeCallback() {
    Log::add("[WebBrowser] Start close");
    WebBrowser::onScreen = false;

    // Hide the page. From now on, `webView` is null, which means that no page is open.
    const auto view = std::exchange(WebBrowser::webView, nullptr);
    if (!view) return {};
    view->removeAllListeners();
    view->hide();

    // Forget the page. First copy its callback, because the next line deletes the original.
    const std::function<void()> onClosed = currentPage->options.onClosed;
    currentPage.reset();

    // Let the player continue with the game. Hide both kinds of spinners, because one of them may have been shown while the page
    // was loading.
    LevelLoadingPanel::getInstance().hideWithoutCook();
    LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
    setGameTouchable(true);
    GameApi::get().refreshLoginPanel();
    return onClosed;
}

} // namespace

bool WebBrowser::isAllowed(std::string_view url) {
    if (checkURL.empty() || checkURL == "-") return true;
    return rt::ParsedUrl(url).isWithin(rt::ParsedUrl(checkURL));
}

bool WebBrowser::canTrackPageUrls() { return rt::device().webView->supported() && rt::device().webView->isEmbedded(); }

// Shows a web page, for example the login page of a social network.
void WebBrowser::show(const std::string& url, PageOptions options) {
    // Close the previous page. Its callback `onClosed` may open another page, so repeat this until no page is open.
    while (webView) close();
    Log::add("[WebBrowser] Start show...");

    startPage(url, std::move(options)); // from now on, `webView` and `currentPage` belong to the new page

    // Some devices can show the page in front of the game. Other devices open it in the player's own web browser. Then tell the
    // player about this.
    if (webView->isEmbedded())
        showPageInFrontOfGame();
    else
        NotificationToaster::getInstance().show(LangManager::getText("web_page_opened"), NotificationToaster::CHECK_MARK);

    // The player may quit the game while the page is open.
    rt::app().on(rt::App::EXITING, currentPage.get(), discardPage);

    // Load the page. If the caller has passed no address, the page stays empty.
    if (!url.empty()) webView->load(url);
    Log::add("[WebBrowser] Finish show");
}

void WebBrowser::close() {
    const auto onClosed = closePageAndTakeCallback();
    setGameTouchable(true); // also if no page was open
    if (onClosed) onClosed();
}

void WebBrowser::closeIfOpen() {
    const auto onClosed = closePageAndTakeCallback();
    if (onClosed) onClosed();
}

void WebBrowser::closeByBackKey() {
    const auto onClosed = closePageAndTakeCallback();
    LevelLoadingPanel::getInstance().hideWithoutCook(); // hides the spinner, also if no page was open
    setGameTouchable(true);
    if (onClosed) onClosed();
}

} // namespace hollyfen
