#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace hollyfen {

using Names = std::set<std::string, std::less<>>;

std::string textOf(const std::filesystem::path& file);
// Without their ending, from that folder of the project on: "stars/starYellow".
Names filesIn(const std::string& folder, const std::string& ending);

// All names that the game's code, data and art spell out, read from the files.
struct Spellings {
    Spellings();

    std::multiset<std::string, std::less<>> literals; // the code's texts in quotes
    Names ofData;                                     // those of the data, the armatures and the attributes of layouts
    Names labels;                                     // of the children of layouts
    Names linked;                                     // drawings that others link, from "art/" on and without their ending
    Names textKeys;         // literals within the first argument of a call for a text, and those marked `_text`
    Names textStems, stems; // literals that the code goes on with: "icon_" + name, "Crystal_{}_idle"
    std::vector<std::pair<std::string, std::string>> pictures; // the constant of an atlas, and the literal that follows it
    std::map<std::string, int> identifiers;                    // how often each stands in the code

    bool has(std::string_view name) const { return literals.contains(name) || ofData.contains(name); }
    // One of these stems begins it, and goes on with numbers and names that are spelled out.
    bool composes(const Names& from, const std::string& name) const;

private:
    bool goesOn(std::string_view rest, int pieces) const;
    void readCode(const std::string& code);
};

} // namespace hollyfen
