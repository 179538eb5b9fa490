#include "quests/QuestTest.h"

#include "quests/CompleteCheckers.h"
#include "quests/QuestEvent.h"
#include "social/FriendsManager.h"

using namespace hollyfen;

namespace {

struct QuestProgress : QuestTest {};

} // namespace

TEST_F(QuestProgress, QuestStartsWhenAllStartConditionsAreMet) {
    addQuest(1, taskJson("send_life", 2));
    addQuest(2, taskJson("send_life", 2), taskJson("level", 21, 1));
    addQuest(3, taskJson("send_life", 2), taskJson("level_is", 19, 1));
    addQuest(34, taskJson("buy_seeds", 9), questCompletionTaskJson(1));
    addQuest(35, taskJson("send_life", 2));
    startAsGuest(20);
    reloadQuests();
    quests().trackProgress(QuestEvent::SEND_LIFE, 1);
    EXPECT_EQ(questsText(), "1:new 0 passed");

    beginAllQuests();
    quests().trackProgress(QuestEvent::SEND_LIFE, 1);
    Connection::IS_QUESTS_ENABLE = false;
    quests().trackProgress(QuestEvent::SEND_LIFE, 1);
    Connection::IS_QUESTS_ENABLE = true;
    quests().activeQuest(1)->setState(QuestItem::STATE_NEW);
    EXPECT_EQ(questsText(), "1:active 1 passed");

    QuestManager::buyQuest(1);
    EXPECT_EQ(questsText(), "34:new 0 passed 1");
    reloadQuests();
    EXPECT_EQ(questsText(), "34:new 0 passed 1");
}

TEST_F(QuestProgress, QuestsWithTheSameTaskAdvanceIndependently) {
    const auto tomatoes = [](int need) { return taskJson("on_field_item", need, 0, R"("item_id": "4")"); };
    addQuest(1, tomatoes(10));
    addQuest(2, tomatoes(5));
    addQuest(3, taskJson("on_field_item", 1, 0, R"("item_id": "2")") + "," + tomatoes(20));
    startAsGuest(16);
    beginAllQuests();
    quests().trackProgress(QuestEvent::ON_FIELD_ITEM, 6, 4);
    EXPECT_EQ(questsText(), "1:active 6 2:done 6 3:active 0,6 passed");
    reloadQuests();
    quests().trackProgress(QuestEvent::ON_FIELD_ITEM, 4, 4);
    EXPECT_EQ(questsText(), "1:done 10 2:done 10 3:active 0,10 passed");
}

TEST_F(QuestProgress, WinningALevelTwiceAdvancesQuestOnlyOnce) {
    addQuest(1, taskJson("boss_on_levels", 2, 0, R"("levels_required": "10,30")"));
    addQuest(2, taskJson("boss_on_levels", 2, 0, R"("levels_required": "30,45")"));
    startAsGuest(16);
    beginAllQuests();
    for (int win = 0; win < 2; ++win) {
        quests().trackProgressOnLevel(QuestEvent::BOSS_ON_LEVEL, 10);
        reloadQuests();
    }
    EXPECT_EQ(questsText(), "1:active 1 2:active 0 passed");
    quests().trackProgressOnLevel(QuestEvent::BOSS_ON_LEVEL, 30);
    EXPECT_EQ(questsText(), "1:done 2 2:active 1 passed");
}

TEST_F(QuestProgress, NewQuestCountsProgressMadeBeforeItsStart) {
    addQuest(1, taskJson("level", 99, 1) + "," + taskJson("stars", 99, 1) + "," + taskJson("seeds", 99, 1));
    addQuest(2, taskJson("collect_stars", 99, 1, R"("levels_required": "1,2")"));
    addQuest(3, taskJson("collect_stars", 99, 1, R"("levels_required": "3")"));
    addQuest(4, taskJson("max_stars_contract", 3, 1, R"("levels_required": "1,3,16")"));
    startAsGuest(16, 44); // the player has 3 stars on level 1, 2 on level 2, 1 on level 3, 3 on level 4 and so on
    beginAllQuests();
    EXPECT_EQ(questsText(), "1:active 15,30,44 2:active 5 3:active 1 4:active 2 passed");
    Connection::endGame(16, 100, BubbleMain::END_GAME_WIN);
    driver.run(1);
    CompleteCheckers::checkStarsContract();
    EXPECT_NE(questsText().find("4:done 3"), std::string::npos) << questsText();
}

TEST_F(QuestProgress, OvertakingAFriendAdvancesQuestOnlyOnce) {
    addQuest(1, taskJson("beat_on_map", 99));
    // Because of this second quest, the game checks all quests several times in a row. The overtaken friend must still count only
    // once.
    addQuest(2, taskJson("seeds", 1'000'000'000));
    startLoggedIn({.level = 16});
    beginAllQuests();
    for (const auto& each : FriendsManager::instance().appFriends()) each->level = 40;
    Main::player.friends_behind = 0;
    FriendsManager::instance().appFriends().front()->level = 15;
    CompleteCheckers::checkPlayersBehind();
    CompleteCheckers::onFriendOvertaken();
    reloadQuests();
    EXPECT_TRUE(questsText().starts_with("1:active 1 ")) << questsText();
}

TEST_F(QuestProgress, ProgressIsAddedWhenTheLevelEnds) {
    addQuest(1, taskJson("on_field_item", 999, 0, R"("item_id": "4")") + "," + taskJson("collect_glass", 999));
    startAsGuest(16);
    beginAllQuests();
    for (const bool won : {false, true}) {
        const std::string before = questsText();
        for (const int count : {2, 1}) quests().QueueTrackProgress(QuestEvent::ON_FIELD_ITEM, count, 4);
        quests().QueueTrackProgress(QuestEvent::ON_FIELD_ITEM, 50, 3);
        quests().queueTrackProgressWinLevel(QuestEvent::COLLECT_GLASS, 5);
        EXPECT_EQ(questsText(), before);
        quests().sendQueueAfterWin(won);
        quests().SendQueue();
    }
    EXPECT_EQ(questsText(), "1:active 6,5 passed");
}
