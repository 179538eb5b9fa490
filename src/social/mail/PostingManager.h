#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// Prepares and sends posts for the player's wall. A post can wait until the player has granted the permission to publish it.
class PostingManager {
public:
    // Prepares a post, which replaces the waiting post. `tag`: name of the window that has created the post. Members of `post`:
    // - `message`: the text
    // - `wallPost`: the name of a constant in WallPostImageType
    // - `level` (optional): number of the level that the post is about
    // - `img` (optional): a JSON text with links. No social network uses this member.
    static void preparePost(const rt::Value& post, std::string_view tag = {});
    static bool hasUnsentPost();
    static void sendPendingPost();
    static void resetPostData();
};

} // namespace hollyfen
