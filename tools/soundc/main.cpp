#include "Build.h"
#include "Check.h"

#include <cstdio>
#include <exception>

// This program converts the texts in art/sound into the MP3 files of the game. It can also check these files. The usage text
// below explains the arguments.
int main(int argc, char** argv) {
    const std::vector<std::string> words(argv + 1, argv + argc);
    try {
        // Check the MP3 files.
        if (words.size() >= 2 && words[0] == "check") return checkSounds(words[1], {words.begin() + 2, words.end()}) ? 0 : 1;

        // Create the MP3 files of all sounds that have changed.
        if (words.size() == 2) return buildSounds(words[0], words[1]) ? 0 : 1;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "soundc: %s\n", error.what());
        return 1;
    }

    // The arguments are wrong, so explain how to use the program.
    std::fprintf(stderr, "soundc SOURCE_DIR OUT_DIR       creates an MP3 file for each sound whose text has changed\n"
                         "soundc check OUT_DIR [NAME...]  measures all MP3 files; fails if a sound is silent or clipped, starts\n"
                         "                                late or ends with silence, or if a sound called NAME is missing\n");
    return 2;
}
