#include "toolkit/WebBrowser.h"

#include "base/Dim.h"
#include "base/DimensionManager.h"
#include "base/Shell.h"
#include "base/lang/LangManager.h"
#include "base/log/Log.h"
#include "runtime/app/App.h"
#include "runtime/display/Stage.h"
#include "runtime/net/Address.h"
#include "runtime/net/Http.h"
#include "toolkit/Root3d.h"
#include "toolkit/buttons/ButtonAnim.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "toolkit/windows/NotificationToaster.h"

namespace hollyfen {

namespace {

using rt::devices::WebView;

constexpr const char* closeLayout = "CloseButtonMobileWebBrowser";

// The state of the open page. It owns the page's event listeners, which are therefore removed when the page closes.
struct Frame : rt::Owner {
    WebBrowser::Visit visit;
    std::string lastTold;
    std::shared_ptr<Container> topBar;
    std::shared_ptr<Button> closeButton;
    ~Frame() override { removeBars(); }
    void removeBars() {
        if (topBar) topBar->destruct();
        if (closeButton) closeButton->destruct();
    }
};
std::unique_ptr<Frame> frame;

// Calls `onLocation`, but only once for each new address. The web view may report the same address twice: before and after it is
// loaded.
void tellWatcher(const std::string& url) {
    if (std::exchange(frame->lastTold, url) == url) return;
    // Call a copy of the callback, because the callback can close the page, which destroys the original.
    if (const auto onLocation = frame->visit.onLocation) onLocation(url);
}

void onLocationChange(const rt::Event& event) {
    const std::string url = event.data.text();
    Log::add("[WebBrowser] LOCATION_CHANGE:", rt::withoutQuery(url));
    if (WebBrowser::isAllowed(url)) return tellWatcher(url);
    WebBrowser::webView->stop();
    WebBrowser::webView->back();
}

// Called before the page loads a new address. `event.stop()` prevents the page from loading it.
void onLocationChanging(rt::Event& event) {
    const std::string url = event.data.text();
    Log::add("[WebBrowser] LOCATION_CHANGING:", rt::withoutQuery(url));
    if (!rt::Address(url).isWebPage() || !WebBrowser::isAllowed(url)) return event.stop();
    const rt::OwnerRef showing = frame->ref();
    tellWatcher(url);
    if (!showing) event.stop(); // tellWatcher() has called a callback that has closed the page
}

// Builds the bar above the page, with the close button. Returns the height in pixels that the bar needs.
double buildBars() {
    const double unit = Dim::guiScale * (Root3d::instance ? Root3d::instance->scaleX() : 1);
    frame->topBar = rt::make<Container>(UIParser::parse("WebBrowserTopPanel"));
    frame->topBar->setScale(unit);
    frame->topBar->setWidth(1.3 * rt::stage().pixelWidth());
    // Do not add the bar to the game's display tree, because the game ignores touches while a page is open.
    rt::stage().overlay().add(frame->topBar);

    auto& button = frame->closeButton = Button::factory(UIParser::parse(closeLayout), closeLayout);
    button->setName("web_close");
    button->setScale(0.6 * unit);
    button->setPosition(rt::stage().pixelWidth() - button->width() / 0.9, 0.1 * button->height());
    if (auto* const breathing = dynamic_cast<ButtonAnim*>(button.get())) {
        breathing->tweenStop();
        breathing->tweenIsAllowed = false;
    }
    rt::stage().overlay().add(button);
    button->on(Button::TRIGGERED, frame.get(), [] { WebBrowser::close(); });
    return button->height();
}

void layOut() {
    frame->removeBars();
    const int top = int(buildBars());
    WebBrowser::webView->show(0, top, rt::stage().pixelWidth(), rt::stage().pixelHeight() - top);
}

void takeTouches(bool game) {
    if (Root3d::instance) Root3d::instance->setTouchable(game);
}

} // namespace

bool WebBrowser::isAllowed(std::string_view url) {
    if (checkURL.empty() || checkURL == "-") return true;
    return rt::Address(url).isWithin(rt::Address(checkURL));
}

bool WebBrowser::canWatchPages() { return rt::device().web->supported() && rt::device().web->isEmbedded(); }

void WebBrowser::show(const std::string& url, Visit visit) {
    while (webView) close(); // use a loop, because the callback `onClosed` may open another page
    Log::add("[WebBrowser] Start show...");
    webView = rt::device().web;
    checkURL = visit.guard;
    frame = std::make_unique<Frame>();
    frame->visit = std::move(visit);
    frame->lastTold = url;
    webView->on(WebView::ERROR, frame.get(), [](rt::Event& event) {
        Log::add("[WebBrowser] ERROR:", rt::withoutQuery(event.data.text()));
        if (const auto onFailed = frame->visit.onFailed) onFailed();
    });
    webView->on(WebView::FOCUS_IN, frame.get(), [] { Log::add("[WebBrowser] FOCUS_IN"); });
    webView->on(WebView::FOCUS_OUT, frame.get(), [] { Log::add("[WebBrowser] FOCUS_OUT"); });
    webView->on(WebView::LOCATION_CHANGE, frame.get(), [](rt::Event& event) { onLocationChange(event); });
    webView->on(WebView::LOCATION_CHANGING, frame.get(), [](rt::Event& event) { onLocationChanging(event); });
    if (webView->isEmbedded()) {
        onScreen = true;
        takeTouches(false);
        layOut();
        // Fit the page to the game window whenever the player resizes this window.
        DimensionManager::dispatcher().on(DimensionManager::RESIZE, frame.get(), [] { layOut(); });
    } else {
        NotificationToaster::getInstance().show(LangManager::getText("web_page_opened"), NotificationToaster::CHECK_MARK);
    }
    rt::app().on(rt::App::EXITING, frame.get(), [] {
        std::exchange(webView, nullptr)->hide();
        frame.reset();
    });
    if (!url.empty()) webView->load(url);
    Log::add("[WebBrowser] Finish show");
}

void WebBrowser::close(bool touchable, bool byBackKey) {
    Log::add("[WebBrowser] Start close");
    onScreen = false;
    std::function<void()> onClosed;
    if (const auto view = std::exchange(webView, nullptr)) {
        view->offAll();
        view->hide();
        onClosed = frame->visit.onClosed;
        frame.reset();
        LevelLoadingPanel::getInstance().hideWithoutCook();
        LevelLoadingPanel::getInstance().hideSuperImmortalSpinner();
        takeTouches(true);
        Shell::get().refreshLoginPanel();
    }
    if (byBackKey) LevelLoadingPanel::getInstance().hideWithoutCook();
    if (touchable || byBackKey) takeTouches(true);
    if (onClosed) onClosed();
}

} // namespace hollyfen
