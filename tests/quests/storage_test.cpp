#include "quests/QuestTest.h"

#include "quests/QuestEvent.h"
#include "quests/storage/OldQuestFile.h"
#include "shop/GameRun.h"

#include <random>

using namespace hollyfen;
using namespace std::string_literals;

namespace {

struct QuestStorage : QuestTest {
    static std::string questJson(int id, int state, int have) {
        return fmt::format(R"({{"quest_id": {}, "state": {}, "complete_conditions": [{{"id": 0, "type": "send_life", "need": 99,
                                "have": {}, "track_type": 0}}]}})",
                           id, state, have);
    }
    static rt::Value questLists(const std::string& passed, const std::vector<std::string>& active) {
        return parseJson(fmt::format(R"({{"passedQuests": [{}], "activeQuests": [{}]}})", passed, fmt::join(active, ",")));
    }
    static void saveQuestLists(const rt::Value& lists) {
        Connection::save(rt::Value::record({{"questsData", lists}}));
        reloadQuests();
    }
    static void receiveQuestData(const rt::Value& questData) {
        Connection::parseResponse(rt::Value::record({{"quest_data", questData}}));
    }
};

// Returns a quest file from an earlier version of the game. Quests 3 and 4 are passed. In quest 5, two of five locust boosters
// are used.
std::string oldQuestFile(const std::string& version) {
    const std::string filler = "\0\2"s + "\0\0\0\1"s + "\x40\x08\0\0\0\0\0\0"s + std::string(2 * 2 + 1 * 4 + 3 * 8, '\x5a');
    const auto text = [](const std::string& letters) { return char(letters.size() * 2 + 1) + letters; };
    const auto number = [](char small) { return "\x04"s + small; };
    // An object in the AMF3 format, which becomes a part of `quest` below. The object does not describe its own class. Instead,
    // its second byte refers to the class description at the beginning of `quest`.
    const std::string task = "\x0a\x01"s + text("id") + number(0) + text("type") + '\x06' + text("use_booster") +
                             text("item_id") + '\x06' + text("3") + text("need") + "\x05\x40\x14\0\0\0\0\0\0"s + text("have") +
                             number(2) + text("track_type") + number(0) + '\x01';
    const std::string quest = "\x0a\x0b\x01"s + text("quest_id") + number(5) + text("state") + number(3) +
                              text("complete_conditions") + "\x09\x03\x01" + task + '\x01';
    const std::string header = version.empty() ? "" : "\0"s + char(version.size()) + version + '\1';
    return filler + header + "\0\0\0\2"s + "\0\3\0\4"s + filler + "\0\1"s + quest;
}

} // namespace

