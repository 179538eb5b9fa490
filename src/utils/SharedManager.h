#pragma once

#include "store/Stores.h"

namespace hollyfen {

// Not built yet.
class SharedManager {
public:
    static constexpr const char* KEY_COOKIES = "fernhold/cookies";
    static rt::Value getSetting(std::string_view store, std::string_view key) { return rt::stores().open(store)[key]; }
    static void setSetting(std::string_view store, std::string_view key, rt::Value value) {
        rt::stores().open(store).set(key, std::move(value));
    }
};

} // namespace hollyfen
