#pragma once

#include "gpu/Texture.h"

namespace hollyfen {

// Not built yet.
class Root3dAsset {
public:
    static constexpr const char* ATLAS_ICONS = "AtlasIcons";
    static rt::AtlasPtr getAtlas(std::string_view) { return nullptr; }
};

} // namespace hollyfen
