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
    std::vector<std::pair<std::string, double>> pixelDensities;
    std::set<std::string> skipped;

    explicit Settings(const fs::path& file) {
        if (!fs::exists(file)) return;
        std::string error;
        const std::optional<rt::Value> settings = rt::json::parse(readFile(file), &error);
        if (!settings) throw Fault(fmt::format("{}: {}", file.string(), error));
        maxTextureSide = (*settings)["max"].integer(maxTextureSide);
        const rt::Value scale = (*settings)["scale"], skip = (*settings)["skip"];
        for (const auto& [name, density] : scale.members()) pixelDensities.emplace_back(name, density.number(1));
        for (const rt::Value& name : skip.items()) skipped.insert(name.text());
    }

    double pixelDensity(std::string_view region) const {
        const std::pair<std::string, double>* nearest = nullptr;
        for (const auto& entry : pixelDensities)
            if (region.starts_with(entry.first) && (!nearest || entry.first.size() > nearest->first.size())) nearest = &entry;
        return nearest ? nearest->second : 1;
    }
};

// The places of an atlas's pictures on the texture. Identical pictures share one cell.
struct Arrangement {
    std::vector<AtlasCell> cells;
    std::vector<std::size_t> cellOf; // for each picture, the index of its cell in `cells`
    SheetSize sheet;

    bool fits() const { return sheet.width > 0; }
};

