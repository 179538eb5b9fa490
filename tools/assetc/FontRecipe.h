#pragma once

#include "Workshop.h"

#include "runtime/display/Text.h"
#include "runtime/gpu/Bitmap.h"

namespace assetc {

// Describes how to draw a bitmap font. The description comes from the file art/fonts/NAME.json, for example:
//   {"atlas": "MapAssets", "size": 36, "letters": "0123456789", "color": "#ffffff", "outline": {"color": "#6b3a06", "width": 4},
//    "shadow": {"color": "#3b1f04", "distance": 3, "blur": 2, "alpha": 0.6}}
// The keys "font" and "weight" select another typeface. All lengths are in game units.
class FontRecipe {
public:
    explicit FontRecipe(const fs::path& file);

    struct MadeFont {
        rt::Bitmap picture;     // the picture of all letters; it becomes an atlas region with the name of the font
        std::string descriptor; // the position of each letter in this picture, as XML in AngelCode's format
    };
    MadeFont draw(double scale) const; // `scale`: pixels per game unit

    const fs::path& file() const { return file_; }
    const std::string& name() const { return name_; }
    const std::string& atlas() const { return atlas_; }

private:
    fs::path file_;
    std::string name_, atlas_;
    std::vector<char32_t> letters_;
    rt::TextFormat format_;
    std::vector<rt::TextEffect> effects_;
};

} // namespace assetc
