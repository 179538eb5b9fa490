#include "social/mail/PostingManager.h"

#include "analytics/PellStatistics.h"
#include "base/log/Log.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"

#include <memory>

namespace hollyfen {
namespace {

struct Post : rt::Owner {
    std::string message, imageKey;
    const WallPostImageType* picture = nullptr;
    int level = 0;
    bool sent = false; // not every network tells what became of it
};
std::unique_ptr<Post> pending;
std::string origin; // the tag of the last one

// The statistics hear of the posts of two windows, and of a level's under one name, whatever its stars.
void onPosted() {
    const std::unique_ptr<Post> post = std::move(pending);
    if (origin == "levelComplete") PellStatistics::trackPost(WallPostImageType::LEVEL_COMPLETE.name);
    if (origin == "episodeComplete" && post->picture) PellStatistics::trackPost(post->picture->name);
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
}

bool PostingManager::isWaiting() { return pending && !pending->sent; }

void PostingManager::posting() {
    if (!isWaiting() || !PellSocApi::api) return Log::e("Error posting! Not create Posting Object! PostObject: " + origin);
    Log::i("[PostingManager] posting ::", origin);
    pending->sent = true;
    const Post post = *pending; // the network may drop it before it returns
    PellSocApi::api->sendNoticeOnWall(PellSocApi::network_user_id(), post.message, post.picture, 0, {pending.get(), onPosted},
                                      post.imageKey);
}

void PostingManager::resetPostData() { pending.reset(); }

} // namespace hollyfen
