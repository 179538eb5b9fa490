#include "AtlasSource.h"

#include "Compress.h"
#include "Packing.h"
#include "runtime/data/Json.h"

#include <algorithm>
#include <fmt/format.h>
#include <optional>
#include <set>

namespace assetc {

namespace {

struct Settings {
    int maxTextureSide = 2048;
    // Each pair contains a prefix, and the density of the regions whose names begin with this prefix. Density 2 means twice as
    // many pixels per game unit as usual. If several prefixes fit, the longest prefix counts.
    std::vector<std::pair<std::string, double>> densities;
    std::set<std::string> skipped;

    explicit Settings(const fs::path& file) {
        if (!fs::exists(file)) return;
        std::string error;
        const std::optional<rt::Value> settings = rt::json::parse(readFile(file), &error);
        if (!settings) throw Fault(fmt::format("{}: {}", file.string(), error));
        maxTextureSide = (*settings)["max"].integer(maxTextureSide);
        const rt::Value scale = (*settings)["scale"], skip = (*settings)["skip"];
        for (const auto& [name, density] : scale.members()) densities.emplace_back(name, density.number(1));
        for (const rt::Value& name : skip.items()) skipped.insert(name.text());
    }

    double density(std::string_view region) const {
        const std::pair<std::string, double>* nearest = nullptr;
        for (const auto& entry : densities)
            if (region.starts_with(entry.first) && (!nearest || entry.first.size() > nearest->first.size())) nearest = &entry;
        return nearest ? nearest->second : 1;
    }
};

// The places of an atlas's pictures on the texture. Identical pictures share one cell.
struct Arrangement {
    std::vector<Cell> cells;
    std::vector<std::size_t> cellOf; // for each picture, the index of its cell in `cells`
    SheetSize sheet;

