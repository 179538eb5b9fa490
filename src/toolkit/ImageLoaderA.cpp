#include "toolkit/ImageLoaderA.h"

#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/Dim.h"
#include "base/GameApi.h"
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
    std::function<bool()> isWanted;         // the download is dropped as soon as this returns false
    std::function<void()> onNoPicture = {}; // called if the server says that the picture does not exist
    double earliestStartTime = 0;           // compared with rt::gameMilliseconds()
    double retryDelay = minRetryDelay;      // milliseconds to wait after the next failure
};

// The downloads from one server. Only one of them runs at a time.
struct ServerQueue {
    std::deque<Download> downloads;
    bool isBusy = false;
    rt::TimerId retryTimer = 0;
};

struct PictureLoader : rt::CallbackOwner {
    std::map<std::string, ServerQueue> queues;     // one queue for each server, so that a slow server does not delay the others
    std::map<std::string, rt::TexturePtr> avatars; // the key is the URL
    std::set<std::string> urlsWithoutPicture;
};
PictureLoader& pictureLoader() {
    static std::unique_ptr<PictureLoader> all;
    if (!all) {
        all = std::make_unique<PictureLoader>();
        rt::app().on(rt::App::EXITING, all.get(), [] { all.reset(); }); // textures must be destroyed before the renderer
    }
    return *all;
}

// Returns true if the server has answered that there is no such picture, so that another attempt would be useless.
bool isPermanentError(int status) {
    constexpr int requestTimeout = 408, tooManyRequests = 429;
    const bool isClientError = status >= 400 && status < 500;
    return isClientError && status != requestTimeout && status != tooManyRequests;
}

// Called when the download of a picture has ended. Passes the picture to the code that needs it. If there is no picture, usually
// tries again later.
void finishOrRetryDownload(Download download, const rt::HttpResult& result, ServerQueue& queue) {
    // Decode the picture. `picture` is empty if the download has failed or the file is damaged.
    const auto picture = result.ok ? rt::decodePicture(result.body, maxPictureSide) : std::nullopt;
    if (!picture) Log::w("[ImageLoaderA] no picture at", rt::withoutQuery(download.url), result.error);

    // Without a picture, try again later. The first pause lasts one second. Each further pause is twice as long, up to one
    // minute. Do not try again if the server has answered that the picture does not exist.
    if (!picture && !isPermanentError(result.status)) {
        download.earliestStartTime = rt::gameMilliseconds() + download.retryDelay;
        download.retryDelay = std::min(2 * download.retryDelay, maxRetryDelay);
        queue.downloads.push_back(std::move(download)); // at the end of the queue, so that the other downloads come first
        return;
    }

    // This was the last attempt. Pass on the picture. If there is none, remember this, so that the game does not request it
    // again.
    try {
        if (picture) {
            download.callback(*picture);
        } else {
            pictureLoader().urlsWithoutPicture.insert(download.url);
            if (download.onNoPicture) download.onNoPicture();
        }
    } catch (const std::exception& error) {
        Log::e("ошибка загрузки -", rt::withoutQuery(download.url), error); // the Russian text means "loading error"
    }
}

void startNextDownload(ServerQueue& queue);

void startNextDownloadLater(ServerQueue& queue) {
    rt::timers().cancel(queue.retryTimer);
    queue.retryTimer = rt::timers().afterMilliseconds(minRetryDelay, &pictureLoader(), [&queue] { startNextDownload(queue); });
}

// Downloads a picture. When the download has ended, starts the next download from the same server. `queue` contains the other
// downloads from this server, which must wait.
void startDownload(Download download, ServerQueue& queue) {
    queue.isBusy = true;
    rt::HttpRequest request;
    request.url = download.url;
    request.maxResponseSize = maxDownloadBytes;

    // The function below is called when the download has ended, successful or not.
    rt::http().send(std::move(request), &pictureLoader(), [&queue, download = std::move(download)](const rt::HttpResult& result) {
        queue.isBusy = false;
        finishOrRetryDownload(download, result, queue);
        startNextDownload(queue);
    });
}

