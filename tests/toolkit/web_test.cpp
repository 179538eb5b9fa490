#include "toolkit/WidgetScreen.h"

#include "base/log/Log.h"
#include "runtime/display/Picture.h"
#include "runtime/store/Files.h"
#include "server/NetworkChecker.h"
#include "toolkit/ImageLoaderA.h"
#include "toolkit/WebBrowser.h"
#include "world/LoopbackServer.h"

#include <mutex>

using namespace hollyfen;

namespace {

using BrowserTest = WidgetScreen;

// Runs a web server for avatars. The pictures are blue in the middle, and red at the left and right edges.
class AvatarTest : public WidgetScreen {
protected:
    std::shared_ptr<rt::Sprite> createAvatarHolder() {
        auto made = screen().add(rt::make<rt::Sprite>());
        made->add(rt::make<rt::Quad>(80, 80, 0xffffff));
        return made;
    }
    static const rt::Picture* avatarIn(const rt::Sprite& holder) {
        return holder.childCount() == 1 ? dynamic_cast<const rt::Picture*>(holder.childAt(0)) : nullptr;
    }
    static std::string encodedPicture() {
        rt::Bitmap bitmap(200, 100);
        bitmap.fill(0xff0000);
        bitmap.fillRect({50, 0, 100, 100}, 0x0000ff);
        return bitmap.png();
    }
    void waitForNetwork() {
        NetworkChecker::getInstance().setPingUrl(server.url("/ping"));
        runUntil([] { return NetworkChecker::isOnline(); });
    }
    std::vector<std::string> requestedPaths() {
        const std::lock_guard lock(mutex);
        return requestLog;
    }

    std::mutex mutex;
    std::vector<std::string> requestLog; // all requested paths except /ping, which the game may request at any time
    LoopbackServer server{[this](const std::string& request) {
        const std::string path = request.substr(4, request.find(' ', 4) - 4);
        const std::lock_guard lock(mutex);
        if (path != "/ping") requestLog.push_back(path);
        if (path.starts_with("/dead")) return LoopbackServer::createResponse("404 Not Found", "no");
        return LoopbackServer::createResponse("200 OK", path.starts_with("/text") ? "no picture" : encodedPicture());
    }};
};

} // namespace

TEST_F(BrowserTest, OnlyTheExpectedLoginUrlIsAllowed) {
    WebBrowser::checkURL = "https://login.example.org/done";
    for (const auto& [url, allowed] : {
             std::pair{"https://login.example.org/done?token=1", true},
             {"HTTPS://Login.Example.org:443/done/more", true},
             {"http://login.example.org/done", false},
             {"https://login.example.org:8443/done", false},
             {"https://m.login.example.org/done", false},
             {"https://login.example.org/", false},
             {"https://evil.example/login.example.org/done", false},
             {"https://evil.example/?next=login.example.org/done", false},
             {"https://evil.example/#login.example.org/done", false},
             {"https://login.example.org@evil.example/done", false},
             {"https://evil.example\\@login.example.org/done", false},
             {"https://evillogin.example.org/done", false},
             {"https://login.example.org.evil.example/done", false},
             {"ftp://login.example.org/done", false},
             {"javascript:login.example.org/done", false},
         })
        EXPECT_EQ(WebBrowser::isAllowed(url), allowed) << url;
}

