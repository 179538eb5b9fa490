#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace hollyfen {

using Names = std::set<std::string, std::less<>>;

std::string readFile(const std::filesystem::path& file);
// Returns the relative paths of all files that end in `ending`. The paths do not contain the ending, for example
// "stars/starYellow".
Names filesIn(const std::string& folder, const std::string& ending);

// Collects the names of texts, sounds and pictures that the game's code, data and drawings mention. Tests compare these names
// with the existing files.
struct ReferencedNames {
    ReferencedNames();

    std::multiset<std::string, std::less<>> literals; // all string literals in the code
    // All strings in the JSON files of the game data and of the skeletal animations, and the texture names in the SVG drawings.
    Names dataNames;
    Names elementNames;   // names of the elements in the layouts
    Names linkedDrawings; // drawings that are part of other drawings: paths relative to art/, without ".svg"
    // Keys of translated texts that the code uses: string literals that are passed to LangManager or have the suffix _text, such
    // as "life_sent"_text.
    Names textKeys;
    // Beginnings of names that the game composes, such as "icon_" + name. `textKeyPrefixes` are for keys of texts, `namePrefixes`
    // for all other names.
    Names textKeyPrefixes, namePrefixes;
    // Pictures that the code mentions together with their atlas. Each pair contains the constant for the atlas and the picture's
    // name.
    std::vector<std::pair<std::string, std::string>> atlasPictures;
    std::map<std::string, int> identifiers; // key: an identifier; value: how often it occurs in the code

    bool isKnown(std::string_view name) const { return literals.contains(name) || dataNames.contains(name); }
    // Returns true if `name` consists of a prefix from the set `from`, such as "icon_", followed by numbers or known names. Known
    // names are those that occur in the code or the data.
    bool isComposedName(const Names& from, const std::string& name) const;

private:
    bool consistsOfKnownNames(std::string_view rest, int pieces) const;
    void collectNamesFromCode(const std::string& code);
};

} // namespace hollyfen
