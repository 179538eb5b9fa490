#include "ContactSheet.h"
#include "LayoutFiles.h"
#include "PackProject.h"

#include <cstdio>

namespace {

constexpr const char* usage =
    "assetc pack PROJECT BIN WORK     converts the changed files in PROJECT/art and PROJECT/data into the files that the\n"
    "                                 game loads from the folder BIN; keeps intermediate files in the folder WORK\n"
    "assetc sheet FOLDER [OUT.png]    draws all drawings or layouts of a folder side by side (default: sheet.png);\n"
    "                                 if one picture is not enough, the next ones are called OUT.2.png, OUT.3.png and so on\n"
    "assetc map ART OUT.png           draws the whole map, with location 1 at the bottom; ART is the folder PROJECT/art\n"
    "assetc page LAYOUT.svg OUT.svg   combines a layout with all files that it links, to open it in a browser\n";

// Draws all pictures of a folder side by side, and writes them into a PNG file. If they do not fit into one file, writes several
// files. For example, if `first` is "sheet.png", the next files are "sheet.2.png" and "sheet.3.png".
void writeSheets(const std::filesystem::path& folder, const std::filesystem::path& first) {
    int number = 0;
    for (const rt::Bitmap& sheet : assetc::drawContactSheets(folder)) {
        std::filesystem::path file = first;
        if (++number > 1) file.replace_extension(std::to_string(number) + first.extension().string());
        assetc::writeFile(file, sheet.png());
        std::puts(file.c_str()); // prints the name of the file for the user
    }
}

// Runs the command from the command line. `words`: the command and its arguments, for example "map ART OUT.png". Returns false if
// there is no such command, or if the number of arguments is wrong.
bool runCommand(const std::vector<std::string>& words) {
    const std::string command = words.empty() ? "" : words[0];
    if (command == "pack" && words.size() == 4) {
        // Convert the project's files into the files that the game loads.
        assetc::packProject(words[1], words[2], words[3]);
    } else if (command == "sheet" && (words.size() == 2 || words.size() == 3)) {
        // Draw all pictures of a folder side by side.
        writeSheets(words[1], words.size() == 3 ? words[2] : "sheet.png");
    } else if (command == "map" && words.size() == 3) {
        // Draw the whole map of the game.
        assetc::writeFile(words[2], assetc::drawMapSheet(words[1]).png());
    } else if (command == "page" && words.size() == 3) {
        // Combine a layout with all files that it links.
        assetc::writeFile(words[2], assetc::openLayout(words[1])->svg(0));
    } else {
        return false;
    }
    return true;
}

} // namespace

// This program converts the drawings, fonts and levels of the project into the files that the game loads. Each build runs it. It
// can also draw overviews of the drawings. The text `usage` explains all commands.
int main(int count, char** arguments) {
    // Run the command. If this fails, print the reason.
    try {
        if (runCommand({arguments + 1, arguments + count})) return 0;
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }

    // There is no such command, so explain how to use the program.
    std::fputs(usage, stderr);
    return 2;
}
