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

// Deletes the copies of layouts and drawings that an earlier build has made, except for `neededCopies`.
void deleteOldCopies(const fs::path& programFolder, const std::set<fs::path>& neededCopies) {
    for (const char* folder : {"layouts", "parts", "atlases"})
        for (const fs::path& copy : filesBelow(programFolder / folder))
            if (!neededCopies.contains(copy)) fs::remove(copy);
}

} // namespace

// Copies all layouts, all drawings to which they link, all drawings to which these drawings link, and so on. A faulty drawing
// does not stop the others: at the end, throws one Fault with all messages.
void copyLayouts(const fs::path& art, const fs::path& programFolder) {
    std::vector<fs::path> remaining = filesBelow(art / "layouts", ".svg"); // drawings that must still be copied
    std::set<fs::path> found(remaining.begin(), remaining.end());          // prevents copying a drawing twice
    std::set<fs::path> copies;
    std::vector<std::string> faults;
    while (!remaining.empty()) {
        const fs::path file = remaining.back();
        remaining.pop_back();
        const fs::path copy = programFolder / file.lexically_relative(art);
        copies.insert(copy);
        const std::string source = readFile(file);
        pugi::xml_document drawing;
        try {
            readDrawing(file, source, drawing);
            if (!hasContent(copy, source)) checkDrawing(file, source); // slow, so check only drawings that have changed
        } catch (const Fault& fault) {
            faults.push_back(fault.what());
            continue;
        }
        for (const fs::path& linked : findLinkedDrawings(file, source, drawing)) {
            const bool isNew = found.insert(linked).second;
            if (isNew) remaining.push_back(linked);
        }
        writeIfChanged(copy, source);
    }
    deleteOldCopies(programFolder, copies);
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
