#include "data/EmbeddedData.h"

#include "assets/ReferencedNames.h"
#include "base/lang/LangManager.h"
#include "runtime/data/Xml.h"

#include <map>
#include <regex>
#include <set>

using namespace hollyfen;

namespace {

std::map<std::string, std::string> textsOf(const std::string& language) {
    std::map<std::string, std::string> texts;
    const auto root = rt::xml::parse(embeddedFile("lang/" + language + ".xml"));
    EXPECT_TRUE(root && root->name == "text") << "lang/" << language << ".xml must have the root element <text>";
    if (!root) return texts;
    for (const auto& element : root->children) {
        EXPECT_TRUE(texts.emplace(element.name, element.text).second)
            << "lang/" << language << ".xml contains the text " << element.name << " twice";
    }
    return texts;
}

std::set<std::string> placeholders(const std::string& text) {
    static const std::regex pattern(R"(\{\d+\})");
    std::set<std::string> found;
    for (std::sregex_iterator it(text.begin(), text.end(), pattern), end; it != end; ++it) found.insert(it->str());
    return found;
}

} // namespace

TEST(GameTexts, EveryLanguageHasAllTextsAndPlaceholders) {
    constexpr std::size_t longestSharedPhrase = 30; // in related languages, short texts can be the same
    const auto english = textsOf("en");
    const Names files = filesIn("data/lang", ".xml");
    EXPECT_EQ(files, Names(LangManager::ALL.begin(), LangManager::ALL.end()));
    std::map<std::string, std::string> languageOf; // key: a text; value: the first language with this text
    for (const std::string& language : files) {
        const auto texts = textsOf(language);
        for (const auto& [key, text] : texts) {
            const std::string& first = languageOf.emplace(text, language).first->second;
            ASSERT_TRUE(first == language || text.size() <= longestSharedPhrase)
                << "the text " << key << " is the same in the languages " << language << " and " << first;
        }
        if (language == "en") continue;
        for (const auto& [key, text] : english) {
            const auto translated = texts.find(key);
            ASSERT_NE(translated, texts.end()) << "the text " << key << " is missing in the language " << language;
            EXPECT_FALSE(translated->second.empty()) << "the text " << key << " is empty in the language " << language;
            // A text with a single word can be the same in two languages.
            EXPECT_FALSE(translated->second == text && text.find(' ') != std::string::npos)
                << "the text " << key << " has not been translated to the language " << language;
            EXPECT_EQ(placeholders(translated->second), placeholders(text))
                << "the text " << key << " must have the same placeholders in " << language << " and English";
        }
        EXPECT_EQ(texts.size(), english.size()) << "the language " << language << " has texts that are missing in English";
        // The game shows "duration_day" for 1, 21 and 31 days, because Russian uses the singular there. Other languages need a
        // text that fits all these numbers.
        EXPECT_TRUE(language == "ru" || texts.at("duration_day") == texts.at("duration_days"))
            << "duration_day and duration_days must be the same in the language " << language;
    }
}

TEST(GameTexts, BuiltInGameDataUsesOnlyExistingTexts) {
    const auto texts = textsOf("en");
    std::set<std::string> named;
    const rt::Value boosters = embeddedJson("boosters.json"), packs = embeddedJson("coin_packs.json"),
                    levels = embeddedJson("levels.json"), quests = embeddedJson("quests.json"),
                    locations = embeddedJson("locations.json");
    for (const auto& [id, item] : boosters.members()) named.insert({"booster_name_" + id, "booster_description_" + id});
    for (const auto& [id, pack] : packs.members()) named.insert(pack["title"].text());
    for (const auto& [id, location] : locations.members()) named.insert("location_name_" + id);
    for (const auto& [id, quest] : quests.members()) named.insert({"quest_title_" + id, "quest_description_" + id});
    for (const auto& [number, level] : levels.members())
        for (const auto& [key, value] : level.members())
            if (key.starts_with("helper_step")) named.insert(value.text());
    for (const std::string& key : named) EXPECT_TRUE(texts.contains(key)) << "the text " << key << " does not exist";
}
