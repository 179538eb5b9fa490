#pragma once

#include "AtlasPicture.h"
#include "Clip.h"
#include "Drawing.h"
#include "FontRecipe.h"
#include "Workshop.h"

#include <memory>

namespace assetc {

// A folder in art/atlases. All pictures in the folder become regions of one texture.
class AtlasSource {
public:
    // `fonts` are the bitmap fonts whose letters belong to this atlas. If the atlas has no pictures yet, it contains the
    // drawing `placeholder`.
    AtlasSource(const fs::path& folder, const std::vector<const FontRecipe*>& fonts, const fs::path& placeholder);

    std::size_t regionCount() const { return regions_.size() + fonts_.size(); }

    struct DrawnAtlas {
        std::string texture, descriptor;
        double shrinkFactor = 1; // factor by which the drawings were scaled down to fit on the texture; 1: not scaled down
    };
    DrawnAtlas draw(double scale) const; // `scale`: pixels per game unit

private:
    struct Region {
        std::string name;
        std::shared_ptr<const Drawing> drawing;
        std::shared_ptr<const Clip> animation = nullptr; // null if the region shows the drawing without its animation
        int frameIndex = 0;                              // number of the clip's frame that the region shows
        double pixelDensity = 1; // multiplies the `scale` of draw(), to make this region sharper than the others
    };

    static std::vector<Region> regionsOf(const std::shared_ptr<const Drawing>& drawing, const std::string& name, double density);
    static AtlasPicture drawRegion(const Region& region, double pixelsPerUnit);
    std::vector<AtlasPicture> drawRegions(double scale, double shrinkFactor) const;
    std::vector<AtlasPicture> drawPictures(double scale, double shrinkFactor) const;

    std::string name_;
    int maxTextureSide_ = 2048;
    std::vector<Region> regions_;
    std::vector<const FontRecipe*> fonts_;
};

} // namespace assetc
