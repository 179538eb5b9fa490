#pragma once

#include "social/PellSocApi.h"

#include <string>

namespace hollyfen {

class FontManager {
public:
    // Returns the name of the default font for texts. TextFieldUni ignores this name and always uses the font of the game's
    // language.
    static std::string defaultFont() {
        const std::string language = PellSocApi::api ? PellSocApi::api->getLanguage() : std::string();
        if (PellSocApi::isMixi() || PellSocApi::isMobage() || language == "ko") return "_sans";
        return language == "ru" ? "Dom BoldC BT" : "Dom Bold BT";
    }
};

} // namespace hollyfen
