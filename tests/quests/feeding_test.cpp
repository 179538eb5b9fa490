#include "quests/QuestTest.h"

#include "app/SimulatedPlayer.h"
#include "assets/Res.h"
#include "base/GuiEvent.h"
#include "data/ShopListItems.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "quests/QuestEvent.h"
#include "social/FriendsManager.h"

#include <sys/wait.h>

using namespace hollyfen;

namespace {

// In these tests, the player does what a quest asks for, for example sends a life to a friend. The tests check that the quest's
// progress increases.
struct QuestEvents : QuestTest {
    // Returns the progress of quest 1 since the last call of this function, for example "send_life 1 buy_seeds 240".
    std::string takeNewProgressText() {
        std::string text;
        for (const auto& each : quests().activeQuest(1)->complete_conditions)
            if (const int more = each->progress() - std::exchange(lastProgress_[each->id], each->progress()))
                text += fmt::format("{}{} {}", text.empty() ? "" : " ", each->type, more);
        return text;
    }
    static std::string tasksJson(std::initializer_list<const char*> keys) {
        std::vector<std::string> tasks;
        for (const char* const key : keys) tasks.push_back(taskJson(key, 9999));
        return fmt::format("{}", fmt::join(tasks, ","));
    }
    void waitAndPress(std::initializer_list<const char*> paths) {
        for (const char* const path : paths) {
            waitUntil([&] { return simulatedPlayer.canPress(path); }, path);
            driver.run(1);
            driver.press(path);
        }
        driver.run(3);
    }
    // Opens a level in which clearing three tomatoes is enough to win, and clears them. `more` is a JSON record that changes the
    // level.
    void winLevel(const std::string& more, int bossDamage = 0) {
        rt::Value level = levelRecord(fieldBeforeTomatoMatch, parseJson(R"({"moveLimit": 1, "questRequirements": {"4": 3}})"));
        for (const rt::Value changes = parseJson(more); const auto& [key, value] : changes.members()) level.set(key, value);
        openLevelOnScreen(driver, level);
        Game::extraDamageToBoss = bossDamage;
        levelPlayer.makeMove({2, 5, true});
    }

    SimulatedPlayer simulatedPlayer{driver};

private:
    std::map<int, int> lastProgress_;
};

} // namespace

TEST_F(QuestEvents, MatchedPiecesAdvanceQuests) {
    struct Case {
        const char* key;
        int item;
        const char *target, *map;
        int row, code; // the test writes `code` into the first cell of the row `row` in `map`
    };
    const Case cases[] = {{"on_field_item", 4, "4", "crysMap", 7, 4},
                          {"on_field_item", 8, "8", "crysMap", 6, 8},
                          {"on_field_item", 91, "91", "crysMap", 7, 94},
                          {"on_field_cherry", -1, "4", "crysMap", 7, 84},
                          {"l_bomb", -1, "4", "crysMap", 7, 24},
                          {"collect_t_bomb", -1, "4", "crysMap", 7, 44},
                          {"five_in_line", -1, "4", "crysMap", 7, 64},
                          {"collect_snail", -1, "500", "crysMap", 6, 500},
                          {"collect_jelly", -1, "501", "crysMap", 6, 501},
                          {"collect_mini_basket", -1, "705", "crysMap", 6, 705},
                          {"collect_flask", -1, "800", "crysMap", 6, 800},
                          {"flower", 20, "c20", "cellMap", 6, 33},
                          {"collect_red_flower", -1, "c19", "cellMap", 6, 38},
                          {"collect_bloked_leaves", -1, "4", "cellMap", 6, 53},
                          {"destroy_reeds", -1, "c71", "cellMap", 6, 71},
                          {"collect_spiderweb", -1, "c81", "cellMap", 7, 81},
                          {"collect_cloud", -1, "c21", "cellMap", 6, 103},
                          {"collect_glass", -1, "c51", "groundMap", 7, 51}};
    std::string tasks;
    for (const Case& each : cases)
        tasks += (tasks.empty() ? "" : ",") + taskJson(each.key, 9999, 0, fmt::format(R"("item_id": {})", each.item));
    addQuest(1, tasks);
    startAsGuest(16);
    driver.setNetwork(rt::NetworkAccess::Off);
    beginAllQuests();
    const QuestItem::Conditions counts = quests().activeQuest(1)->complete_conditions;
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        const Case& each = cases[i];
        const int before = counts[i]->progress();
        rt::Value level =
            levelRecord(replaceInRow(replaceInRow(fieldWithoutMatches, 0, 7, "4 4 1 2 1"), 2, 6, "4"),
                        parseJson(R"({"snails": {"60": 1}, "baskets": {"06": {"4": 1}}, "cherryBombs": {"70": 9}})"));
        level.set("questRequirements", rt::Value::record({{each.target, 99}}));
        level[std::string_view(each.map)][std::size_t(each.row)].items().front() = each.code;
        TestLevel testLevel(level);
        testLevel.swipe(2, 6, 0, 1);
        testLevel.runUntilReady();
        testLevel.run(2);
        quests().sendQueueAfterWin(true);
        quests().SendQueue();
        EXPECT_GT(counts[i]->progress(), before)
            << "a piece or cell with the code " << each.code << " should advance " << each.key;
    }
}

