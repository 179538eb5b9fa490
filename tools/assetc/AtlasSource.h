#pragma once

#include "AtlasPicture.h"
#include "Clip.h"
#include "Drawing.h"
#include "FontRecipe.h"
#include "Workshop.h"

#include <memory>

namespace assetc {

// A folder in art/atlases. All its pictures become regions of one texture.
class AtlasSource {
public:
    // `missing`: the drawing that is used if the atlas has no pictures yet.
    AtlasSource(const fs::path& folder, const std::vector<const FontRecipe*>& fonts, const fs::path& missing);

    std::size_t count() const { return regions_.size() + fonts_.size(); }

    struct Made {
        std::string texture, descriptor;
        double shrunk = 1; // below 1: the pictures were drawn smaller to fit on the texture
    };
    Made draw(double scale) const;

private:
    struct Region {
        std::string name;
        std::shared_ptr<const Drawing> drawing;
        std::shared_ptr<const Clip> clip; // null: the drawing without movement
        int frame = 0;
        double density = 1; // pixels per game unit, before scaling
    };

    std::vector<AtlasPicture> drawPictures(double scale, double shrunk) const;

    std::string name_;
    int largest_ = 2048;
    std::vector<Region> regions_;
    std::vector<const FontRecipe*> fonts_;
};

} // namespace assetc
