#include "toolkit/ImageLoaderA.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/Dim.h"
#include "base/Shell.h"
#include "base/log/Log.h"
#include "runtime/anim/Clock.h"
#include "runtime/anim/Timers.h"
#include "runtime/app/App.h"
#include "runtime/display/Picture.h"
#include "runtime/net/Http.h"
#include "runtime/net/ParsedUrl.h"
#include "toolkit/UIParser.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <numbers>
#include <set>

namespace hollyfen {

namespace {

constexpr double minRetryDelay = 1000, maxRetryDelay = 60'000; // milliseconds
constexpr std::size_t maxDownloadBytes = std::size_t(4) << 20;
constexpr int maxPictureSide = 2048;
constexpr const char* defaultFriendPicture = "defaultAvatarFriend";

struct Download {
    std::string url;
    ImageLoaderA::OnLoaded callback;
    std::function<bool()> isWanted;
    std::function<void()> onNoPicture = {};
    // `earliestStartTime`: see rt::gameMilliseconds(). `retryDelay`: milliseconds to wait after the next failure.
    double earliestStartTime = 0, retryDelay = minRetryDelay;
};

// The downloads from one server. Only one of them runs at a time.
struct ServerQueue {
    std::deque<Download> downloads;
    bool isBusy = false;
    rt::TimerId retryTimer = 0;
};

struct Loader : rt::Owner {
    std::map<std::string, ServerQueue> queues;     // one queue for each server, so that a slow server does not delay the others
    std::map<std::string, rt::TexturePtr> avatars; // the key is the URL
    std::set<std::string> urlsWithoutPicture;
};
Loader& loader() {
    static std::unique_ptr<Loader> all;
    if (!all) {
        all = std::make_unique<Loader>();
        rt::app().on(rt::App::EXITING, all.get(), [] { all.reset(); }); // textures must be destroyed before the renderer
    }
    return *all;
}

// Returns true if the server has answered that there is no such picture, so that another attempt would be useless.
bool isPermanentError(int status) { return status / 100 == 4 && status != 408 && status != 429; }

void finishOrRetryDownload(Download download, const rt::HttpResult& result, ServerQueue& line) {
    const auto picture = result.ok ? rt::decodePicture(result.body, maxPictureSide) : std::nullopt;
    if (!picture) Log::w("[ImageLoaderA] no picture at", rt::withoutQuery(download.url), result.error);
    if (!picture && !isPermanentError(result.status)) {
        download.earliestStartTime = rt::gameMilliseconds() + download.retryDelay;
        download.retryDelay = std::min(2 * download.retryDelay, maxRetryDelay);
        return line.downloads.push_back(std::move(download)); // at the end of the queue, so that the other downloads come first
    }
    try {
        if (picture) return download.callback(*picture);
        loader().urlsWithoutPicture.insert(download.url);
        if (download.onNoPicture) download.onNoPicture();
    } catch (const std::exception& error) {
        Log::e("ошибка загрузки -", rt::withoutQuery(download.url), error);
    }
}

void startNextDownload(ServerQueue& line) {
    if (line.isBusy) return;
    std::erase_if(line.downloads, [](const Download& each) { return !each.isWanted(); });
    if (line.downloads.empty()) return;
    const bool isOnline = Shell::get().isOnline();
    if (!isOnline) // end all pauses, so that the downloads start as soon as the internet connection is back
        for (Download& each : line.downloads) each.earliestStartTime = 0, each.retryDelay = minRetryDelay;
    const auto next = std::ranges::find_if(line.downloads,
                                           [](const Download& each) { return each.earliestStartTime <= rt::gameMilliseconds(); });
    if (!isOnline || next == line.downloads.end()) {
        rt::timers().cancel(line.retryTimer);
        line.retryTimer = rt::timers().afterMilliseconds(minRetryDelay, &loader(), [&line] { startNextDownload(line); });
        return;
    }
    Download download = std::move(*next);
    line.downloads.erase(next);
    line.isBusy = true;
    rt::HttpRequest message;
    message.url = download.url;
    message.maxResponseSize = maxDownloadBytes;
    rt::http().send(std::move(message), &loader(), [&line, download = std::move(download)](const rt::HttpResult& result) {
        line.isBusy = false;
        finishOrRetryDownload(download, result, line);
        startNextDownload(line);
    });
}

void addDownload(Download download) {
    if (download.url.empty()) return;
    const rt::ParsedUrl address(download.url);
    ServerQueue& line = loader().queues[address.host + ":" + address.port];
    line.downloads.push_back(std::move(download));
    startNextDownload(line);
}

int avatarSide() { return Dim::HD ? 100 : 60; }

// Returns the middle of the picture as a square on a white background.
rt::Bitmap croppedAvatar(const rt::Bitmap& picture) {
    const int side = avatarSide();
    const double scale = double(side) / std::min(picture.width(), picture.height());
    const auto shift = [&](int length) { return std::floor(std::trunc(side - length * scale) / 2); };
    rt::Bitmap square(side, side);
    square.fill(0xffffff);
    square.draw(picture, {scale, 0, 0, scale, shift(picture.width()), shift(picture.height())}, false);
    return square;
}

void showAvatar(const rt::TexturePtr& texture, rt::Sprite& holder) {
    if (!texture) return;
    const auto avatar = rt::make<rt::Picture>(texture);
    UIParser::fitIn(avatar, holder);
    avatar->setAlpha(0);
    rt::clock().tween(avatar.get(), 0.2).alphaTo(1).onComplete([avatar = avatar.get()] {
        rt::Sprite* const holder = avatar->parent();
        if (!holder) return;
        for (const rt::DisplayPtr& below : std::vector(holder->childList()))
            if (below.get() != avatar) below->dispose();
    });
}

rt::SpritePtr addSpinner(rt::Sprite& holder) {
    const rt::DisplayObject* const first = holder.childAt(0);
    const double width = std::trunc(first ? first->width() : holder.width()),
                 height = std::trunc(first ? first->height() : holder.height());
    auto placeholder = holder.add(rt::make<rt::Sprite>());
    placeholder->add(rt::make<rt::Quad>(width, height, 0x787173));
    const auto wheel = placeholder->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_ICONS, "loaderIcon")));
    wheel->setPivot(wheel->width() / 2, wheel->height() / 2);
    wheel->setPosition(width / 2, height / 2);
    wheel->setWidth(width / 3);
    wheel->setHeight(width / 3);
    constexpr double turnsPerSecond = 1.8;
    rt::clock().tween(wheel.get(), 1 / turnsPerSecond).rotateTo(2 * std::numbers::pi).repeat(0);
    return placeholder;
}

