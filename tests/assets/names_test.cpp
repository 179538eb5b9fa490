#include "play/GameTest.h"

#include "Project.h"
#include "base/lang/LangManager.h"
#include "base/sound/MSound.h"
#include "level/boosters/SkelBuben.h"
#include "level/boosters/SkelBubenItem.h"
#include "level/boosters/SkelCat.h"
#include "level/boosters/SkelLocust.h"
#include "level/boosters/SkelWand.h"
#include "level/boosters/SkelWandEffect.h"
#include "map/SkelMapUser.h"
#include "play/FieldBench.h"
#include "runtime/data/Json.h"
#include "runtime/data/Log.h"
#include "runtime/data/Xml.h"
#include "toolkit/effects/SkelRays.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <fstream>
#include <regex>
#include <set>

using namespace hollyfen;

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

// By region name; clips by the beginning of their frames' names.
std::set<std::string> picturesOf(const std::string& atlas) {
    const fs::path folder = PROJECT_FOLDER + "/art/atlases/" + atlas;
    std::set<std::string> pictures;
    if (!fs::exists(folder)) return pictures;
    for (const auto& file : fs::recursive_directory_iterator(folder))
        if (file.path().extension() == ".svg")
            pictures.insert(file.path().lexically_relative(folder).replace_extension().string());
    return pictures;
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
    const std::string choice = R"re((?:LangManager::(?:get|getText|getSexText)\([^;"?,]*\?|byGender\()\s*)re";
    named.merge(allMatches(code, std::regex(choice + R"re("(\w+)"\s*[:,])re")));
    named.merge(allMatches(code, std::regex(choice + R"re("\w+"\s*[:,]\s*"(\w+)"\s*[,)])re")));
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
    for (const std::string& id :
         allMatches(textOf(PROJECT_FOLDER + "/src/base/sound/MSound.h"), std::regex(R"re(= "(\w+)";)re"))) {
        const bool known = made.contains(id) || std::any_of(files.begin(), files.end(),
                                                            [&](const auto& entry) { return entry.first.starts_with(id); });
        EXPECT_NE(known, silent.contains(id)) << id;
    }
}

TEST(Names, EveryPictureThatTheCodeNamesIsDrawn) {
    std::map<std::string, std::set<std::string>> atlases; // by the constant that names them
    const std::string constants = textOf(PROJECT_FOLDER + "/src/assets/Root3dAsset.h");
    const std::regex constant(R"re(char\* (\w+) = ("?)(\w+)"?;)re"), named(R"re(Root3dAsset::(\w+),\s*"([^"]+)")re");
    for (std::sregex_iterator it(constants.begin(), constants.end(), constant), end; it != end; ++it)
        atlases[(*it)[1]] = (*it)[2].length() ? picturesOf((*it)[3]) : atlases[(*it)[3]];

    const std::string code = sources();
    for (std::sregex_iterator it(code.begin(), code.end(), named), end; it != end; ++it) { // in calls and in tables
        const std::set<std::string>& pictures = atlases[(*it)[1]];
        const std::string name = (*it)[2];
        const auto found = pictures.lower_bound(name);
        EXPECT_TRUE(found != pictures.end() && found->starts_with(name)) << (*it)[0];
    }
    const auto catalogue = rt::json::parse(textOf(PROJECT_FOLDER + "/data/boosters.json"));
    for (const auto& [id, item] : catalogue->members())
        EXPECT_TRUE(atlases["ATLAS_ICONS"].contains("icon_" + item["name"].text())) << item["name"].text();
}

TEST(Names, EveryScreenHasItsLayout) {
    const std::string code = sources();
    const std::regex chooser(R"re(parseUIClass\(\) const (?:override )?\{([^}]*)\})re"), named(R"re("([^"]+)")re");
    auto layouts = allMatches(code, std::regex(R"re((?:UIParser::parse\(|\wLayout = )"([^"]+)"[;)])re"));
    for (const std::string& body : allMatches(code, chooser)) layouts.merge(allMatches(body, named));
    for (const std::string& layout : layouts) {
        const std::string file = std::regex_replace(layout, std::regex("::"), "/") + ".svg";
        EXPECT_TRUE(fs::exists(PROJECT_FOLDER + "/art/layouts/" + file)) << file;
    }
}

// Plays with what the build has packed and listens for what the game asks for in vain.
TEST_F(GameTest, APlayerMissesNothing) {
    start();
    std::set<std::string> missing;
    const std::regex inVain("no (region|frame|armature|state|bone|atlas|such drawing)|No sound named|bitmap font");
    rt::log::setSink([&](rt::log::Level, const std::string& line) {
        if (std::regex_search(line, inVain)) missing.insert(line);
    });

    // Every piece and every overlay; what fills its cell alone lies on a 0.
    const std::string pieces = "1 2 3 4 5 6 8 500\n21 22 23 24 25 26 1 501\n41 42 43 44 45 46 33 601\n61 62 63 64 65 66 800 801\n"
                               "81 82 83 84 85 86 901 902\n91 92 93 94 95 96 903 907\n0 0 0 0 0 0 0 0\n0 0 0 0 0 0 908 909\n";
    const std::string overlays = "0 0 0 51 0 0 0 0\n52 0 0 0 53 0 0 0\n0 0 81 0 0 0 0 0\n0 0 0 0 101 0 0 0\n0 102 0 0 0 0 0 0\n"
                                 "0 0 0 103 0 71 0 0\n31 32 33 35 36 37 38 61\n62 63 64 65 72 82 0 0\n";
    for (int game = 0; game < 3; ++game) {
        FieldBench bench(pieces, rt::Value::record({{"cellMap", mapOf(overlays)}}));
        for (int move = 0; move < 20 && !bench.hasEnded() && bench.makeGoodMove(); ++move) bench.settle();
    }
    for (const int level : levelNumbers()) {
        FieldBench bench(levelRecord(level));
        for (int move = 0; move < 2 && !bench.hasEnded() && bench.makeGoodMove(); ++move) bench.settle();
    }
    const auto place = rt::stage().content().add(rt::make<rt::Sprite>());
    ParticleManager::createParticles(*place, ParticlesPreset::DESTROY_BALL); // looks up the pictures of all
    place->add(rt::make<SkelWand>())->playState(SkelObject::ACTION);
    place->add(rt::make<SkelWandEffect>())->playState(SkelObject::ACTION);
    place->add(rt::make<SkelLocust>())->playState(SkelObject::ACTION);
    place->add(rt::make<SkelCat>())->playState(SkelCat::CAT_JUMPIN);
    place->add(rt::make<SkelBuben>())->playState(SkelObject::ACTION);
    place->add(rt::make<SkelBubenItem>())->playState(SkelObject::ACTION);
    place->add(rt::make<SkelMapUser>())->playState(SkelObject::ACTION);
    place->add(rt::make<SkelRays>());
    driver.run(3);
    driver.press("btnSettings");
    driver.run(1);
    driver.press("btnPlay");
    driver.run(6);
    const LevelPlayer player;
    EXPECT_FALSE(player.hasEnded());
    for (int wait = 0; wait < 3000 && !player.hasEnded(); ++wait) {
        if (player.isOpen()) player.makeGoodMove();
        driver.run(0.1);
    }
    EXPECT_TRUE(player.hasEnded());
    driver.run(12); // the results
    rt::log::setSink({});
    for (const std::string& line : missing) ADD_FAILURE() << line;
}