// Starts the next download of a queue. A queue contains all downloads from one server, and only one of them runs at a time.
void startNextDownload(ServerQueue& queue) {
    if (queue.isBusy) return;

    // Remove the pictures that nobody needs any more, for example because their window was closed.
    std::erase_if(queue.downloads, [](const Download& each) { return !each.isWanted(); });
    if (queue.downloads.empty()) return;

    // Without an internet connection, check again after one second. Forget earlier failures, so that no download must wait when
    // the connection is back.
    if (!GameApi::get().isOnline()) {
        for (Download& each : queue.downloads) {
            each.earliestStartTime = 0;
            each.retryDelay = minRetryDelay;
        }
        return startNextDownloadLater(queue);
    }

    // Find the first download that may start now. After a failure, a download must wait for some time. If all downloads must
    // wait, check again after one second.
    const auto mayStart = [](const Download& each) { return each.earliestStartTime <= rt::gameMilliseconds(); };
    const auto next = std::ranges::find_if(queue.downloads, mayStart);
    if (next == queue.downloads.end()) return startNextDownloadLater(queue);

    Download download = std::move(*next);
    queue.downloads.erase(next);
    startDownload(std::move(download), queue);
}

void addDownload(Download download) {
    if (download.url.empty()) return;
    const rt::ParsedUrl address(download.url);
    ServerQueue& queue = pictureLoader().queues[address.host + ":" + address.port];
    queue.downloads.push_back(std::move(download));
    startNextDownload(queue);
}

int avatarSize() { return Dim::HD ? 100 : 60; }

// Called when the photo of a player or friend was downloaded. Returns the middle of the photo as a small square. Transparent
// parts become white.
rt::Bitmap croppedAvatar(const rt::Bitmap& picture) {
    // Shrink or enlarge the photo, so that its shorter side is as long as the square.
    const int side = avatarSize();
    const double scale = double(side) / std::min(picture.width(), picture.height());

    // The longer side does not fit into the square, so cut off the same length at both ends. For example, if the shrunk photo is
    // 100 pixels wide and the square is 60 pixels wide, the photo begins at -20. Use whole pixels, so that the photo stays sharp.
    const auto centredPosition = [&](int pictureLength) {
        const int excess = int(pictureLength * scale - side);
        return std::floor(-excess / 2.0);
    };
    const rt::Matrix place{scale, 0, 0, scale, centredPosition(picture.width()), centredPosition(picture.height())};

    // Draw the photo onto a white square.
    rt::Bitmap square(side, side);
    square.fill(0xffffff);
    square.drawUnsmoothed(picture, place);
    return square;
}

// Shows a downloaded avatar, which is the picture of a player or friend. Fades it in, and then removes everything behind it, for
// example an older avatar.
void showAvatar(const rt::TexturePtr& texture, rt::Sprite& holder) {
    if (!texture) return;

    // Add the avatar to `holder`. It is still invisible.
    const auto avatar = rt::make<rt::Picture>(texture);
    UIParser::fitIn(avatar, holder); // also adds it to `holder`
    avatar->setAlpha(0);

    // Fade the avatar in. Then remove all other contents of `holder`.
    constexpr double fadeSeconds = 0.2;
    rt::clock().tween(avatar.get(), fadeSeconds).alphaTo(1).onComplete([avatar = avatar.get()] {
        rt::Sprite* const currentHolder = avatar->parent();
        if (!currentHolder) return;
        const std::vector<rt::DisplayObjectPtr> all = currentHolder->childList(); // a copy, because dispose() changes the list
        for (const rt::DisplayObjectPtr& child : all)
            if (child.get() != avatar) child->dispose();
    });
}

void showIcon(const char* name, rt::Sprite& holder) { showAvatar(textureOf(Root3dAsset::ATLAS_ICONS, name), holder); }