// Finds a place for each picture on the texture of an atlas. Each place is called a cell. Identical pictures share one cell, to
// save space.
Arrangement arrange(const std::vector<AtlasPicture>& pictures, int maxTextureSide) {
    Arrangement result;
    std::vector<const AtlasPicture*> different; // the pictures without duplicates; the picture with index i belongs to cell i
    for (const AtlasPicture& picture : pictures) {
        // Look for an earlier picture with the same pixels. If there is none, `same` is the end of the list.
        const auto same = std::find_if(different.begin(), different.end(),
                                       [&](const AtlasPicture* other) { return picture.hasSamePixels(*other); });

        // Store the index of the picture's cell. For a new picture, this is the index of the cell that is added below.
        result.cellOf.push_back(std::size_t(same - different.begin()));
        if (same != different.end()) continue;

        // The picture is new, so add a cell for it.
        different.push_back(&picture);
        result.cells.push_back(picture.cell());
    }

    // Choose the positions of all cells, and the size of the texture.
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

// An atlas is a texture that consists of regions. Returns the regions of one drawing: a single region, or one region for each
// frame of its animation.
std::vector<AtlasSource::Region> AtlasSource::regionsOf(const std::shared_ptr<const Drawing>& drawing, const std::string& name,
                                                        double density) {
    // A drawing is animated if there is a file NAME.clip.json beside it. If not, it has a single region.
    const Region still{.name = name, .drawing = drawing, .pixelDensity = density};
    const fs::path clipFile = fs::path(drawing->file()).replace_extension(".clip.json");
    const bool isAnimated = fs::exists(clipFile);
    if (!isAnimated) return {still};

    // Add a region for each frame. For example, the frames of "wing" are called "wing0001", "wing0002" and so on.
    const auto clip = std::make_shared<const Clip>(clipFile, *drawing);
    std::vector<Region> regions;
    if (clip->needsStillPicture()) regions.push_back(still); // the game also shows the drawing without its animation
    for (int frame = 0; frame < clip->frameCount(); ++frame)
        regions.push_back({fmt::format("{}{:04}", name, frame + 1), drawing, clip, frame, density});
    return regions;
}

// Reads all drawings in the folder, and finds out which regions the atlas will contain. A region is one picture on the texture of
// the atlas. An atlas without any region gets the drawing `placeholder`.
AtlasSource::AtlasSource(const fs::path& folder, const std::vector<const FontRecipe*>& fonts, const fs::path& placeholder)
    : name_(folder.filename().string()), fonts_(fonts) {
    // Read the settings of the atlas.
    const Settings settings(folder / "atlas.json");
    maxTextureSide_ = settings.maxTextureSide;

    // Read the drawings on all processor cores at the same time. Each drawing stores its regions in its own list.
    const std::vector<fs::path> files = filesBelow(folder, ".svg");
    std::vector<std::vector<Region>> regionsByFile(files.size());
    runInParallel(files.size(), [&](std::size_t i) {
        const auto drawing = std::make_shared<const Drawing>(files[i]); // throws a Fault if the drawing is invalid
        const fs::path path = files[i].lexically_relative(folder).replace_extension();
        const bool isOnlyPartOfOthers = settings.skipped.contains(path.string()); // other drawings include this drawing
        if (isOnlyPartOfOthers) return;
        const std::string name = regionName(path);
        regionsByFile[i] = regionsOf(drawing, name, settings.pixelDensity(name));
    });

    // Join these lists.
    for (std::vector<Region>& regions : regionsByFile) std::move(regions.begin(), regions.end(), std::back_inserter(regions_));

    checkThatAnimationsHaveDrawings(folder); // throws a Fault if a drawing is missing

    // If the atlas would be empty, add the placeholder.
    const bool isEmpty = regions_.empty() && fonts_.empty();
    if (isEmpty) regions_.push_back({.name = name_, .drawing = std::make_shared<const Drawing>(placeholder)});
}

AtlasPicture AtlasSource::drawRegion(const Region& region, double pixelsPerUnit) {
    const Drawing& drawing = *region.drawing;
    AtlasPicture picture(region.name,
                         region.animation ? drawing.render(pixelsPerUnit, *region.animation, region.frameIndex)
                                          : drawing.render(pixelsPerUnit),
                         drawing.width() * pixelsPerUnit, drawing.height() * pixelsPerUnit);
    picture.trim(); // removes the transparent borders
    return picture;
}

// Draws all regions of the atlas.
// - scale: the usual number of pixels per game unit
// - shrinkFactor: 1, or less than 1 if the regions would otherwise not fit on the texture
std::vector<AtlasPicture> AtlasSource::drawRegions(double scale, double shrinkFactor) const {
    // Draw the regions on all processor cores at the same time.
    std::vector<std::optional<AtlasPicture>> drawn(regions_.size());
    runInParallel(regions_.size(), [&](std::size_t i) {
        // A region with the density 2 has twice as many pixels per game unit as usual, so it looks sharper.
        const double density = regions_[i].pixelDensity * shrinkFactor;
        const double pixelsPerUnit = scale * density;
        drawn[i] = drawRegion(regions_[i], pixelsPerUnit);
        drawn[i]->setPixelDensity(density); // the game needs the density to show the region in its normal size
    });

    // Each drawing must be visible in at least one region. An animated drawing has one region for each frame, and some of these
    // frames may be empty.
    std::set<const Drawing*> visibleDrawings;
    for (std::size_t i = 0; i < drawn.size(); ++i)
        if (!drawn[i]->empty()) visibleDrawings.insert(regions_[i].drawing.get());
    for (const Region& region : regions_)
        if (!visibleDrawings.contains(region.drawing.get()))
            throw Fault(fmt::format("{}: the drawing is empty", region.drawing->file().string()));

    // All regions are drawn now, so return them without std::optional.
    std::vector<AtlasPicture> pictures;
    for (auto& picture : drawn) pictures.push_back(std::move(*picture));
    return pictures;
}

// Draws everything that belongs on the texture of the atlas: the regions, and one picture with the letters of each bitmap font.
// - scale: the usual number of pixels per game unit
// - shrinkFactor: 1, or less than 1 if the pictures would otherwise not fit on the texture; only the regions become smaller
std::vector<AtlasPicture> AtlasSource::drawPictures(double scale, double shrinkFactor) const {
    std::vector<AtlasPicture> pictures = drawRegions(scale, shrinkFactor);

    // The pictures of fonts always keep their size, because the font's descriptor contains the position of each letter.
    for (const FontRecipe* font : fonts_) {
        const rt::Bitmap letters = font->draw(scale).picture;
        pictures.emplace_back(font->name(), letters, letters.width(), letters.height());
    }
    return pictures;
}

// Draws the atlas: a texture with many pictures, and an XML text that names the place of each picture. `scale` is the number of
// pixels per game unit.
AtlasSource::DrawnAtlas AtlasSource::draw(double scale) const {
    // Draw the pictures, and find a place for each of them on the texture.
    DrawnAtlas made;
    std::vector<AtlasPicture> pictures = drawPictures(scale, made.shrinkFactor);
    Arrangement arrangement = arrange(pictures, maxTextureSide_);

    // If the pictures do not fit, draw them again a little smaller, until they fit.
    while (!arrangement.fits()) {
        made.shrinkFactor *= 0.95;
        constexpr double least = 0.1; // without this limit, the loop might never end, because the letters of fonts do not shrink
        if (made.shrinkFactor < least)
            throw Fault(fmt::format("{}: the pictures do not fit on a texture with {} pixels per side", name_, maxTextureSide_));
        pictures = drawPictures(scale, made.shrinkFactor);
        arrangement = arrange(pictures, maxTextureSide_);
    }

    // Copy each picture to its place on the texture, and add a line for it to the XML text.
    rt::Bitmap texture(arrangement.sheet.width, arrangement.sheet.height);
    made.descriptor = "<atlas>\n";
    for (std::size_t i = 0; i < pictures.size(); ++i) {
        const AtlasCell& cell = arrangement.cells[arrangement.cellOf[i]]; // identical pictures have the same cell
        pictures[i].copyTo(texture, cell);
        made.descriptor += pictures[i].regionXml(cell);
    }
    made.descriptor += "</atlas>\n";

    // Compress the texture into the format that the game loads.
    made.texture = compress(texture);
    return made;
}

} // namespace assetc