TEST_F(BrowserTest, NavigationToOtherWebsitesIsUndone) {
    std::string heard;
    WebBrowser::show("https://example.org/first", {.onNewUrl = [&](const std::string& url) { heard += url; }});
    WebBrowser::show("https://example.org/login", {.allowedUrlPrefix = "https://example.org"});
    EXPECT_FALSE(driver.fakeDevice.webView->canGoBack()) << "a new page must not have the history of the previous page";
    driver.fakeDevice.webView->openPage("https://example.org/login");
    EXPECT_EQ(heard, "");
    EXPECT_EQ(driver.objectTree().find("web_close"), driver.objectTree().rfind("web_close"))
        << "there must be only one close button";
    driver.fakeDevice.webView->openPage("https://other.example/?access_token=secret");
    EXPECT_EQ(driver.fakeDevice.webView->currentUrl(), "https://example.org/login");
    driver.fakeDevice.webView->openPage("file:///etc/passwd");
    EXPECT_EQ(driver.fakeDevice.webView->currentUrl(), "https://example.org/login");
    EXPECT_FALSE(Root3d::instance->isTouchable());
    driver.press("web_close");
    EXPECT_FALSE(WebBrowser::onScreen);
    EXPECT_TRUE(Root3d::instance->isTouchable());
    Log::writeBufferToFile();
    EXPECT_EQ(rt::storage().read("log.txt")->find("secret"), std::string::npos);
}

TEST_F(AvatarTest, UnresponsiveServerDoesNotDelayPhotosFromOtherServers) {
    const LoopbackServer silent([](const std::string&) { return LoopbackServer::closeConnection; });
    rt::delayResponses([&](const rt::HttpRequest& request) { return request.url == silent.url("/never") ? 60'000 : 0; });
    waitForNetwork();
    const auto waiting = createAvatarHolder(), served = createAvatarHolder();
    ImageLoaderA::loadAva(silent.url("/never"), *waiting);
    ImageLoaderA::loadAva(server.url("/alive"), *served);
    driver.run(1);
    rt::delayResponses({});
    EXPECT_TRUE(avatarIn(*served));
    EXPECT_LE(silent.requestCount(), 1) << "the first request is still unanswered, so there must not be a second request";
}

TEST_F(AvatarTest, PhotoLoadsWhenConnectionReturns) {
    const auto away = createAvatarHolder(), before = createAvatarHolder();
    waitForNetwork();
    driver.setNetwork(rt::NetworkAccess::Off); // the game has not noticed yet that the connection is lost
    ImageLoaderA::loadAva(server.url("/before"), *before);
    driver.run(60);
    ImageLoaderA::loadAva(server.url("/away"), *away);
    driver.run(60);
    driver.setNetwork(rt::NetworkAccess::Loopback);
    driver.run(10);
    EXPECT_TRUE(avatarIn(*before) && avatarIn(*away));
}

TEST_F(AvatarTest, FailedPhotoDownloadsDoNotBlockOthers) {
    installAtlases({Root3dAsset::ATLAS_ICONS});
    const auto first = createAvatarHolder(), second = createAvatarHolder(), third = createAvatarHolder(),
               again = createAvatarHolder();
    waitForNetwork();
    ImageLoaderA::loadAva(server.url("/dead?token=secret"), *first);
    ImageLoaderA::loadAva(server.url("/text"), *second);
    ImageLoaderA::loadAva(server.url("/gone"), *createAvatarHolder());
    screen().childAt(screen().childCount() - 1)->removeAndDispose();
    ImageLoaderA::loadAva(server.url("/alive"), *third);
    runUntil([&] { return avatarIn(*third); });
    std::vector<std::string> order{"/dead?token=secret", "/text", "/alive"};
    EXPECT_EQ(requestedPaths(), order);
    EXPECT_TRUE(avatarIn(*first)) << "people without a photo must get the game's default portrait";
    ASSERT_TRUE(avatarIn(*third));
    EXPECT_DOUBLE_EQ(third->width(), 80);

    ImageLoaderA::loadAva(server.url("/alive"), *again);
    ImageLoaderA::loadAva(server.url("/dead?token=secret"), *createAvatarHolder());
    driver.run(8);
    EXPECT_TRUE(avatarIn(*again)) << "a picture that was already loaded must be shown without a new request";
    order.insert(order.end(), 3, "/text"); // the request for /text is repeated after 1, 2 and 4 seconds
    EXPECT_EQ(requestedPaths(), order);
    Log::writeBufferToFile();
    EXPECT_EQ(rt::storage().read("log.txt")->find("secret"), std::string::npos);
}
