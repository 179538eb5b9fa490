#include "LayoutFiles.h"

#include "Drawing.h"

#include <fmt/ranges.h>
#include <pugixml.hpp>
#include <set>

namespace assetc {

namespace {

// Returns all existing drawings to which this drawing links. Prints a warning for each missing drawing. This is no error, because
// the game still works if a picture is missing on a screen.
std::vector<fs::path> findLinkedDrawings(const fs::path& file, const std::string& source, const pugi::xml_document& drawing) {
    std::vector<fs::path> found;
    for (const auto& match : drawing.select_nodes("//image")) {
        const pugi::xml_node image = match.node();
        const std::string link = image.attribute(image.attribute("href") ? "href" : "xlink:href").value();
        const fs::path linked = (file.parent_path() / link).lexically_normal();
        if (fs::is_regular_file(linked))
            found.push_back(linked);
        else
            fmt::print(stderr, "warning: {}: there is no drawing \"{}\"\n", fileAndLineOf(file, source, image.offset_debug()),
                       link);
    }
    return found;
}

} // namespace

void copyLayouts(const fs::path& art, const fs::path& programFolder) {
    std::vector<fs::path> remaining = filesBelow(art / "layouts", ".svg");
    std::set<fs::path> wanted(remaining.begin(), remaining.end()); // all files that must be in `programFolder` at the end
    std::vector<std::string> faults;
    while (!remaining.empty()) {
        const fs::path file = remaining.back();
        remaining.pop_back();
        const std::string source = readFile(file);
        pugi::xml_document drawing;
        const fs::path copy = programFolder / file.lexically_relative(art);
        try {
            readDrawing(file, source, drawing);
            if (!hasContent(copy, source)) checkDrawing(file, source); // slow, so check only drawings that have changed
        } catch (const Fault& fault) {
            faults.push_back(fault.what());
            continue;
        }
        for (const fs::path& linked : findLinkedDrawings(file, source, drawing)) {
            const bool isNew = wanted.insert(linked).second;
            if (isNew) remaining.push_back(linked);
        }
        writeIfChanged(copy, source);
    }
    for (const char* folder : {"layouts", "parts", "atlases"})
        for (const fs::path& old : filesBelow(programFolder / folder))
            if (!wanted.contains(art / old.lexically_relative(programFolder))) fs::remove(old);
    if (!faults.empty()) throw Fault(fmt::format("{}", fmt::join(faults, "\n")));
}

void drawSlowLayoutPictures(const fs::path& programFolder, bool anew) {
    rt::setLayoutFolder((programFolder / "layouts").string());
    if (const int drawn = rt::prerenderSlowParts(anew)) fmt::print("{} pictures for layouts\n", drawn);
}

rt::LayoutPtr openLayout(const fs::path& file) {
    const fs::path whole = fs::absolute(file).lexically_normal();
    fs::path folder = whole.parent_path(); // "layouts", or a package folder such as "layouts/ui"
    if (folder.filename() != "layouts") folder = folder.parent_path();
    static fs::path openedFolder; // setLayoutFolder() clears the cache of layouts, so call it only if the folder has changed
    if (openedFolder != folder) {
        openedFolder = folder;
        rt::setLayoutFolder(folder.string());
    }

    // The name of a layout in a package is, for example, "ui::Button" for the file "ui/Button.svg".
    std::string name = whole.lexically_relative(folder).replace_extension().string();
    if (const auto slash = name.find('/'); slash != std::string::npos) name.replace(slash, 1, "::");
    if (rt::LayoutPtr layout = rt::loadLayout(name)) return layout;
    throw Fault(fmt::format("{}: this layout cannot be read", file.string()));
}

} // namespace assetc
