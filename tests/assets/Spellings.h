#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace hollyfen {

using Names = std::set<std::string, std::less<>>;

std::string textOf(const std::filesystem::path& file);
// Returns the files below a project folder, relative to it and without their ending: "stars/starYellow".
Names filesIn(const std::string& folder, const std::string& ending);

// Collects all names that appear in the game's code, data and art.
struct Spellings {
    Spellings();

    std::multiset<std::string, std::less<>> literals; // string literals in the code
    Names ofData;                                     // strings in the data, the armatures and the layouts' attributes
    Names labels;                                     // names of layout children
    Names linked;                                     // drawings that other drawings link: paths below art/, without the ending
    Names textKeys;                                   // literals passed to functions that get a text, and literals marked `_text`
    Names textStems, stems;                           // beginnings of composed names: "icon_" + name, "Crystal_{}_idle"
    std::vector<std::pair<std::string, std::string>> pictures; // constant of an atlas, name of a picture in it
    std::map<std::string, int> identifiers;                    // number of occurrences in the code

    bool has(std::string_view name) const { return literals.contains(name) || ofData.contains(name); }
    // true if `name` is one of these stems followed by numbers and known names
    bool composes(const Names& from, const std::string& name) const;

private:
    bool goesOn(std::string_view rest, int pieces) const;
    void readCode(const std::string& code);
};

} // namespace hollyfen