TEST_F(QuestEvents, GlassBrokenBeforePlayerBuysMovesCountsForQuest) {
    addQuest(1, tasksJson({"collect_glass"}));
    startAsGuest(16, 100);
    beginAllQuests();
    rt::Value level =
        levelRecord(fieldBeforeTomatoMatch, parseJson(R"({"id": 12, "moveLimit": 1, "questRequirements": {"4": 3, "c51": 2}})"));
    level["groundMap"][6].items()[0] = 51; // puts glass under one of the three tomatoes
    openLevelOnScreen(driver, level);
    levelPlayer.makeMove({2, 5, true});
    waitAndPress({"buy_button"});
    waitUntil([this] { return levelPlayer.isOpen() && !Dialog::hasAnyDialog(); }, "the level again");
    levelPlayer.level().endGame(BubbleMain::END_GAME_WIN);
    press<LevelCompletedResultsDialog>("close_button");
    driver.run(3);
    EXPECT_EQ(takeNewProgressText(), "collect_glass 1");
}

TEST_F(QuestEvents, PiecesHitByMagicWandAdvanceQuests) {
    struct Case {
        const char *piece, *overlay, *counted;
    };
    const Case cases[] = {{".", "72", "kill_frog 1"},
                          {".", "82", "kill_spiderweb 1"},
                          {"1", "53", "collect_bloked_leaves 1"},
                          {"worm", "0", "kill_sand_worm 1"},
                          {"800", "0", "collect_shivers_green 1 collect_shivers 1"},
                          {"801", "0", "collect_shivers_red 1 collect_shivers 1"}};
    addQuest(1, tasksJson({"kill_frog", "kill_spiderweb", "collect_bloked_leaves", "kill_sand_worm", "collect_shivers_green",
                           "collect_shivers_red", "collect_shivers"}));
    startAsGuest(16);
    driver.setNetwork(rt::NetworkAccess::Off);
    beginAllQuests();
    for (const auto& [piece, overlay, counted] : cases) {
        // A level cannot start with a sand worm above the ground, so the test adds the worm later.
        const bool isWorm = piece == std::string_view("worm");
        rt::Value level = levelRecord(replaceInRow(fieldWithoutMatches, 3, 0, isWorm ? "4" : piece),
                                      parseJson(R"({"spiders": {"03": [0, 9, 90]},
            "questRequirements": {"4": 99, "802": 9, "803": 9}, "ingredients": {"800": {"cargo": 1}, "801": {"cargo": 1}}})"));
        level.set("cellMap", createGrid(replaceInRow(emptyMap, 3, 0, overlay)));
        level.set("sandWorm", int(isWorm));
        TestLevel testLevel(level);
        if (isWorm) testLevel.field().addBall(3, 0, BallType::SAND_WORM_ATTACK);
        Display::dispEvent(GuiEvent::BOOSTER_CHOOSE, ShopListItems::BOOST_PICK);
        EXPECT_TRUE(testLevel.field().tryUseBooster(testLevel.cell(3, 0)))
            << "the player should be able to use the magic wand for: " << counted;
        testLevel.runUntilReady();
        testLevel.run(2);
        quests().sendQueueAfterWin(true);
        quests().SendQueue();
        EXPECT_EQ(takeNewProgressText(), counted);
    }
}

