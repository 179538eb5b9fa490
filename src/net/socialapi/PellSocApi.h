#pragma once

#include "data/Value.h"

#include <string>

namespace hollyfen {

// An action published at Facebook.
struct FBAction {
    const char* action;
    const char* type;
    const char* name;
    static const FBAction USE_A_BOOSTER;
};
inline constexpr FBAction FBAction::USE_A_BOOSTER{"use", "booster", "use_a_booster"};

// Not built yet.
class PellSocApi {
public:
    static inline std::string network = "no";
    static void fbAction(const FBAction&, const rt::Value&) {}
};

} // namespace hollyfen
