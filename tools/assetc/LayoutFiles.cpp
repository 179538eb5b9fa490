#include "LayoutFiles.h"

#include "Drawing.h"

#include <fmt/ranges.h>
#include <pugixml.hpp>
#include <set>

namespace assetc {

void copyLayouts(const fs::path& art, const fs::path& beside) {
    std::vector<fs::path> open = filesBelow(art / "layouts", ".svg");
    std::set<fs::path> copied(open.begin(), open.end());
    std::vector<std::string> faults;
    while (!open.empty()) {
        const fs::path file = open.back();
        open.pop_back();
        const std::string source = readFile(file);
        pugi::xml_document drawing;
        const fs::path copy = beside / file.lexically_relative(art);
        try {
            readDrawing(file, source, drawing);
            if (!hasContent(copy, source)) checkDrawing(file, source);
        } catch (const Fault& fault) {
            faults.push_back(fault.what());
            continue;
        }
        for (const auto& found : drawing.select_nodes("//image")) {
            const pugi::xml_node image = found.node();
            const std::string link = image.attribute(image.attribute("href") ? "href" : "xlink:href").value();
            const fs::path linked = (file.parent_path() / link).lexically_normal();
            // Print only a warning, because the game still works if a picture is missing on a screen.
            if (!fs::is_regular_file(linked))
                fmt::print(stderr, "warning: {}: there is no drawing \"{}\"\n", fileAndLineOf(file, source, image.offset_debug()),
                           link);
            else if (copied.insert(linked).second)
                open.push_back(linked);
        }
        writeIfChanged(copy, source);
    }
    for (const char* folder : {"layouts", "parts", "atlases"})
        for (const fs::path& old : filesBelow(beside / folder))
            if (!copied.contains(art / old.lexically_relative(beside))) fs::remove(old);
    if (!faults.empty()) throw Fault(fmt::format("{}", fmt::join(faults, "\n")));
}

void drawSlowLayoutPictures(const fs::path& beside, bool anew) {
    rt::setLayoutFolder((beside / "layouts").string());
    if (const int drawn = rt::prerenderSlowParts(anew)) fmt::print("{} pictures for layouts\n", drawn);
}

rt::LayoutPtr openLayout(const fs::path& file) {
    const fs::path whole = fs::absolute(file).lexically_normal();
    fs::path folder = whole.parent_path(); // "layouts", or a package folder such as "layouts/ui"
    if (folder.filename() != "layouts") folder = folder.parent_path();
    static fs::path opened; // setLayoutFolder() clears the cache of layouts, so call it only if the folder has changed
    if (opened != folder) rt::setLayoutFolder((opened = folder).string());

    std::string name = whole.lexically_relative(folder).replace_extension().string();
    if (const auto slash = name.find('/'); slash != std::string::npos) name.replace(slash, 1, "::");
    if (rt::LayoutPtr layout = rt::loadLayout(name)) return layout;
    throw Fault(fmt::format("{}: this layout cannot be read", file.string()));
}

} // namespace assetc
