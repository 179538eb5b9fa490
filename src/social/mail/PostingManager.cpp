#include "social/mail/PostingManager.h"

#include "analytics/PellStatistics.h"
#include "base/log/Log.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Timers.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"

#include <memory>

namespace hollyfen {
namespace {

struct Post : rt::Owner {
    std::string message, imageKey;
    const WallPostImageType* picture = nullptr;
    int level = 0;
    bool sent = false; // true after the post was sent, even if the social network has not reported a result
    rt::TimerId boast = 0;
};
std::unique_ptr<Post> pending;
std::string origin; // name of the window for which the last post was prepared

// Posts from these windows are reported to PellStatistics. Each report contains the name of the picture in this table. If the
// table contains null, the report contains the name of the post's own picture.
constexpr std::pair<std::string_view, const WallPostImageType*> reportedPosts[] = {
    {"levelComplete", &WallPostImageType::LEVEL_COMPLETE},
    {"bossComplete", &WallPostImageType::LEVEL_COMPLETE},
    {"beatOnLevel", &WallPostImageType::FRIEND_PASSED},
    {"episodeComplete", nullptr},
    {"quest", nullptr},
};

// Windows in which the player can publish a post about a win. After the given number of seconds, the game reports "0" (not
// published) to PellStatistics. In the window "levelComplete", publishing the post cancels this report. In the other windows, the
// game reports "0" even if the player has published the post.
constexpr std::pair<std::string_view, int> boasts[] = {{"levelComplete", 30}, {"bossComplete", 60}, {"beatOnLevel", 60}};

void trackBoast(int level, const char* outcome) {
    PellStatistics::trackCustom(PellStatistics::CUSTOM_LEVEL_WIN_BOAST, level, outcome);
}

void onPosted() {
    const std::unique_ptr<Post> post = std::move(pending);
    if (origin == "levelComplete") {
        rt::timers().cancel(post->boast); // this timer would report that the post was not published
        trackBoast(post->level, "1");
    }
    for (const auto& [tag, picture] : reportedPosts)
        if (tag == origin && post->picture) PellStatistics::trackPost((picture ? picture : post->picture)->name);
    if (post->level != 0) QuestManager::instance().trackProgress(QuestEvent::POST_LEVEL_COMPLETE, 1);
}

} // namespace

void PostingManager::preparePost(const rt::Value& post, std::string_view tag) {
    origin = tag;
    pending = std::make_unique<Post>();
    pending->message = post["message"].text();
    pending->imageKey = post["img"].text();
    pending->picture = WallPostImageType::byName(post["wallPost"].text());
    pending->level = post["level"].integer();
    for (const auto& [window, seconds] : boasts)
        if (window == tag)
            pending->boast =
                rt::timers().after(1000.0 * seconds, rt::forever(), [level = pending->level] { trackBoast(level, "0"); });
}

bool PostingManager::isWaiting() { return pending && !pending->sent; }

void PostingManager::posting() {
    if (!isWaiting() || !PellSocApi::api) return Log::e("Error posting! Not create Posting Object! PostObject: " + origin);
    Log::i("[PostingManager] posting ::", origin);
    pending->sent = true;
    const Post post = *pending; // a copy, because sendNoticeOnWall() may call resetPostData()
    PellSocApi::api->sendNoticeOnWall(PellSocApi::network_user_id(), post.message, post.picture, 0, {pending.get(), onPosted},
                                      post.imageKey);
}

void PostingManager::resetPostData() { pending.reset(); }

} // namespace hollyfen
