#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// Holds one post for the player's wall, if necessary until the player has granted the permission to publish it. A post is sent
// only once.
class PostingManager {
public:
    // Replaces the waiting post. `post`: record with `message`, `wallPost` (the name of a member of WallPostImageType) and
    // optionally `level` and `img`. `tag`: name of the window that created the post.
    static void preparePost(const rt::Value& post, std::string_view tag = {});
    static bool isWaiting();
    static void posting();
    static void resetPostData();
};

} // namespace hollyfen
