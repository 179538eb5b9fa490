#include "AtlasSource.h"

#include "Compress.h"
#include "Packing.h"
#include "data/Json.h"
#include "data/Xml.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <map>
#include <optional>
#include <set>

namespace assetc {

namespace {

constexpr int margin = 1; // around each region, filled with its own edge: smoothing looks that far

struct Settings {
    int largest = 2048;
    std::vector<std::pair<std::string, double>> densities; // by region name or its beginning
    std::set<std::string> skipped;

    explicit Settings(const fs::path& file) {
        if (!fs::exists(file)) return;
        std::string error;
        const std::optional<rt::Value> settings = rt::json::parse(readFile(file), &error);
        if (!settings) throw Fault(fmt::format("{}: {}", file.string(), error));
        largest = (*settings)["max"].integer(largest);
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

} // namespace

AtlasSource::AtlasSource(const fs::path& folder, const std::vector<const FontRecipe*>& fonts, const fs::path& missing)
    : name_(folder.filename().string()), fonts_(fonts) {
    const Settings settings(folder / "atlas.json");
    largest_ = settings.largest;
    const std::vector<fs::path> files = filesBelow(folder, ".svg");
    std::vector<std::vector<Region>> found(files.size());
    inParallel(files.size(), [&](std::size_t i) {
        fs::path name = files[i].lexically_relative(folder).replace_extension();
        if (settings.skipped.contains(name.string())) return;
        if (name.filename() == "_") name.replace_filename(""); // frames that bear only their number
        const auto drawing = std::make_shared<const Drawing>(files[i]);
        const fs::path keys = fs::path(files[i]).replace_extension(".clip.json");
        const auto clip = fs::exists(keys) ? std::make_shared<const Clip>(keys, *drawing) : nullptr;
        const double density = settings.density(name.string());
        if (!clip || clip->still()) found[i].push_back({name.string(), drawing, nullptr, 0, density});
        for (int frame = 0; clip && frame < clip->frames(); ++frame)
            found[i].push_back({fmt::format("{}{:04}", name.string(), frame + 1), drawing, clip, frame, density});
    });
    for (std::vector<Region>& regions : found) std::move(regions.begin(), regions.end(), std::back_inserter(regions_));
    if (regions_.empty() && fonts_.empty()) regions_.push_back({name_, std::make_shared<const Drawing>(missing), nullptr, 0, 1});
}

// A region's pixels without the transparent borders, and the frame in which they stand; all in pixels.
struct AtlasSource::Picture {
    std::string name;
    rt::Bitmap pixels;
    double left = 0, top = 0, frameWidth = 0, frameHeight = 0;
    double density = 1;

    void trim() {
        constexpr std::uint32_t invisible = 2; // blurs fade out over many pixels that nobody can see
        int x1 = pixels.width(), y1 = pixels.height(), x2 = 0, y2 = 0;
        for (int y = 0; y < pixels.height(); ++y)
            for (int x = 0; x < pixels.width(); ++x)
                if (pixels.pixels()[y * pixels.width() + x] >> 24 > invisible)
                    x1 = std::min(x1, x), y1 = std::min(y1, y), x2 = std::max(x2, x + 1), y2 = std::max(y2, y + 1);
        if (x2 == 0) x1 = y1 = 0, x2 = y2 = 1; // an empty frame of a clip
        // One transparent pixel stays, so that smoothed edges do not end abruptly.
        x1 = std::max(0, x1 - 1), y1 = std::max(0, y1 - 1), x2 = std::min(pixels.width(), x2 + 1),
        y2 = std::min(pixels.height(), y2 + 1);
        rt::Bitmap kept(x2 - x1, y2 - y1);
        for (int y = y1; y < y2; ++y)
            std::copy_n(pixels.pixels() + y * pixels.width() + x1, x2 - x1, kept.pixels() + (y - y1) * (x2 - x1));
        pixels = std::move(kept);
        left = x1, top = y1;
    }

