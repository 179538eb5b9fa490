#include "social/mail/PostingManager.h"

#include "analytics/PellStatistics.h"
#include "base/log/Log.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Timers.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"

#include <algorithm>
#include <memory>

namespace hollyfen {
namespace {

struct Post : rt::CallbackOwner {
    std::string message, imageKey;
    const WallPostImageType* picture = nullptr;
    int level = 0;
    bool sent = false; // true after the post was sent, even if the social network has not reported a result
    rt::TimerId publishTimeoutTimer = 0;
};
std::unique_ptr<Post> pendingPost;
std::string sourceWindowName; // name of the window for which the last post was prepared

// Posts from these windows must be reported to PellStatistics. Each report contains the name of the picture in this table, so
// that the statistics count all posts from a window together. If the table contains null, the report contains the name of the
// post's own picture.
struct PostPicture {
    std::string_view windowName;
    const WallPostImageType* picture;
};
constexpr PostPicture postPictures[] = {
    {"levelComplete", &WallPostImageType::LEVEL_COMPLETE},
    {"bossComplete", &WallPostImageType::LEVEL_COMPLETE},
    {"beatOnLevel", &WallPostImageType::FRIEND_PASSED},
    {"episodeComplete", nullptr},
    {"quest", nullptr},
};

// Windows in which the player can publish a post about a win. After the given number of seconds, the game reports "0" (not
// published) to PellStatistics. In the window "levelComplete", publishing the post cancels this report. In the other windows, the
// game reports "0" even if the player has published the post.
struct VictoryWindow {
    std::string_view windowName;
    int publishTimeoutSeconds;
};
constexpr VictoryWindow victoryWindows[] = {{"levelComplete", 30}, {"bossComplete", 60}, {"beatOnLevel", 60}};

void trackPostAboutWin(int level, bool isPublished) {
    PellStatistics::trackCustom(PellStatistics::CUSTOM_LEVEL_WIN_BOAST, level, isPublished ? "1" : "0");
}

// The statistics count how many players publish a post after a win. Called when the player has pressed the button for a post.
// After 30 or 60 seconds, reports that the player has not published this post, unless reportPublishedWin() cancels the report.
void scheduleNotPublishedReport(Post& post, std::string_view windowName) {
    // Posts about a win only come from the windows in this table.
    const auto victoryWindow = std::ranges::find(victoryWindows, windowName, &VictoryWindow::windowName);
    const bool isAboutWin = victoryWindow != std::end(victoryWindows);
    if (!isAboutWin) return;

    // Start the timer. It has a permanent owner, so it keeps running if another post replaces this one.
    const auto report = [level = post.level] { trackPostAboutWin(level, /*isPublished=*/false); };
    post.publishTimeoutTimer =
        rt::timers().afterMilliseconds(1000.0 * victoryWindow->publishTimeoutSeconds, rt::permanentCallbackOwner(), report);
}

// Reports to the statistics that the player has published a post about a win.
void reportPublishedWin(Post& post) {
    rt::timers().cancel(post.publishTimeoutTimer); // this timer would report the opposite
    trackPostAboutWin(post.level, /*isPublished=*/true);
}

// Reports the post's picture to the statistics, but only if the table contains the post's window.
void reportPictureToStatistics(const Post& post) {
    const auto entry = std::ranges::find(postPictures, sourceWindowName, &PostPicture::windowName);
    if (entry == std::end(postPictures) || !post.picture) return;
    const WallPostImageType* const picture = entry->picture ? entry->picture : post.picture;
    PellStatistics::trackPost(picture->fileName);
}

// Called when the social network has published the post. `sourceWindowName` is the window for which preparePost() was called.
void onPosted() {
    const std::unique_ptr<Post> post = std::move(pendingPost);
    if (sourceWindowName == "levelComplete") reportPublishedWin(*post);
    reportPictureToStatistics(*post);
    if (post->level != 0) QuestManager::instance().trackProgress(QuestEvent::POST_LEVEL_COMPLETE, 1);
}

} // namespace

// Called when the player wants to publish a post on their wall in the social network, for example after a win. This function only
// stores the post. Later, sendPendingPost() sends it.
// - post: the text and the picture, and the level that the post is about
// - tag: the name of the window in which the player has pressed the button
void PostingManager::preparePost(const rt::Value& post, std::string_view tag) {
    // Store the post. It replaces an earlier post that was not sent.
    sourceWindowName = tag; // onPosted() reads this name when the post has been published
    pendingPost = std::make_unique<Post>();
    pendingPost->message = post["message"].text();
    pendingPost->imageKey = post["img"].text();
    pendingPost->picture = WallPostImageType::byName(post["wallPost"].text());
    pendingPost->level = post["level"].integer(); // 0: the post is not about a level

    scheduleNotPublishedReport(*pendingPost, tag); // for the statistics, in case the player does not publish the post
}

bool PostingManager::hasUnsentPost() { return pendingPost && !pendingPost->sent; }

// Sends the post that preparePost() has stored to the player's wall in the social network. If the permission to publish posts is
// missing, this function is called after the player has granted it.
void PostingManager::sendPendingPost() {
    if (!hasUnsentPost() || !PellSocApi::api)
        return Log::e("Error posting! Not create Posting Object! PostObject: " + sourceWindowName);
    Log::i("[PostingManager] posting ::", sourceWindowName);
    pendingPost->sent = true; // so that the post is not sent twice

    // Call onPosted() when the post is published, but not if the post was cancelled or replaced before that.
    const OwnedCallback<> whenPosted{pendingPost.get(), onPosted};

    // Send a copy of the post, because the original can be deleted before sendNoticeOnWall() returns.
    const Post copy = *pendingPost;
    constexpr int noPhotoId = 0;
    PellSocApi::api->sendNoticeOnWall(PellSocApi::network_user_id(), copy.message, copy.picture, noPhotoId, whenPosted,
                                      copy.imageKey);
}

void PostingManager::resetPostData() { pendingPost.reset(); }

} // namespace hollyfen
