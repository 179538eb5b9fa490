#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// Not built yet.
class PackManager {
public:
    static PackManager& instance() {
        static PackManager manager;
        return manager;
    }
    static inline bool isBuyPack40 = false, isBuyPack50 = false;
    void setData(const rt::Value&) {}
    void update_pack_status(std::string_view, int, int = -1) {}
    static void saveUserActions(std::string_view) {}
};

} // namespace hollyfen
