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

namespace hollyfen {

namespace {

constexpr int mostTries = 3;
constexpr double retryDelay = 1000; // milliseconds
constexpr std::size_t largestDownload = std::size_t(4) << 20;
constexpr int largestSide = 2048;

struct Download {
    std::string url;
    ImageLoaderA::Loaded callback;
    std::function<bool()> isWanted;
    int tries = 0;
    bool isDropped() const { return isWanted && !isWanted(); }
};

// What is asked of one host, one download at a time: the head of `restores`, else that of `queue`.
struct Line {
    std::deque<Download> queue, restores;
    std::deque<Download>* running = nullptr;
};

struct Loader : rt::Owner {
    std::map<std::string, Line> lines;             // by host, so that a silent one holds up no other
    std::map<std::string, rt::TexturePtr> avatars; // by URL
};
Loader& loader() {
    static std::unique_ptr<Loader> all;
    if (!all) {
        all = std::make_unique<Loader>();
        rt::app().on(rt::App::EXITING, all.get(), [] { all.reset(); }); // textures end before what draws them
    }
    return *all;
}

void finish(Line& line, const std::optional<rt::Bitmap>& picture);

void request(Line& line) {
    Download& download = line.running->front();
    if (download.isDropped()) return finish(line, {});
    ++download.tries;
    rt::HttpRequest message;
    message.url = download.url;
    message.largest = largestDownload;
    rt::http().send(std::move(message), &loader(), [&line](const rt::HttpResult& result) {
        const Download& download = line.running->front();
        if (!result.ok && download.tries < mostTries) {
            rt::timers().after(retryDelay, &loader(), [&line] { request(line); });
            return;
        }
        const auto picture = result.ok ? rt::decodePicture(result.body, largestSide) : std::nullopt;
        if (!picture) Log::w("[ImageLoaderA] no picture at", rt::withoutQuery(download.url), result.error);
        finish(line, picture);
    });
}

void startNext(Line& line) {
    line.running = !line.restores.empty() ? &line.restores : !line.queue.empty() ? &line.queue : nullptr;
    if (line.running) request(line);
}

void finish(Line& line, const std::optional<rt::Bitmap>& picture) {
    const Download done = std::move(line.running->front());
    line.running->pop_front();
    if (done.isDropped()) return startNext(line);
    if (!picture) loader().avatars.erase(done.url); // lost with the graphics context: whoever asks next tries anew
    try {
        if (picture) done.callback(*picture);
    } catch (const std::exception& error) {
        Log::e("ошибка загрузки -", rt::withoutQuery(done.url), error);
    }
    startNext(line);
}

void add(std::deque<Download> Line::*queue, const std::string& url, ImageLoaderA::Loaded callback,
         std::function<bool()> isWanted = {}) {
    if (url.empty()) return;
    const rt::Address address(url);
    Line& line = loader().lines[address.host + ":" + address.port];
    (line.*queue).push_back({url, std::move(callback), std::move(isWanted)});
    if (!line.running) startNext(line);
}

int avatarSide() { return Dim::HD ? 100 : 60; }

// The middle of the picture, on white.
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
    const rt::TexturePtr texture = rt::Texture::fromBitmap(cropped(picture));
    texture->onRestore([url, lost = std::weak_ptr(texture)](const rt::Texture&) {
        ImageLoaderA::onRestoreAddLoading(url, [lost](const rt::Bitmap& again) {
            if (const rt::TexturePtr texture = lost.lock()) texture->upload(cropped(again));
        });
    });
    return loader().avatars[url] = texture;
}

} // namespace

void ImageLoaderA::loadAva(const std::string& url, rt::Sprite& container) {
    if (url.empty()) return Log::add("url == null");
    const auto builtIn = [&container](const char* name) { show(textureOf(Root3dAsset::ATLAS_ICONS, name), container); };
    if (url.find("stub_50x50.gif") != std::string::npos)
        return builtIn("defaultAvatarFriend");                                 // what a network gives those without a photo
    if (url.find("ORVO_AVA") != std::string::npos) return builtIn("orvo_ava"); // the game itself, as a sender of gifts
    if (const auto known = loader().avatars.find(url); known != loader().avatars.end()) return show(known->second, container);

    const rt::SpritePtr spinner = addSpinner(container);
    if (!Shell::get().isOnline()) return;
    addLoading(url, [url, holder = rt::Weak<rt::Sprite>(&container),
                     spinner = rt::Weak<rt::Sprite>(spinner.get())](const rt::Bitmap& picture) {
        const rt::TexturePtr texture = keep(url, picture);
        if (spinner) spinner->dispose();
        if (holder) show(texture, *holder.get());
    });
}

void ImageLoaderA::addLoading(const std::string& url, Loaded callback, std::function<bool()> isWanted) {
    add(&Line::queue, url, std::move(callback), std::move(isWanted));
}
void ImageLoaderA::onRestoreAddLoading(const std::string& url, Loaded callback) {
    add(&Line::restores, url, std::move(callback));
}

} // namespace hollyfen