TEST_F(QuestStorage, MergingWithQuestsFromServerKeepsAllProgress) {
    addQuest(1, taskJson("send_life", 1), taskJson("level", 99, 1));
    startAsGuest(16);
    saveQuestLists(questLists("3, 4", {questJson(8, 3, 10), questJson(9, 3, 14), questJson(10, 5, 1), questJson(11, 1, 7),
                                       questJson(5, 3, 1), questJson(12, 3, 2)}));
    receiveQuestData(rt::json::write(questLists("4, 5", {questJson(8, 3, 12), questJson(9, 3, 12), questJson(10, 3, 9),
                                                         questJson(11, 3, 2), questJson(3, 3, 1), questJson(13, 1, 0)})));
    const std::string merged = "8:active 12 9:active 14 10:reward 1 11:active 2 12:active 2 13:new 0 passed 3 4 5";
    EXPECT_EQ(questsText(), merged);

    for (const char* const invalidData : {R"("{broken")", R"("")", "false", "[]", "{}", R"({"activeQuests": 7})"}) {
        receiveQuestData(parseJson(invalidData));
        EXPECT_EQ(questsText(), merged) << "this quest data from the server should be ignored: " << invalidData;
    }
}

TEST_F(QuestStorage, UnreadableQuestRecordsAreSkipped) {
    addQuest(1, taskJson("send_life", 1), taskJson("level", 99, 1));
    startAsGuest(16);
    saveQuestLists(
        questLists(R"(3, "x")", {"17", questJson(8, 3, 10), R"({"quest_id": 9, "state": 3, "complete_conditions": [4]})"}));
    EXPECT_EQ(questsText(), "8:active 10 passed 3");

    rt::Value other = Connection::load().copy();
    other.set("questsData", questLists("4", {questJson(8, 1, 0)}));
    Connection::replaceSave(other);
    quests().localStorage()->syncWithCurrentSave();
    EXPECT_EQ(questsText(), "8:new 0 passed 4");
    for (const char* const invalidMessage :
         {R"({"a": "s", "id": 4})", R"({"a": "rc", "id": 9})", R"({"a": "u", "et": "stars", "c": 1})"})
        quests().localStorage()->saveProgress(parseJson(invalidMessage));
    quests().localStorage()->saveProgress(parseJson(R"({"a": "b", "id": 8})"));
    EXPECT_EQ(questsText(), "passed 4 8");
}

TEST_F(QuestStorage, LoginRestoresQuestsFromAnotherDevice) {
    addQuest(8, taskJson("send_life", 99));
    world::addPlayer(world, {.level = 16});
    world::account(world, "fbm", "100000").set("quest_data", rt::json::write(questLists("3", {questJson(8, 3, 10)})));
    startLoggedIn({.level = 16});
    goToMapWithQuests();
    EXPECT_EQ(questsText(), "8:active 10 passed 3");

    quests().trackProgress(QuestEvent::SEND_LIFE, 1);
    driver.run(1);
    EXPECT_EQ(
        parseJson(myAccount()["quest_data"].text())["activeQuests"][std::size_t(0)]["complete_conditions"][std::size_t(0)]["have"]
            .integer(),
        11);
    EXPECT_EQ(questsText(), "8:active 11 passed 3");
}

TEST_F(QuestStorage, ImportingOldQuestFileAgainKeepsNewProgress) {
    driver.preparations.push_back([] { rt::storage().write("no", oldQuestFile("100300600")); });
    startAsGuest(17);
    goToMapWithQuests();
    EXPECT_EQ(questsText(), "5:active 2 passed 3 4");
    EXPECT_TRUE(driver.find("quests/1"));

    quests().trackProgress(QuestEvent::USE_BOOSTER, 1, 3);
    receiveQuestData(false);
    reloadQuests();
    EXPECT_EQ(questsText(), "5:active 3 passed 3 4");
}

TEST_F(QuestStorage, ReadingDamagedQuestFilesThrowsNoException) {
    startAsGuest(16);
    const std::string whole = oldQuestFile("7");
    EXPECT_EQ(OldQuestFile::read(whole)["activeQuests"].size(), 1u);
    EXPECT_EQ(rt::json::write(OldQuestFile::read(oldQuestFile(""))), rt::json::write(OldQuestFile::read(whole)));

    std::vector<std::string> damaged;
    for (std::size_t length = 0; length < whole.size(); ++length) damaged.push_back(whole.substr(0, length));
    std::mt19937 chance(1);
    for (int i = 0; i < 200; ++i) {
        std::string& file = damaged.emplace_back(whole);
        for (int changes = 1 + i % 3; changes > 0; --changes) file[chance() % file.size()] = char(chance());
    }
    std::string& nested = damaged.emplace_back(whole.substr(0, whole.find("\x0a\x0b\x01")));
    for (int depth = 0; depth < 100'000; ++depth) nested += "\x09\x03\x01";

    driver.setNetwork(rt::NetworkAccess::Off);
    const rt::Value beginner = Connection::load().copy();
    const Connection::SaveTransaction together;
    for (const std::string& file : damaged) {
        QuestManager::releaseInstance();
        Connection::replaceSave(beginner.copy());
        rt::storage().write("no", file);
        ASSERT_NO_THROW(reloadQuests());
        ASSERT_TRUE(quests().isPassed(3) || quests().activeQuest(3));
    }
}

TEST(QuestsAfterRestart, ProgressAndRewardsAreKept) {
    const RestartableDevice device;
    device.runGame([](GameRun& gameRun) {
        gameRun.startAsGuest(18, 0);
        QuestTest::beginAllQuests();
        QuestTest::quests().trackProgress(QuestEvent::ON_FIELD_ITEM, 40, 4);
        QuestTest::quests().trackProgress(QuestEvent::BUTTER_FLY, 30, 10);
        const auto first = QuestTest::quests().activeQuest(3);
        first->setState(QuestItem::STATE_REWARD);
        QuestManager::payReward(*first);
        gameRun.driver.run(1);
    });
    device.runGame([](GameRun& gameRun) {
        gameRun.start();
        gameRun.goToMap();
        EXPECT_EQ(QuestTest::questsText(), "6:active 40 4:new 0 passed 3");
        EXPECT_EQ(Main::player.coins(), 5);
    });
}