    bool looksLike(const Picture& other) const {
        return pixels.width() == other.pixels.width() && pixels.height() == other.pixels.height() &&
               std::equal(pixels.pixels(), pixels.pixels() + std::ptrdiff_t(pixels.width()) * pixels.height(),
                          other.pixels.pixels());
    }

    void copyTo(rt::Bitmap& sheet, const Cell& cell) const {
        for (int y = 0; y < cell.height; ++y)
            for (int x = 0; x < cell.width; ++x) {
                const int fromX = std::clamp(x - margin, 0, pixels.width() - 1),
                          fromY = std::clamp(y - margin, 0, pixels.height() - 1);
                sheet.pixels()[(cell.y + y) * sheet.width() + cell.x + x] = pixels.pixels()[fromY * pixels.width() + fromX];
            }
    }

    std::string describe(const Cell& cell) const {
        std::string text = fmt::format("<region name=\"{}\" x=\"{}\" y=\"{}\" width=\"{}\" height=\"{}\"", rt::xml::escape(name),
                                       cell.x + margin, cell.y + margin, pixels.width(), pixels.height());
        if (frameWidth != pixels.width() || frameHeight != pixels.height())
            text += fmt::format(" frameX=\"{}\" frameY=\"{}\" frameWidth=\"{:g}\" frameHeight=\"{:g}\"", -left, -top, frameWidth,
                                frameHeight);
        if (density != 1) text += fmt::format(" density=\"{:g}\"", density);
        return text + "/>\n";
    }
};

std::vector<AtlasSource::Picture> AtlasSource::drawPictures(double scale, double shrunk) const {
    std::vector<std::optional<Picture>> drawn(regions_.size());
    inParallel(regions_.size(), [&](std::size_t i) {
        const Region& region = regions_[i];
        const double density = region.density * shrunk, pixels = density * scale;
        Picture picture{region.name, region.clip ? region.drawing->render(pixels, *region.clip, region.frame)
                                                 : region.drawing->render(pixels)};
        picture.frameWidth = region.drawing->width() * pixels, picture.frameHeight = region.drawing->height() * pixels;
        picture.density = density;
        picture.trim();
        drawn[i] = std::move(picture);
    });
    std::vector<Picture> pictures;
    for (auto& picture : drawn) pictures.push_back(std::move(*picture));
    for (const FontRecipe* font : fonts_) {
        Picture letters{font->name(), font->draw(scale).letters};
        letters.frameWidth = letters.pixels.width(), letters.frameHeight = letters.pixels.height();
        pictures.push_back(std::move(letters));
    }
    return pictures;
}

AtlasSource::Made AtlasSource::draw(double scale) const {
    Made made;
    std::vector<Picture> pictures;
    std::vector<std::size_t> cellOf; // clips rest: equal frames share their pixels
    std::vector<Cell> cells;
    Sheet sheet;
    while (!sheet.width) {
        pictures = drawPictures(scale, made.shrunk);
        cells.clear(), cellOf.clear();
        std::vector<std::size_t> owner;
        for (std::size_t i = 0; i < pictures.size(); ++i) {
            const auto twin = std::find_if(owner.begin(), owner.end(),
                                           [&](std::size_t other) { return pictures[i].looksLike(pictures[other]); });
            cellOf.push_back(std::size_t(twin - owner.begin()));
            if (twin != owner.end()) continue;
            owner.push_back(i);
            cells.push_back({pictures[i].pixels.width() + 2 * margin, pictures[i].pixels.height() + 2 * margin});
        }
        sheet = arrange(cells, largest_);
        if (!sheet.width) made.shrunk *= 0.95;
    }

    rt::Bitmap texture(sheet.width, sheet.height);
    made.descriptor = "<atlas>\n";
    for (std::size_t i = 0; i < pictures.size(); ++i) {
        pictures[i].copyTo(texture, cells[cellOf[i]]);
        made.descriptor += pictures[i].describe(cells[cellOf[i]]);
    }
    made.descriptor += "</atlas>\n";
    made.texture = compress(texture);
    made.width = sheet.width, made.height = sheet.height;
    return made;
}

} // namespace assetc