rt::TexturePtr storeAvatar(const std::string& url, const rt::Bitmap& picture) {
    const rt::Bitmap pixels = croppedAvatar(picture);
    const rt::TexturePtr texture = rt::Texture::fromBitmap(pixels);
    texture->onRestore([pixels](const rt::Texture& lost) { lost.upload(pixels); });
    return loader().avatars[url] = texture;
}

} // namespace

void ImageLoaderA::loadAva(const std::string& url, rt::Sprite& container) {
    if (url.empty()) return Log::add("url == null");
    const auto showOwn = [](const char* name, rt::Sprite& holder) {
        showAvatar(textureOf(Root3dAsset::ATLAS_ICONS, name), holder);
    };
    const bool hasNone = url.find("stub_50x50.gif") != std::string::npos; // this URL means "no photo"
    if (hasNone || loader().urlsWithoutPicture.contains(url)) return showOwn(defaultFriendPicture, container);
    // Some gifts come from the game itself, not from a friend. They contain "ORVO_AVA" instead of the URL of an avatar.
    if (url.find("ORVO_AVA") != std::string::npos) return showOwn("orvo_ava", container);
    if (const auto known = loader().avatars.find(url); known != loader().avatars.end())
        return showAvatar(known->second, container);

    const rt::Weak<rt::Sprite> holder(&container), spinner(addSpinner(container).get());
    const auto loaded = [url, holder, spinner](const rt::Bitmap& picture) {
        const rt::TexturePtr texture = storeAvatar(url, picture);
        if (spinner) spinner->dispose();
        if (holder) showAvatar(texture, *holder.get());
    };
    const auto nothing = [holder, spinner, showOwn] {
        if (spinner) spinner->dispose();
        if (holder) showOwn(defaultFriendPicture, *holder.get());
    };
    addDownload({url, loaded, [holder] { return bool(holder); }, nothing});
}

void ImageLoaderA::addLoading(const std::string& url, OnLoaded callback, std::function<bool()> isWanted) {
    const auto loaded = [callback = std::move(callback), isWanted](const rt::Bitmap& picture) {
        if (isWanted()) callback(picture);
    };
    if (!loader().urlsWithoutPicture.contains(url)) addDownload({url, loaded, isWanted});
}

} // namespace hollyfen
