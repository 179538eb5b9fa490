#include "LayoutFiles.h"

#include "Drawing.h"

#include <fmt/ranges.h>
#include <pugixml.hpp>
#include <set>

namespace assetc {

namespace {

// Returns all existing drawings to which a drawing links. Prints a warning for each missing drawing. This is no error, because
// the game still works if a picture is missing on a screen. `source` is the text of `file`, and `drawing` is the parsed text.
std::vector<fs::path> findLinkedDrawings(const fs::path& file, const std::string& source, const pugi::xml_document& drawing) {
    std::vector<fs::path> found;
    // An element "image" shows another drawing. The link to this drawing is in the attribute `href` or `xlink:href`.
    for (const auto& match : drawing.select_nodes("//image")) {
        const pugi::xml_node image = match.node();
        const std::string link = image.attribute(image.attribute("href") ? "href" : "xlink:href").value();
        const fs::path linked = (file.parent_path() / link).lexically_normal(); // the link is relative to the folder of `file`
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

// Copies all layouts to the folder from which the game loads them. A layout is an SVG drawing that describes a screen or a dialog
// of the game. Also copies all drawings to which the layouts link. If some files contain mistakes, copies the other files first.
// Then throws one Fault with all messages.
void copyLayouts(const fs::path& art, const fs::path& programFolder) {
    std::vector<fs::path> remaining = filesBelow(art / "layouts", ".svg"); // drawings that must still be copied
    std::set<fs::path> found(remaining.begin(), remaining.end());          // prevents copying a drawing twice
    std::set<fs::path> copies;                                             // files that deleteOldCopies() must keep
    std::vector<std::string> faults;

    // Copy one file after the other. If a file links to more files, they are added to `remaining`.
    while (!remaining.empty()) {
        const fs::path file = remaining.back();
        remaining.pop_back();
        const fs::path copy = programFolder / file.lexically_relative(art);
        copies.insert(copy);

        // Read the drawing. If it contains a mistake, remember the message, and go on with the next file.
        const std::string source = readFile(file);
        pugi::xml_document drawing;
        try {
            readDrawing(file, source, drawing);
            if (!hasContent(copy, source))
                throwIfDrawingIsInvalid(file, source); // slow, so check only drawings that have changed
        } catch (const Fault& fault) {
            faults.push_back(fault.what());
            continue;
        }

        // Find the drawings to which this drawing links, so that they are copied too.
        for (const fs::path& linked : findLinkedDrawings(file, source, drawing)) {
            const bool isNew = found.insert(linked).second;
            if (isNew) remaining.push_back(linked);
        }
        writeIfChanged(copy, source);
    }

    // Delete the files of an earlier build that are no longer needed.
    deleteOldCopies(programFolder, copies);
    if (!faults.empty()) throw Fault(fmt::format("{}", fmt::join(faults, "\n")));
}

void drawSlowPartsOfLayouts(const fs::path& programFolder, bool anew) {
    rt::setLayoutFolder((programFolder / "layouts").string());
    if (const int drawn = rt::prerenderSlowParts(anew)) fmt::print("{} pictures for layouts\n", drawn);
}

// Loads a layout from its file. A layout is an SVG drawing that describes a screen or a dialog of the game. Throws a Fault if the
// layout cannot be read.
rt::LayoutPtr openLayout(const fs::path& file) {
    // Find the folder "layouts" that contains the file. The file can also be in a subfolder, such as "layouts/ui".
    const fs::path whole = fs::absolute(file).lexically_normal();
    fs::path folder = whole.parent_path();
    if (folder.filename() != "layouts") folder = folder.parent_path();

    // Tell the runtime where the layouts are. Do this only if the folder has changed, because setLayoutFolder() clears the cache
    // of layouts.
    static fs::path openedFolder;
    if (openedFolder != folder) {
        openedFolder = folder;
        rt::setLayoutFolder(folder.string());
    }

    // Load the layout by its name. For example, the layout in the file "ui/Button.svg" has the name "ui::Button".
    std::string name = whole.lexically_relative(folder).replace_extension().string();
    if (const auto slash = name.find('/'); slash != std::string::npos) name.replace(slash, 1, "::");
    if (rt::LayoutPtr layout = rt::loadLayout(name)) return layout;
    throw Fault(fmt::format("{}: this layout cannot be read", file.string()));
}

} // namespace assetc
