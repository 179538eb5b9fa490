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
#include "runtime/net/Address.h"
#include "runtime/net/Http.h"
#include "toolkit/UIParser.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <numbers>
#include <set>

namespace hollyfen {

namespace {

constexpr double shortestPause = 1000, longestPause = 60'000; // milliseconds before a failed download is repeated
constexpr std::size_t largestDownload = std::size_t(4) << 20;
constexpr int largestSide = 2048;
constexpr const char* unknownFriend = "defaultAvatarFriend";

struct Download {
    std::string url;
    ImageLoaderA::Loaded callback;
    std::function<bool()> isWanted;
    std::function<void()> onNothing = {};
    // `due`: time at which the download starts, see rt::milliseconds(). `pause`: milliseconds to wait after the next failure.
    double due = 0, pause = shortestPause;
};

// The downloads from one server. Only one of them runs at a time.
struct Line {
    std::deque<Download> queue;
    bool isBusy = false;
    rt::TimerId nextLook = 0;
};

struct Loader : rt::Owner {
    std::map<std::string, Line> lines;             // one queue for each server, so that a slow server does not delay the others
    std::map<std::string, rt::TexturePtr> avatars; // the key is the URL
    std::set<std::string> empty;                   // URLs at which there is no picture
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

void finish(Download download, const rt::HttpResult& result, Line& line) {
    const auto picture = result.ok ? rt::decodePicture(result.body, largestSide) : std::nullopt;
    if (!picture) Log::w("[ImageLoaderA] no picture at", rt::withoutQuery(download.url), result.error);
    if (!picture && !isPermanentError(result.status)) {
        download.due = rt::milliseconds() + download.pause;
        download.pause = std::min(2 * download.pause, longestPause);
        return line.queue.push_back(std::move(download)); // at the end of the queue, so that the other downloads come first
    }
    try {
        if (picture) return download.callback(*picture);
        loader().empty.insert(download.url);
        if (download.onNothing) download.onNothing();
    } catch (const std::exception& error) {
        Log::e("ошибка загрузки -", rt::withoutQuery(download.url), error);
    }
}

void startNext(Line& line) {
    if (line.isBusy) return;
    std::erase_if(line.queue, [](const Download& each) { return !each.isWanted(); });
    if (line.queue.empty()) return;
    const bool isOnline = Shell::get().isOnline();
    if (!isOnline) // end all pauses, so that the downloads start as soon as the internet connection is back
        for (Download& each : line.queue) each.due = 0, each.pause = shortestPause;
    const auto next = std::ranges::find_if(line.queue, [](const Download& each) { return each.due <= rt::milliseconds(); });
    if (!isOnline || next == line.queue.end()) {
        rt::timers().cancel(line.nextLook);
        line.nextLook = rt::timers().after(shortestPause, &loader(), [&line] { startNext(line); });
        return;
    }
    Download download = std::move(*next);
    line.queue.erase(next);
    line.isBusy = true;
    rt::HttpRequest message;
    message.url = download.url;
    message.largest = largestDownload;
    rt::http().send(std::move(message), &loader(), [&line, download = std::move(download)](const rt::HttpResult& result) {
        line.isBusy = false;
        finish(download, result, line);
        startNext(line);
    });
}

void add(Download download) {
    if (download.url.empty()) return;
    const rt::Address address(download.url);
    Line& line = loader().lines[address.host + ":" + address.port];
    line.queue.push_back(std::move(download));
    startNext(line);
}

int avatarSide() { return Dim::HD ? 100 : 60; }

// Returns the middle of the picture as a square on a white background.
rt::Bitmap cropped(const rt::Bitmap& picture) {
    const int side = avatarSide();
    const double scale = double(side) / std::min(picture.width(), picture.height());
    const auto shift = [&](int length) { return std::floor(std::trunc(side - length * scale) / 2); };
    rt::Bitmap square(side, side);
    square.fill(0xffffff);
    square.draw(picture, {scale, 0, 0, scale, shift(picture.width()), shift(picture.height())}, false);
    return square;
}

void show(const rt::TexturePtr& texture, rt::Sprite& holder) {
    if (!texture) return;
    const auto avatar = rt::make<rt::Picture>(texture);
    UIParser::fitIn(avatar, holder);
    avatar->setAlpha(0);
    rt::clock().tween(avatar.get(), 0.2).alpha(1).onComplete([avatar = avatar.get()] {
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
    rt::clock().tween(wheel.get(), 1 / turnsPerSecond).rotation(2 * std::numbers::pi).repeat(0);
    return placeholder;
}

rt::TexturePtr keep(const std::string& url, const rt::Bitmap& picture) {
    const rt::Bitmap pixels = cropped(picture);
    const rt::TexturePtr texture = rt::Texture::fromBitmap(pixels);
    texture->onRestore([pixels](const rt::Texture& lost) { lost.upload(pixels); });
    return loader().avatars[url] = texture;
}

} // namespace

void ImageLoaderA::loadAva(const std::string& url, rt::Sprite& container) {
    if (url.empty()) return Log::add("url == null");
    const auto showOwn = [](const char* name, rt::Sprite& holder) { show(textureOf(Root3dAsset::ATLAS_ICONS, name), holder); };
    const bool hasNone = url.find("stub_50x50.gif") != std::string::npos; // this URL means "no photo"
    if (hasNone || loader().empty.contains(url)) return showOwn(unknownFriend, container);
    // Some gifts come from the game itself, not from a friend. They contain "ORVO_AVA" instead of the URL of an avatar.
    if (url.find("ORVO_AVA") != std::string::npos) return showOwn("orvo_ava", container);
    if (const auto known = loader().avatars.find(url); known != loader().avatars.end()) return show(known->second, container);

    const rt::Weak<rt::Sprite> holder(&container), spinner(addSpinner(container).get());
    const auto loaded = [url, holder, spinner](const rt::Bitmap& picture) {
        const rt::TexturePtr texture = keep(url, picture);
        if (spinner) spinner->dispose();
        if (holder) show(texture, *holder.get());
    };
    const auto nothing = [holder, spinner, showOwn] {
        if (spinner) spinner->dispose();
        if (holder) showOwn(unknownFriend, *holder.get());
    };
    add({url, loaded, [holder] { return bool(holder); }, nothing});
}

void ImageLoaderA::addLoading(const std::string& url, Loaded callback, std::function<bool()> isWanted) {
    const auto loaded = [callback = std::move(callback), isWanted](const rt::Bitmap& picture) {
        if (isWanted()) callback(picture);
    };
    if (!loader().empty.contains(url)) add({url, loaded, isWanted});
}

} // namespace hollyfen