// Called when the download of an avatar starts. Covers the old content of `holder` with a grey area and a rotating wheel. The
// caller removes them when the download has ended.
rt::SpritePtr addSpinner(rt::Sprite& holder) {
    // Add a grey area that is as large as the old content.
    const rt::DisplayObject* const oldContent = holder.childAt(0);
    const double width = std::trunc(oldContent ? oldContent->width() : holder.width());
    const double height = std::trunc(oldContent ? oldContent->height() : holder.height());
    auto spinner = holder.add(rt::make<rt::Sprite>());
    spinner->add(rt::make<rt::Quad>(width, height, 0x787173));

    // Add the wheel in the middle. Its width and height are a third of the area's width.
    const auto wheel = spinner->add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_ICONS, "loaderIcon")));
    wheel->setPivot(wheel->width() / 2, wheel->height() / 2);
    wheel->setPosition(width / 2, height / 2);
    wheel->setWidth(width / 3);
    wheel->setHeight(width / 3);

    // Let the wheel rotate until it is removed. 2 * pi is a full turn.
    constexpr double turnsPerSecond = 1.8;
    rt::clock().tween(wheel.get(), 1 / turnsPerSecond).rotateTo(2 * std::numbers::pi).repeatForever();
    return spinner;
}

rt::TexturePtr createAvatarTexture(const std::string& url, const rt::Bitmap& picture) {
    const rt::Bitmap pixels = croppedAvatar(picture);
    const rt::TexturePtr texture = rt::Texture::fromBitmap(pixels);
    texture->onRestore([pixels](const rt::Texture& lost) { lost.upload(pixels); });
    return pictureLoader().avatars[url] = texture;
}

} // namespace

// Shows the avatar of a player or friend in `container`, for example on the map. `url` is the address of the picture. If it must
// first be downloaded, a rotating wheel is shown until then.
void ImageLoaderA::loadAva(const std::string& url, rt::Sprite& container) {
    if (url.empty()) return Log::add("url == null");

    // Show a default picture if this person has no photo. "stub_50x50.gif" is the social network's own picture for this case.
    const bool hasNoPhoto = url.find("stub_50x50.gif") != std::string::npos;
    if (hasNoPhoto || pictureLoader().urlsWithoutPicture.contains(url)) return showIcon(defaultFriendPicture, container);

    // Some gifts come from the game itself, not from a friend. They contain "ORVO_AVA" instead of the address of a picture.
    const bool isFromGame = url.find("ORVO_AVA") != std::string::npos;
    if (isFromGame) return showIcon("orvo_ava", container);

    // If the avatar was already downloaded, show it at once.
    const auto downloaded = pictureLoader().avatars.find(url);
    if (downloaded != pictureLoader().avatars.end()) return showAvatar(downloaded->second, container);

    // Otherwise, show the rotating wheel. `holder` and `spinner` become null if the window is closed during the download.
    const rt::Weak<rt::Sprite> holder(&container), spinner(addSpinner(container).get());

    // When the download has ended, replace the wheel with the avatar, or with the default picture if there is no avatar.
    const auto onLoaded = [url, holder, spinner](const rt::Bitmap& picture) {
        const rt::TexturePtr texture = createAvatarTexture(url, picture);
        if (spinner) spinner->dispose();
        if (holder) showAvatar(texture, *holder.get());
    };
    const auto onNoPicture = [holder, spinner] {
        if (spinner) spinner->dispose();
        if (holder) showIcon(defaultFriendPicture, *holder.get());
    };

    // Start the download. It is cancelled if the window is closed before its turn comes.
    const auto isWanted = [holder] { return bool(holder); };
    addDownload({url, onLoaded, isWanted, onNoPicture});
}

void ImageLoaderA::addLoading(const std::string& url, OnLoaded callback, std::function<bool()> isWanted) {
    if (pictureLoader().urlsWithoutPicture.contains(url)) return;
    const auto onLoaded = [callback = std::move(callback), isWanted](const rt::Bitmap& picture) {
        if (isWanted()) callback(picture);
    };
    addDownload({url, onLoaded, isWanted});
}

} // namespace hollyfen
