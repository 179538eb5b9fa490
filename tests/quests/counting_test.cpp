#include "quests/QuestTest.h"

#include "play/FieldBench.h"
#include "play/Pictures.h"
#include "quests/CompleteCheckers.h"
#include "quests/QuestEvent.h"
#include "social/FriendsManager.h"

using namespace hollyfen;

namespace {

struct QuestCounting : QuestTest {};

} // namespace

TEST_F(QuestCounting, AQuestStartsWhenAllItsConditionsAreMetAndCountsOnceItIsBegun) {
    offer(1, task("send_life", 2));
    offer(2, task("send_life", 2), task("level", 21, 1));
    offer(3, task("send_life", 2), task("level_is", 19, 1));
    offer(34, task("buy_seeds", 9), after(1));
    offer(35, task("send_life", 2));
    startAsGuest(20);
    reopen();
    quests().trackProgress(QuestEvent::SEND_LIFE, 1);
    EXPECT_EQ(standing(), "1:new 0 passed");

    beginAll();
    quests().trackProgress(QuestEvent::SEND_LIFE, 1);
    Connection::IS_QUESTS_ENABLE = false;
    quests().trackProgress(QuestEvent::SEND_LIFE, 1);
    Connection::IS_QUESTS_ENABLE = true;
    quests().activeQuest(1)->setState(QuestItem::STATE_NEW);
    EXPECT_EQ(standing(), "1:active 1 passed");

    QuestManager::buyQuest(1);
    EXPECT_EQ(standing(), "34:new 0 passed 1");
    reopen();
    EXPECT_EQ(standing(), "34:new 0 passed 1");
}

TEST_F(QuestCounting, TwoQuestsOfOneKeyEachCountEveryValueOnceAlsoAfterARestart) {
    const auto tomatoes = [](int need) { return task("on_field_item", need, 0, R"("item_id": "4")"); };
    offer(1, tomatoes(10));
    offer(2, tomatoes(5));
    offer(3, task("on_field_item", 1, 0, R"("item_id": "2")") + "," + tomatoes(20));
    startAsGuest(16);
    beginAll();
    quests().trackProgress(QuestEvent::ON_FIELD_ITEM, 6, 4);
    EXPECT_EQ(standing(), "1:active 6 2:done 6 3:active 0,6 passed");
    reopen();
    quests().trackProgress(QuestEvent::ON_FIELD_ITEM, 4, 4);
    EXPECT_EQ(standing(), "1:done 10 2:done 10 3:active 0,10 passed");
}

TEST_F(QuestCounting, AListedLevelCountsOnceForEachQuestThatListsIt) {
    offer(1, task("boss_on_levels", 2, 0, R"("levels_required": "10,30")"));
    offer(2, task("boss_on_levels", 2, 0, R"("levels_required": "30,45")"));
    startAsGuest(16);
    beginAll();
    for (int win = 0; win < 2; ++win) {
        quests().trackProgressOnLevel(QuestEvent::BOSS_ON_LEVEL, 10);
        reopen();
    }
    EXPECT_EQ(standing(), "1:active 1 2:active 0 passed");
    quests().trackProgressOnLevel(QuestEvent::BOSS_ON_LEVEL, 30);
    EXPECT_EQ(standing(), "1:done 2 2:active 1 passed");
}

TEST_F(QuestCounting, TheCheckersGiveEachConditionItsOwnValueFromThePresentResults) {
    offer(1, task("level", 99, 1) + "," + task("stars", 99, 1) + "," + task("seeds", 99, 1));
    offer(2, task("collect_stars", 99, 1, R"("levels_required": "1,2")"));
    offer(3, task("collect_stars", 99, 1, R"("levels_required": "3")"));
    offer(4, task("max_stars_contract", 3, 1, R"("levels_required": "1,3,16")"));
    startAsGuest(16, 44); // with two stars, one, one, two ...
    beginAll();
    EXPECT_EQ(standing(), "1:active 15,20,44 2:active 3 3:active 1 4:active 2 passed");
    Connection::endGame(16, 100, BubbleMain::END_GAME_WIN);
    driver.run(1);
    CompleteCheckers::checkStarsContract();
    EXPECT_NE(standing().find("4:done 3"), std::string::npos) << standing();
}

TEST_F(QuestCounting, AnOvertakenFriendCountsOnceAndAMisconfiguredQuestHangsNothing) {
    offer(1, task("beat_on_map", 99));
    offer(2, task("seeds", 1'000'000'000)); // adds up what every reload tells it
    startLoggedIn({.level = 16});
    beginAll();
    for (const auto& each : FriendsManager::instance().appFriends()) each->level = 40;
    Main::player.friends_behind = 0;
    FriendsManager::instance().appFriends().front()->level = 15;
    CompleteCheckers::checkPlayersBehind();
    CompleteCheckers::onFriendOvertaken();
    reopen();
    EXPECT_TRUE(standing().starts_with("1:active 1 ")) << standing();
}

TEST_F(QuestCounting, ALevelReportsAtItsEndAndSomeThingsOnlyWhenItIsWon) {
    offer(1, task("on_field_item", 999, 0, R"("item_id": "4")") + "," + task("collect_glass", 999));
    startAsGuest(16);
    beginAll();
    for (const bool won : {false, true}) {
        const std::string before = standing();
        for (const int count : {2, 1}) quests().QueueTrackProgress(QuestEvent::ON_FIELD_ITEM, count, 4);
        quests().QueueTrackProgress(QuestEvent::ON_FIELD_ITEM, 50, 3);
        quests().queueTrackProgressWinLevel(QuestEvent::COLLECT_GLASS, 5);
        EXPECT_EQ(standing(), before);
        quests().sendQueueAfterWin(won);
        quests().SendQueue();
    }
    EXPECT_EQ(standing(), "1:active 6,5 passed");
}

TEST_F(QuestCounting, WhatAMatchClearsOnTheFieldReachesTheQuests) {
    struct Case {
        const char* key;
        int item;
        const char *target, *map; // the code goes into that map, in the first column
        int row, code;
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
        tasks += (tasks.empty() ? "" : ",") + task(each.key, 9999, 0, fmt::format(R"("item_id": {})", each.item));
    offer(1, tasks);
    startAsGuest(16);
    driver.setNetwork(rt::Network::Off);
    beginAll();
    const QuestItem::Conditions counts = quests().activeQuest(1)->complete_conditions;
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        const Case& each = cases[i];
        const int before = counts[i]->have();
        rt::Value level = levelRecord(with(with(quietField, 0, 7, "4 4 1 2 1"), 2, 6, "4"),
                                      json(R"({"snails": {"60": 1}, "baskets": {"06": {"4": 1}}, "cherryBombs": {"70": 9}})"));
        level.set("questRequirements", rt::Value::record({{each.target, 99}}));
        level[std::string_view(each.map)][std::size_t(each.row)].items().front() = each.code;
        FieldBench bench(level);
        bench.swipe(2, 6, 0, 1);
        bench.settle();
        bench.run(2);
        quests().sendQueueAfterWin(true);
        quests().SendQueue();
        EXPECT_GT(counts[i]->have(), before) << each.key << " " << each.code;
    }
}
