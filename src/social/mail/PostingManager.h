#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// The one post that waits for the player's wall, perhaps until he has allowed it. It goes out once.
class PostingManager {
public:
    // `post`: `message`, `wallPost` (a member of WallPostImageType, by name), and perhaps `level` and `img`. `tag` names the
    // window that it comes from. It takes the place of an earlier one.
    static void preparePost(const rt::Value& post, std::string_view tag = {});
    static bool isWaiting();
    static void posting();
    static void resetPostData();
};

} // namespace hollyfen
