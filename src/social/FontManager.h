#pragma once

#include "social/PellSocApi.h"

#include <string>

namespace hollyfen {

class FontManager {
public:
    // The font that callers hand to TextFieldUni, which knows better.
    static std::string defaultFont() {
        const std::string language = PellSocApi::api ? PellSocApi::api->getLanguage() : std::string();
        if (PellSocApi::isMixi() || PellSocApi::isMobage() || language == "ko") return "_sans";
        return language == "ru" ? "Dom BoldC BT" : "Dom Bold BT";
    }
};

} // namespace hollyfen
