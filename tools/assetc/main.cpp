#include "Project.h"

#include <cstdio>

int main(int count, char** arguments) {
    const std::vector<std::string> words(arguments + 1, arguments + count);
    try {
        if (words.size() == 4 && words[0] == "pack") {
            assetc::packProject(words[1], words[2], words[3]);
            return 0;
        }
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
    std::fprintf(stderr, "assetc pack PROJECT BIN WORK   makes what the game loads, as far as the art has changed\n");
    return 2;
}