    bool fits() const { return sheet.width > 0; }
};

Arrangement arrange(const std::vector<AtlasPicture>& pictures, int maxTextureSide) {
    Arrangement result;
    std::vector<const AtlasPicture*> different; // one picture for each cell
    for (const AtlasPicture& picture : pictures) {
        const auto same = std::find_if(different.begin(), different.end(),
                                       [&](const AtlasPicture* other) { return picture.hasSamePixels(*other); });
        result.cellOf.push_back(std::size_t(same - different.begin()));
        if (same != different.end()) continue;
        different.push_back(&picture);
        result.cells.push_back(picture.cell());
    }
    result.sheet = arrangeCells(result.cells, maxTextureSide);
    return result;
}

// Returns the name of the region that shows a drawing. `path` is the drawing's path in the atlas's folder, without the extension.
// The frames of the animated drawing "fly/_" are called "fly/0001", "fly/0002" and so on, so the "_" is left out.
std::string regionName(const fs::path& path) {
    return path.filename() == "_" ? fs::path(path).replace_filename("").string() : path.string();
}

// The file NAME.clip.json contains the animation of the drawing NAME.svg.
void checkThatAnimationsHaveDrawings(const fs::path& folder) {
    for (const fs::path& clipFile : filesBelow(folder, ".clip.json"))
        if (!fs::exists(fs::path(clipFile).replace_extension().replace_extension(".svg")))
            throw Fault(fmt::format("{}: the drawing of this clip is missing", clipFile.string()));
}

} // namespace

// Returns the regions of a drawing: one region, or one region for each frame of its animation.
std::vector<AtlasSource::Region> AtlasSource::regionsOf(const std::shared_ptr<const Drawing>& drawing, const std::string& name,
                                                        double density) {
    const Region still{.name = name, .drawing = drawing, .density = density};
    const fs::path clipFile = fs::path(drawing->file()).replace_extension(".clip.json");
    const bool isAnimated = fs::exists(clipFile);
    if (!isAnimated) return {still};
    const auto clip = std::make_shared<const Clip>(clipFile, *drawing);
    std::vector<Region> regions;
    if (clip->needsStillPicture()) regions.push_back(still); // the game also shows the drawing without its animation
    for (int frame = 0; frame < clip->frameCount(); ++frame)
        regions.push_back({fmt::format("{}{:04}", name, frame + 1), drawing, clip, frame, density});
    return regions;
}

// Reads all drawings in the folder, and finds out which regions the atlas will contain. An atlas without any region gets the
// drawing `placeholder`.
AtlasSource::AtlasSource(const fs::path& folder, const std::vector<const FontRecipe*>& fonts, const fs::path& placeholder)
    : name_(folder.filename().string()), fonts_(fonts) {
    const Settings settings(folder / "atlas.json");
    maxTextureSide_ = settings.maxTextureSide;
    const std::vector<fs::path> files = filesBelow(folder, ".svg");
    std::vector<std::vector<Region>> regionsByFile(files.size());
    runInParallel(files.size(), [&](std::size_t i) {
        const auto drawing = std::make_shared<const Drawing>(files[i]); // throws a Fault if the drawing is invalid
        const fs::path path = files[i].lexically_relative(folder).replace_extension();
        const bool isOnlyPartOfOthers = settings.skipped.contains(path.string()); // other drawings include this drawing
        if (isOnlyPartOfOthers) return;
        const std::string name = regionName(path);
        regionsByFile[i] = regionsOf(drawing, name, settings.density(name));
    });
    for (std::vector<Region>& regions : regionsByFile) std::move(regions.begin(), regions.end(), std::back_inserter(regions_));
    checkThatAnimationsHaveDrawings(folder);
    const bool isEmpty = regions_.empty() && fonts_.empty();
    if (isEmpty) regions_.push_back({.name = name_, .drawing = std::make_shared<const Drawing>(placeholder)});
}

AtlasPicture AtlasSource::drawRegion(const Region& region, double pixelsPerUnit) {
    const Drawing& drawing = *region.drawing;
    AtlasPicture picture(region.name,
                         region.clip ? drawing.render(pixelsPerUnit, *region.clip, region.frame) : drawing.render(pixelsPerUnit),
                         drawing.width() * pixelsPerUnit, drawing.height() * pixelsPerUnit);
    picture.trim(); // removes the transparent borders
    return picture;
}

// Draws all regions, usually with `scale` pixels per game unit. If the regions do not fit on the texture, the caller tries again
// with a `shrinkFactor` below 1.
std::vector<AtlasPicture> AtlasSource::drawRegions(double scale, double shrinkFactor) const {
    std::vector<std::optional<AtlasPicture>> drawn(regions_.size());
    runInParallel(regions_.size(), [&](std::size_t i) {
        // A region with density 2 gets twice as many pixels as usual, so that it looks sharper.
        const double density = regions_[i].density * shrinkFactor;
        const double pixelsPerUnit = density * scale;
        drawn[i] = drawRegion(regions_[i], pixelsPerUnit);
        drawn[i]->setDensity(density); // lets the game show the region in its normal size
    });
    // Each drawing must be visible in at least one region. An animated drawing has one region for each frame, and some of these
    // frames may be empty.
    std::set<const Drawing*> visibleDrawings;
    for (std::size_t i = 0; i < drawn.size(); ++i)
        if (!drawn[i]->empty()) visibleDrawings.insert(regions_[i].drawing.get());
    for (const Region& region : regions_)
        if (!visibleDrawings.contains(region.drawing.get()))
            throw Fault(fmt::format("{}: the drawing is empty", region.drawing->file().string()));
    std::vector<AtlasPicture> pictures;
    for (auto& picture : drawn) pictures.push_back(std::move(*picture));
    return pictures;
}

std::vector<AtlasPicture> AtlasSource::drawPictures(double scale, double shrinkFactor) const {
    std::vector<AtlasPicture> pictures = drawRegions(scale, shrinkFactor);
    // Do not shrink or trim the pictures of fonts, because the font's descriptor contains the position of each letter.
    for (const FontRecipe* font : fonts_) {
        const rt::Bitmap letters = font->draw(scale).picture;
        pictures.emplace_back(font->name(), letters, letters.width(), letters.height());
    }
    return pictures;
}

AtlasSource::MadeAtlas AtlasSource::draw(double scale) const {
    MadeAtlas made;
    std::vector<AtlasPicture> pictures = drawPictures(scale, made.shrinkFactor);
    Arrangement arrangement = arrange(pictures, maxTextureSide_);
    while (!arrangement.fits()) {
        made.shrinkFactor *= 0.95;
        constexpr double least = 0.1; // without this limit, the loop might never end, because the letters of fonts do not shrink
        if (made.shrinkFactor < least)
            throw Fault(fmt::format("{}: the pictures do not fit on a texture with {} pixels per side", name_, maxTextureSide_));
        pictures = drawPictures(scale, made.shrinkFactor);
        arrangement = arrange(pictures, maxTextureSide_);
    }

    rt::Bitmap texture(arrangement.sheet.width, arrangement.sheet.height);
    made.descriptor = "<atlas>\n";
    for (std::size_t i = 0; i < pictures.size(); ++i) {
        const Cell& cell = arrangement.cells[arrangement.cellOf[i]];
        pictures[i].copyTo(texture, cell);
        made.descriptor += pictures[i].regionXml(cell);
    }
    made.descriptor += "</atlas>\n";
    made.texture = compress(texture);
    return made;
}

} // namespace assetc