TEST_F(QuestEvents, GiftsAndPurchasesAdvanceQuests) {
    addQuest(1, tasksJson({"send_life", "receive_life", "buy_seeds"}) + "," + taskJson("use_booster", 9, 0, R"("item_id": "2")") +
                    "," + taskJson("buy_amulet", 9, 1));
    startLoggedIn({.level = 17, .gold = 999});
    world::sendMail(world, "fbm", "100001", player.id, Connection::FRIEND_REQUEST_LIFE);
    goToMapWithQuests();
    beginAllQuests();
    const auto withoutServer = [&](const auto& deed) {
        return [&] {
            world.setServerCondition({world::Condition::Down}, "game");
            deed();
            world.setServerCondition({}, "game");
        };
    };
    const auto takeLetter = [&] { waitAndPress({"btnMail", "mail_100001_5_1/btnAccept"}); };
    const auto sendLife = [&] { waitAndPress({"17", "top_100002/heart"}); };
    const std::pair<std::function<void()>, const char*> deeds[] = {
        {withoutServer(takeLetter), ""},
        {takeLetter, "receive_life 1"},
        {withoutServer(sendLife), ""},
        {sendLife, "send_life 1"},
        {[&] {
             waitAndPress({"panelSeeds/btnAdd", "coins_pack_240/btnBuy"});
         },
         "buy_seeds 240"},
        {[] { Connection::buyBoosterForSeeds(ShopListItems::getInstance().getBoosterById(101)); }, "buy_amulet 1"},
        {[] { Connection::updateBooster(ShopListItems::BOOST_PICK); }, "use_booster 1"}};
    for (const auto& [deed, counted] : deeds) {
        deed();
        simulatedPlayer.returnToMap();
        EXPECT_EQ(takeNewProgressText(), counted);
    }
}

TEST_F(QuestEvents, WinningSpecialLevelsAdvancesQuests) {
    addQuest(1, tasksJson({"beat_on_lvl", "beat_on_map", "post_level_complete", "mushroom_infected", "win_with_sand_worm",
                           "mega_harvest", "boss_any", "boss_hard"}) +
                    "," + taskJson("boss_on_levels", 9, 0, R"("levels_required": "10")"));
    startLoggedIn({.level = 16, .friends = 1});
    goToMapWithQuests();
    beginAllQuests();
    const auto lookAt = [&](const char* level, const char* top) {
        world.setCommandAnswer("level_top", fmt::format(R"({{"new_game": {{"id": {}, "top": [{}]}}}})", level, top));
        waitAndPress({level, "close_button"});
    };
    const auto passFriend = [&] {
        FriendsManager::instance().appFriends().front()->level = 16;
        lookAt("16", R"({"user_id": "100001", "score": 10})");
        winLevel(R"({"id": 16})");
    };
    const auto boast = [&] {
        lookAt("14", ""); // no friend has a score on this level
        rt::Value more = parseJson(R"({"id": 14, "sandWorm": 1, "moveLimit": 2})");
        more.set("cellMap", createGrid(replaceInRow(emptyMap, 7, 0, "61")));
        winLevel(rt::json::write(more));
        press<LevelCompletedResultsDialog>("btnShare");
    };
    // Quests count this win as "boss_hard" only if the shop does not sell a subscription. So this function removes the
    // subscription from the shop before the win.
    const auto beatBossWithoutSubscriptions = [&] {
        rt::Value items = rt::Value::list();
        for (const rt::Value all = parseJson(std::string(Res::boosters)); const auto& [id, item] : all.members())
            if (item["id"].integer() != ShopListItems::VIP_SUBSCRIPTION) items.push(item);
        ShopListItems::getInstance().initList(items);
        winLevel(R"({"id": 9, "type": "boss"})", 1);
    };
    const std::pair<std::function<void()>, const char*> deeds[] = {
        {boast, "post_level_complete 1 mushroom_infected 1 win_with_sand_worm 1 mega_harvest 1"},
        {[&] { winLevel(R"({"id": 10, "type": "boss"})", 1); }, "boss_any 1 boss_on_levels 1"},
        {beatBossWithoutSubscriptions, "boss_hard 1"},
        {passFriend, "beat_on_lvl 1 beat_on_map 1"}};
    for (const auto& [deed, counted] : deeds) {
        deed();
        simulatedPlayer.returnToMap();
        EXPECT_EQ(takeNewProgressText(), counted);
    }
}

TEST_F(QuestEvents, WonLevelAdvancesQuestsOnceDespiteACrash) {
    addQuest(1, tasksJson({"win_with_sand_worm", "five_in_line"}));
    if (const pid_t game = world.fork(); game == 0) {
        startAsGuest(16);
        driver.setNetwork(rt::NetworkAccess::Off);
        beginAllQuests();
        winLevel(R"({"id": 16, "sandWorm": 1})");
        quests().QueueTrackProgress(QuestEvent::FIVE_IN_LINE, 2);
        waitUntil([this] { return levelPlayer.hasEnded(); }, "the end of the level");
        _exit(0);
    } else {
        waitpid(game, nullptr, 0);
    }
    start();
    for (int i = 0; i < 2; ++i) {
        reloadQuests();
        EXPECT_EQ(questsText(), "1:active 1,2 passed");
    }
}
