#include "runtime/data/Log.h"
#include "runtime/data/Xml.h"
#include "runtime/gpu/Texture.h"

namespace rt {

// An atlas is a large texture that contains many small pictures, called regions. `descriptorXml` lists the names and places of
// these regions. If it is empty, the atlas has no regions yet.
Atlas::Atlas(std::string name, TexturePtr texture, std::string_view descriptorXml)
    : name_(std::move(name)), texture_(std::move(texture)) {
    if (descriptorXml.empty()) return;
    std::string error;
    const std::optional<xml::Element> root = xml::parse(descriptorXml, &error);
    if (!root) {
        log::error("Atlas {}: damaged descriptor: {}", name_, error);
        return;
    }

    // Add each region to the atlas. The descriptor contains pixels, but add() needs logical units.
    const double unitsPerPixel = texture_ ? 1 / texture_->scale() : 1;
    for (const xml::Element& region : root->children) {
        const auto length = [&](const char* attribute) { return region.number(attribute) * unitsPerPixel; };
        // `area` is the region's place in the texture. `frame` is the picture's original size. It is empty, unless the picture's
        // transparent margins were cut off.
        const Rect area{length("x"), length("y"), length("width"), length("height")};
        const Rect frame{length("frameX"), length("frameY"), length("frameWidth"), length("frameHeight")};
        const double density = region.number("density", 1); // with 2, the picture is shown in half the size, so it looks sharper
        add(region.attribute("name"), area, frame, density);
    }
}

Atlas::Atlas(std::string name, TexturePtr texture, std::vector<std::pair<std::string, Rect>> regions)
    : name_(std::move(name)), texture_(std::move(texture)) {
    for (auto& [region, area] : regions) add(std::move(region), area);
}

void Atlas::add(std::string region, const Rect& area, const Rect& frame, double density) {
    if (!(density > 0)) density = 1; // the descriptor is damaged
    regions_[std::move(region)] =
        frame.empty() ? Texture::region(texture_, area, density) : Texture::trimmedRegion(texture_, area, frame, density);
}

bool Atlas::has(std::string_view region) const { return regions_.contains(region); }

TexturePtr Atlas::find(std::string_view region) const {
    const auto found = regions_.find(region);
    if (found != regions_.end()) return found->second;
    log::warn("Atlas {}: no region \"{}\"", name_, region);
    return {};
}

std::vector<TexturePtr> Atlas::findAll(std::string_view prefix) const {
    std::vector<TexturePtr> found;
    for (auto it = regions_.lower_bound(prefix); it != regions_.end() && it->first.starts_with(prefix); ++it)
        found.push_back(it->second);
    if (found.empty()) log::warn("Atlas {}: no region begins with \"{}\"", name_, prefix);
    return found;
}

std::vector<std::string> Atlas::regionNames(std::string_view prefix) const {
    std::vector<std::string> found;
    for (auto it = regions_.lower_bound(prefix); it != regions_.end() && it->first.starts_with(prefix); ++it)
        found.push_back(it->first);
    return found;
}

} // namespace rt
