#include "Project.h"

#include "data/Xml.h"
#include "lang/LangManager.h"
#include "modules/MSound.h"

#include <fstream>
#include <gtest/gtest.h>
#include <regex>
#include <set>

namespace {

namespace fs = std::filesystem;

std::string textOf(const fs::path& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::string sources() {
    std::string all;
    for (const auto& file : fs::recursive_directory_iterator(PROJECT_FOLDER + "/src"))
        if (const auto ending = file.path().extension(); ending == ".cpp" || ending == ".h") all += textOf(file.path());
    return all;
}

std::set<std::string> allMatches(const std::string& text, const std::regex& pattern) {
    std::set<std::string> found;
    for (std::sregex_iterator it(text.begin(), text.end(), pattern), end; it != end; ++it) found.insert((*it)[1]);
    return found;
}

} // namespace

TEST(Names, EveryTextThatTheCodeNamesExistsInAllLanguages) {
    const std::string code = sources();
    auto named = allMatches(code, std::regex(R"re("(duration_\w+)")re"));
    named.insert(hollyfen::LangManager::QUEST_COMPLETE_TAGS.begin(), hollyfen::LangManager::QUEST_COMPLETE_TAGS.end());
    const std::string call = R"re(LangManager::(?:get|getText|getSexText)\(\s*")re";
    named.merge(allMatches(code, std::regex(call + R"re((\w+)"\s*[,)])re")));
    const auto begun = allMatches(code, std::regex(call + R"re((\w+)"\s*\+)re"));
    for (const char* language : {"ru", "en", "de", "es", "it", "fr", "pt"}) {
        const auto file = rt::xml::parse(textOf(PROJECT_FOLDER + "/data/lang/" + language + ".xml"));
        ASSERT_TRUE(file) << language;
        std::set<std::string> keys;
        for (const auto& element : file->children)
            if (!element.text.empty()) keys.insert(element.name);
        for (const std::string& key : named) EXPECT_TRUE(keys.contains(key)) << language << " lacks " << key;
        for (const std::string& start : begun) {
            const auto next = keys.lower_bound(start);
            EXPECT_TRUE(next != keys.end() && next->starts_with(start)) << language << " lacks all " << start;
        }
    }
}

TEST(Names, EverySoundHasAnIdAndAFile) {
    std::string scores;
    for (const auto& file : fs::recursive_directory_iterator(PROJECT_FOLDER + "/art/sound"))
        if (file.path().extension() == ".txt") scores += textOf(file.path());
    const auto made = allMatches(scores, std::regex(R"((?:^|\n)sound (\w+))"));
    const auto& files = hollyfen::MSound::filesDictionary();
    for (const auto& [id, file] : files) EXPECT_TRUE(made.contains(file)) << id << " is to be " << file;

    const std::set<std::string> silent{hollyfen::MSound::INGREDIENT, hollyfen::MSound::ZOOM_IN};
    for (const std::string& id : allMatches(textOf(PROJECT_FOLDER + "/src/modules/MSound.h"), std::regex(R"re(= "(\w+)";)re"))) {
        const bool known = made.contains(id) || std::any_of(files.begin(), files.end(),
                                                            [&](const auto& entry) { return entry.first.starts_with(id); });
        EXPECT_NE(known, silent.contains(id)) << id;
    }
}
