#include "ContactSheet.h"
#include "LayoutFiles.h"
#include "PackProject.h"

#include <cstdio>

namespace {

constexpr const char* usage =
    "assetc pack PROJECT BIN WORK     builds the game's assets from the art that has changed\n"
    "assetc sheet FOLDER [OUT.png]    shows all drawings or layouts of a folder on one sheet (default: sheet.png);\n"
    "                                 further sheets are called OUT.2.png, OUT.3.png and so on\n"
    "assetc map ART OUT.png           shows the whole map, one location above the other\n"
    "assetc page LAYOUT.svg OUT.svg   combines a layout and all linked drawings into one file for a browser\n";

void writeSheets(const std::filesystem::path& folder, const std::filesystem::path& first) {
    int number = 0;
    for (const rt::Bitmap& sheet : assetc::contactSheets(folder)) {
        std::filesystem::path file = first;
        if (++number > 1) file.replace_extension(std::to_string(number) + first.extension().string());
        assetc::writeFile(file, sheet.png());
        std::puts(file.c_str());
    }
}

bool run(const std::vector<std::string>& words) {
    const std::string command = words.empty() ? "" : words[0];
    if (command == "pack" && words.size() == 4) {
        assetc::packProject(words[1], words[2], words[3]);
    } else if (command == "sheet" && (words.size() == 2 || words.size() == 3)) {
        writeSheets(words[1], words.size() == 3 ? words[2] : "sheet.png");
    } else if (command == "map" && words.size() == 3) {
        assetc::writeFile(words[2], assetc::mapSheet(words[1]).png());
    } else if (command == "page" && words.size() == 3) {
        assetc::writeFile(words[2], assetc::openLayout(words[1])->svg(0));
    } else {
        return false;
    }
    return true;
}

} // namespace

int main(int count, char** arguments) {
    try {
        if (run({arguments + 1, arguments + count})) return 0;
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
    std::fputs(usage, stderr);
    return 2;
}
