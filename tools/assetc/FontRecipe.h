#pragma once

#include "Workshop.h"

#include "runtime/display/Text.h"
#include "runtime/gpu/Bitmap.h"

namespace assetc {

// A bitmap font as art/fonts/NAME.json describes it:
//   {"atlas": "MapAssets", "size": 36, "letters": "0123456789", "color": "#ffffff", "outline": {"color": "#6b3a06", "width": 4},
//    "shadow": {"color": "#3b1f04", "distance": 3, "blur": 2, "alpha": 0.6}}
// "font" and "weight" choose a different typeface than the game's usual one. Lengths are HD pixels.
class FontRecipe {
public:
    explicit FontRecipe(const fs::path& file);

    struct Made {
        rt::Bitmap letters;     // becomes the region with the font's name
        std::string descriptor; // AngelCode XML; positions are pixels from the region's corner
    };
    Made draw(double scale) const;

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
