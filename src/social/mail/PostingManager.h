#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// Not built yet.
class PostingManager {
public:
    static void preparePost(const rt::Value&, std::string_view = {}) {}
    static void posting() {}
    static void resetPostData() {}
};

} // namespace hollyfen
