#include "play/GameTest.h"

#include "Project.h"
#include "assets/ReferencedNames.h"
#include "base/lang/LangManager.h"
#include "base/sound/MSound.h"
#include "data/RequiredItemVO.h"
#include "data/ShopListItems.h"
#include "level/boosters/SkelBuben.h"
#include "level/boosters/SkelBubenItem.h"
#include "level/boosters/SkelCat.h"
#include "level/boosters/SkelLocust.h"
#include "level/boosters/SkelWand.h"
#include "level/boosters/SkelWandEffect.h"
#include "level/hud/TargetIcon.h"
#include "map/SkelMapUser.h"
#include "play/TestLevel.h"
#include "quests/QuestConditionItem.h"
#include "quests/QuestItem.h"
#include "quests/views/QuestConditionViews.h"
#include "quests/views/QuestPictures.h"
#include "runtime/data/Json.h"
#include "runtime/data/Log.h"
#include "runtime/data/Xml.h"
#include "shop/ShopParts.h"
#include "toolkit/effects/SkelRays.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <regex>

using namespace hollyfen;

namespace {

Names allMatches(const std::string& text, const std::regex& pattern) {
    Names found;
    for (std::sregex_iterator it(text.begin(), text.end(), pattern), end; it != end; ++it) found.insert((*it)[1]);
    return found;
}

bool hasNameWithPrefix(const Names& names, const std::string& start) {
    const auto next = names.lower_bound(start);
    return next != names.end() && next->starts_with(start);
}

// Returns the names and values of all constants of the type `const char*` in a header.
std::map<std::string, std::string> constantsOf(const std::string& header) {
    std::map<std::string, std::string> constants;
    const std::string code = readFile(PROJECT_FOLDER + "/src/" + header);
    const std::regex constant(R"re(char\* (\w+) = ("?)([^";]+)"?;)re");
    for (std::sregex_iterator it(code.begin(), code.end(), constant), end; it != end; ++it)
        // A value without quotes is the name of an earlier constant.
        constants[(*it)[1]] = (*it)[2].length() ? (*it)[3] : constants.at((*it)[3]);
    return constants;
}

// While an object of this class exists, the test fails if the game logs that an asset is missing.
struct MissingAssetCheck {
    MissingAssetCheck() {
        rt::log::setSink([this](rt::log::LogLevel, const std::string& line) {
            if (std::regex_search(line, missingAssetPattern)) missingAssetLines.insert(line);
        });
    }
    ~MissingAssetCheck() {
        rt::log::setSink({});
        for (const std::string& line : missingAssetLines) ADD_FAILURE() << line;
    }
    const std::regex missingAssetPattern{
        "no (region|frame|armature|state|bone)|atlas is missing|drawing cannot be opened|No (sound|text) named|bitmap font"};
    Names missingAssetLines;
};

} // namespace

// Keys that are not passed directly to LangManager must be marked in the code as in "life_sent"_text. Otherwise, this test
// reports their texts as unused.
TEST(AssetNames, LanguageFileContainsExactlyTheUsedTexts) {
    const ReferencedNames named;
    Names keys;
    // Another test compares the English texts with the other languages.
    const auto english = rt::xml::parse(readFile(PROJECT_FOLDER + "/data/lang/en.xml"));
    ASSERT_TRUE(english);
    for (const auto& element : english->children) keys.insert(element.name);
    for (const std::string& key : named.textKeys) EXPECT_TRUE(keys.contains(key)) << "there is no text " << key;
    for (const std::string& stem : named.textKeyPrefixes)
        EXPECT_TRUE(hasNameWithPrefix(keys, stem)) << "no text begins with " << stem;

    // A key such as "use_booster5_3" consists of a quest's type, the optional number 2 or 5 for a plural form, and an item's id.
    const std::regex wordOfTask(R"((\w+?)[25]?_\d+)");
    for (const std::string& key : keys) {
        std::smatch word;
        EXPECT_TRUE(named.textKeys.contains(key) || named.dataNames.contains(key) ||
                    named.isComposedName(named.textKeyPrefixes, key) ||
                    (std::regex_match(key, word, wordOfTask) && named.dataNames.contains(word.str(1))))
            << "nothing uses the text " << key << ", or its key in the code is not marked with _text";
    }
}

TEST(AssetNames, NoSoundIsMissingOrUnused) {
    const ReferencedNames named;
    std::string scores;
    for (const std::string& file : filesIn("art/sound", ".txt"))
        scores += readFile(PROJECT_FOLDER + "/art/sound/" + file + ".txt");
    Names made = allMatches(scores, std::regex(R"((?:^|\n)sound (\w+))")), ids, files;
    for (const auto& [id, file] : MSound::filesDictionary()) {
        EXPECT_TRUE(made.contains(file)) << id << " needs the missing sound " << file;
        ids.insert(id), files.insert(file);
    }
    for (const std::string& file : made) EXPECT_TRUE(files.contains(file) || named.isKnown(file)) << "nothing plays " << file;

    const Names silent{MSound::INGREDIENT, MSound::ZOOM_IN};
    for (const auto& [constant, id] : constantsOf("base/sound/MSound.h")) {
        EXPECT_NE(made.contains(id) || hasNameWithPrefix(ids, id), silent.contains(id))
            << "there must be a sound for " << id << ", unless it is listed in `silent`";
        // Most constants are in the table of sounds. They must occur at least three times in the code: in their declaration, in
        // the table, and where the sound is played. For other constants, such as UPLINE, two occurrences are enough.
        EXPECT_GT(named.identifiers.at(constant), hasNameWithPrefix(ids, id + "1") || !ids.contains(id) ? 1 : 2)
            << "nothing plays " << constant;
    }
}

TEST(AssetNames, NoPictureIsMissingOrUnused) {
    const ReferencedNames named;
    const auto atlases = constantsOf("assets/Root3dAsset.h");
    for (const auto& [constant, name] : atlases) EXPECT_GT(named.identifiers.at(constant), 1) << "nothing uses " << constant;
    for (const auto& [constant, name] : named.atlasPictures)
        EXPECT_TRUE(hasNameWithPrefix(filesIn("art/atlases/" + atlases.at(constant), ".svg"), name))
            << constant << " lacks " << name;

    Names regions, folders;
    for (const std::string& file : filesIn("art/atlases", ".svg")) {
        const std::string atlas = file.substr(0, file.find('/'));
        std::string region = file.substr(atlas.size() + 1);
        // The file "folder/_.svg" is an animation. The names of its frames are "folder/0001", "folder/0002" and so on.
        if (region.ends_with("/_")) region.pop_back();
        regions.insert(region);
        const auto slash = region.find('/');
        if (slash != std::string::npos) folders.insert(region.substr(0, slash + 1));
        EXPECT_TRUE(named.isKnown(atlas) || named.isComposedName(named.namePrefixes, atlas))
            << "nothing loads the atlas " << atlas;
        const bool isInNamedFolder =
            slash != std::string::npos && named.isKnown(region.substr(0, slash)) && named.isKnown(region.substr(slash));
        const bool isPieceOfPlate = std::isdigit(region.back()) && named.isKnown(region.substr(0, region.size() - 1));
        EXPECT_TRUE(named.isKnown(region) || named.isComposedName(named.namePrefixes, region) || isInNamedFolder ||
                    isPieceOfPlate || named.linkedDrawings.contains("atlases/" + file))
            << "nothing shows " << file;
    }
    // Some pictures have names such as "folder/picture". If a string literal in the code begins with such a folder, a picture
    // with this name must exist.
    for (const std::string& literal : named.literals) {
        if (!folders.contains(literal.substr(0, literal.find('/') + 1))) continue;
        EXPECT_TRUE(hasNameWithPrefix(regions, literal.substr(0, literal.find('{')))) << "there is no picture " << literal;
    }
}

TEST(AssetNames, NoLayoutIsMissingOrUnused) {
    const ReferencedNames named;
    std::string code;
    for (const std::string ending : {".h", ".cpp"})
        for (const std::string& file : filesIn("src", ending)) code += readFile(PROJECT_FOLDER + "/src/" + file + ending);
    const std::regex chooser(R"re(parseUIClass\(\) const (?:override )?\{([^}]*)\})re"), quoted(R"re("([^"]+)")re");
    Names wanted = allMatches(code, std::regex(R"re((?:UIParser::parse\(|\wLayout = )"([^"]+)"[;)])re"));
    for (const std::string& body : allMatches(code, chooser)) wanted.merge(allMatches(body, quoted));

    for (const std::string& file : filesIn("art/layouts", ".svg")) {
        const std::string layout = std::regex_replace(file, std::regex("/"), "::");
        wanted.erase(layout);
        EXPECT_TRUE(named.isKnown(layout) || named.isComposedName(named.namePrefixes, layout) ||
                    named.linkedDrawings.contains("layouts/" + file))
            << "nothing shows the layout " << file;
    }
    for (const std::string& place : allMatches(code, std::regex(R"re(\{Stand::\w+, "(\w+)")re")))
        EXPECT_TRUE(named.elementNames.contains(place)) << "no layout has the placeholder " << place;
    for (const std::string& layout : wanted) ADD_FAILURE() << "there is no layout " << layout;
    for (const std::string& file : named.linkedDrawings)
        EXPECT_TRUE(std::filesystem::exists(PROJECT_FOLDER + "/art/" + file + ".svg"))
            << "a drawing links the missing file " << file;
}

TEST(AssetNames, LanguageFlagsHaveSameOrderAsLanguageList) {
    const std::string button = readFile(PROJECT_FOLDER + "/art/layouts/assets.mobile_ui/BaseCheckBoxLang.svg");
    const std::regex flag(R"(flag_(\w+)\.svg)");
    std::vector<std::string> flags;
    for (std::sregex_iterator it(button.begin(), button.end(), flag), end; it != end; ++it) flags.push_back((*it)[1]);
    EXPECT_EQ(flags, std::vector<std::string>(LangManager::ALL.begin(), LangManager::ALL.end()));
}

TEST(AssetNames, NoFontOrAnimationIsUnused) {
    const ReferencedNames named;
    for (const char* const folder : {"art/skeletons", "art/fonts"})
        for (const std::string& name : filesIn(folder, ".json"))
            EXPECT_TRUE(named.isKnown(name)) << "nothing uses " << folder << "/" << name;
    for (const std::string& id :
         allMatches(readFile(PROJECT_FOLDER + "/src/toolkit/particles/ParticleID.h"), std::regex(R"( {8}(\w+))")))
        EXPECT_GT(named.identifiers.at(id), 1) << "no effect shows " << id;
    for (const auto& [constant, key] : constantsOf("toolkit/particles/ParticlesPreset.h")) {
        // The code must use the constant. Its declaration and its entry in the table of presets do not count as uses.
        EXPECT_TRUE(named.identifiers.at(constant) > 2 || named.literals.count(key) > 1) << "nothing emits " << constant;
    }
}

// The game composes the names of some pictures from its data. This test lets the game look up these pictures for all items,
// levels and quests.
TEST_F(GameTest, EveryItemAndQuestHasPictures) {
    start();
    const MissingAssetCheck misses;
    const auto dataOf = [](const std::string& name) {
        return rt::json::parse(readFile(PROJECT_FOLDER + "/data/" + name)).value();
    };
    const rt::Value catalogue = dataOf("boosters.json"), packs = dataOf("coin_packs.json"), quests = dataOf("quests.json");
    for (const auto& [id, item] : catalogue.members()) ShopListItems::getInstance().getBoosterById(std::stoi(id))->iconTexture();
    for (const auto& [id, pack] : packs.members()) textureOfPack(pack);
    for (const int level : levelNumbers())
        for (const rt::Value targets = levelRecord(level)["questRequirements"]; const auto& [key, count] : targets.members()) {
            EXPECT_TRUE(RequiredItemVO(key).iconName()) << "the target " << key << " of level " << level << " must have an icon";
            makeTargetIcon(RequiredItemVO(key));
        }
    for (const auto& [id, record] : quests.members())
        for (const auto quest = QuestItem::create(record); const auto& task : quest->complete_conditions) {
            QuestPictures::createConditionPicture(*task, 100);
            if (quest->complete_conditions.size() == 1) QuestConditionViewBase::captionOf(*task);
        }
}

// Plays some levels and shows many animations.
TEST_F(GameTest, AllAssetsAreFoundWhilePlaying) {
    start();
    const MissingAssetCheck misses;

    // Every kind of overlay and every kind of piece, except for baskets and other storages. The piece code is 0 below overlays
    // that need an empty cell.
    const std::string pieces = "1 2 3 4 5 6 8 500\n21 22 23 24 25 26 1 501\n41 42 43 44 45 46 33 601\n61 62 63 64 65 66 800 801\n"
                               "81 82 83 84 85 86 901 902\n91 92 93 94 95 96 903 907\n0 0 0 0 0 0 0 0\n0 0 0 0 0 0 908 909\n";
    const std::string overlays = "0 0 0 51 0 0 0 0\n52 0 0 0 53 0 0 0\n0 0 81 0 0 0 0 0\n0 0 0 0 101 0 0 0\n0 102 0 0 0 0 0 0\n"
                                 "0 0 0 103 0 71 0 0\n31 32 33 35 36 37 38 61\n62 63 64 65 72 82 0 0\n";
    for (int game = 0; game < 3; ++game) {
        TestLevel testLevel(pieces, rt::Value::record({{"cellMap", createGrid(overlays)}}));
        for (int move = 0; move < 20 && !testLevel.hasEnded() && testLevel.makeGoodMove(); ++move) testLevel.runUntilReady();
    }
    for (const int level : levelNumbers()) {
        TestLevel testLevel(levelRecord(level));
        for (int move = 0; move < 2 && !testLevel.hasEnded() && testLevel.makeGoodMove(); ++move) testLevel.runUntilReady();
    }
    const auto place = rt::stage().content().add(rt::make<rt::Sprite>());
    ParticleManager::createParticles(*place, ParticlesPreset::DESTROY_BALL); // the first call loads the pictures of all effects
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
    driver.run(12); // wait until the results are shown
}
