#include "quests/QuestTest.h"

#include "quests/CompleteCheckers.h"
#include "quests/QuestEvent.h"
#include "social/FriendsManager.h"

using namespace hollyfen;

namespace {

struct QuestProgress : QuestTest {};

} // namespace

TEST_F(QuestProgress, QuestStartsWhenAllStartConditionsAreMet) {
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

TEST_F(QuestProgress, QuestsWithTheSameTaskAdvanceIndependently) {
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

TEST_F(QuestProgress, WinningALevelTwiceAdvancesQuestOnlyOnce) {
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

TEST_F(QuestProgress, NewQuestCountsProgressMadeBeforeItsStart) {
    offer(1, task("level", 99, 1) + "," + task("stars", 99, 1) + "," + task("seeds", 99, 1));
    offer(2, task("collect_stars", 99, 1, R"("levels_required": "1,2")"));
    offer(3, task("collect_stars", 99, 1, R"("levels_required": "3")"));
    offer(4, task("max_stars_contract", 3, 1, R"("levels_required": "1,3,16")"));
    startAsGuest(16, 44); // the player has 3 stars on level 1, 2 on level 2, 1 on level 3, 3 on level 4 and so on
    beginAll();
    EXPECT_EQ(standing(), "1:active 15,30,44 2:active 5 3:active 1 4:active 2 passed");
    Connection::endGame(16, 100, BubbleMain::END_GAME_WIN);
    driver.run(1);
    CompleteCheckers::checkStarsContract();
    EXPECT_NE(standing().find("4:done 3"), std::string::npos) << standing();
}

TEST_F(QuestProgress, OvertakingAFriendAdvancesQuestOnlyOnce) {
    offer(1, task("beat_on_map", 99));
    // Because of this second quest, the game checks all quests several times in a row. The overtaken friend must still count only
    // once.
    offer(2, task("seeds", 1'000'000'000));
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

TEST_F(QuestProgress, ProgressIsAddedWhenTheLevelEnds) {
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
