#include "quests/QuestTest.h"

#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "play/Pictures.h"
#include "play/TestLevel.h"
#include "quests/QuestEvent.h"
#include "quests/views/QuestConditionViews.h"
#include "quests/views/QuestDialog.h"
#include "quests/views/QuestListItemView.h"
#include "shop/BuySeedsPopup.h"
#include "shop/PurchaseProofPopUp.h"
#include "social/mail/InviteRequestDialogMobile.h"

using namespace hollyfen;

namespace {

struct QuestsOnTheMap : QuestTest {
    void SetUp() override {
        QuestTest::SetUp();
        // Simulates that the player has already seen the tutorial about quests.
        driver.preparations.push_back([] { SharedManager::setSetting(SharedManager::KEY_COOKIES, "qst_", true); });
    }
    void open(int slot = 1) {
        driver.press("quests/" + std::to_string(slot));
        await<QuestDialog>();
    }
    void pressMainButton() {
        press<QuestDialog>("skip_button");
        driver.run(2);
    }
    // Waits until the quests' icons have stopped moving. Then returns the ids of the quests from top to bottom, for example
    // "123".
    std::string column() {
        driver.run(1);
        std::string ids;
        for (int slot = 1; const auto* icon = dynamic_cast<QuestListItemView*>(driver.find("quests/" + std::to_string(slot)));
             ++slot) {
            EXPECT_DOUBLE_EQ(icon->x(), -250);
            EXPECT_DOUBLE_EQ(icon->y(), (slot - 1) * (icon->restingHeight() + 11));
            ids += std::to_string(icon->quest().quest_id);
        }
        return ids;
    }
    std::string arrow() const { // returns the text on the status label of the uppermost quest icon
        if (!driver.find("quests/1/status")->visible()) return "none";
        return dynamic_cast<rt::Text&>(*driver.find("quests/1/status/text")).text();
    }
};

} // namespace

TEST_F(QuestsOnTheMap, CompletingTheFirstQuestPaysItsReward) {
    startAsGuest(16, 0);
    driver.press("btnPlay");
    await([] { return Display::isMap(); }, "the map");
    driver.run(1.5);
    EXPECT_FALSE(driver.find("quests"));
    driver.run(0.9);
    ASSERT_TRUE(driver.find("quests/1"));
    EXPECT_LT(driver.find("quests/1")->x(), -250);
    EXPECT_EQ(column(), "3");
    EXPECT_EQ(arrow(), "New");

    open();
    EXPECT_TRUE(showsText("Raise 30 butterflies") && showsText("0/30"));
    driver.press("close_button");
    driver.run(2);
    EXPECT_EQ(arrow(), "none");
    quests().trackProgress(QuestEvent::BUTTER_FLY, 29, 10);

    openOnScreen(driver, levelRecord(with(quietField, 0, 0, "602 602 1 602"),
                                     json(R"({"id": 12, "moveLimit": 1, "questRequirements": {"10": 1}})")));
    playing.make({2, 0, false});
    press<LevelCompletedResultsDialog>("close_button");
    driver.run(5);
    EXPECT_EQ(standing(), "3:done 30 passed");
    EXPECT_EQ(arrow(), "Done");

    open();
    EXPECT_FALSE(driver.find("close_button")->visible());
    pressMainButton();
    EXPECT_EQ(Main::player.coins(), 5);
    EXPECT_EQ(standing(), "4:new 0 passed 3");
    EXPECT_EQ(column(), "4");
    EXPECT_FALSE(Dialog::hasAnyDialog()) << "a guest should not be asked to share the completed quest";
}

TEST_F(QuestsOnTheMap, SkippingAQuestCostsGold) {
    startAsGuest(16, 2);
    goToQuests();
    open();
    pressMainButton();
    press<PurchaseProofPopUp>("buy_button");
    await<BuySeedsPopup>();
    EXPECT_EQ(standing(), "3:active 0 passed");
    EXPECT_EQ(Main::player.coins(), 2);

    while (Dialog::hasAnyDialog()) driver.key("back"), driver.run(1.5);
    Connection::addCoins(1);
    open();
    pressMainButton();
    press<PurchaseProofPopUp>("buy_button");
    driver.run(2);
    EXPECT_EQ(standing(), "4:new 0 passed 3");
    EXPECT_EQ(Main::player.coins(), 0);
}

TEST_F(QuestsOnTheMap, PlayerIsNotChargedForSkippingACompletedQuest) {
    startAsGuest(16, 3);
    goToQuests();
    open();
    pressMainButton();
    quests().trackProgress(QuestEvent::BUTTER_FLY, 30, 10);
    press<PurchaseProofPopUp>("buy_button");
    driver.run(2);
    EXPECT_EQ(standing(), "3:done 30 passed");
    EXPECT_EQ(Main::player.coins(), 3);
}

TEST_F(QuestsOnTheMap, RewardIsPaidOnceDespiteScreenRotation) {
    offer(3, task("send_life", 1));
    offer(4, task("level", 5, 1)).set("reward", rt::Value::record());
    startLoggedIn({.level = 16, .gold = 10});
    goToQuests();
    open();
    quests().trackProgress(QuestEvent::SEND_LIFE, 3);
    EXPECT_TRUE(showsText(LangManager::get("accept")) && showsText("1/1"));
    driver.resize(1920, 1080);
    driver.run(2);
    EXPECT_TRUE(showsText(LangManager::get("accept")));
    EXPECT_EQ(Main::player.coins(), 10);

    driver.key("back");
    driver.run(0.1);
    driver.resize(1080, 1920);
    driver.run(3);
    EXPECT_FALSE(QuestDialog::existing());
    EXPECT_EQ(me()["user"]["coins"].integer(), 17);

    open(); // opens quest 4, whose condition is already met and which has no reward
    driver.key("back");
    driver.run(2);
    EXPECT_EQ(standing(), "passed 3 4");
    EXPECT_EQ(Main::player.coins(), 17);
}

TEST_F(QuestsOnTheMap, AcceptingRewardPaysGoldAndCreatesOneSocialPost) {
    offer(3, task("send_life", 1));
    startLoggedIn({.level = 16, .gold = 10});
    goToQuests();
    open();
    quests().trackProgress(QuestEvent::SEND_LIFE, 1);
    pressMainButton();
    EXPECT_EQ(me()["user"]["coins"].integer(), 17);
    int posts = 0;
    for (const auto& [function, arguments] : driver.devices.social->calls) posts += function == "showFeedDialog";
    EXPECT_EQ(posts, 1);
}

TEST_F(QuestsOnTheMap, IconOfNewQuestAppearsAtTheTop) {
    for (const int id : {1, 2, 3}) offer(id, task("send_life", 9));
    offer(4, task("send_life", 9), task("level", 17, 1));
    offer(5, task("send_life", 9), after(3));
    startAsGuest(16);
    goToQuests();
    EXPECT_EQ(column(), "123");
    quests().trackStart(QuestEvent::LEVEL, 17);
    EXPECT_EQ(column(), "4123");
    quests().activeQuest(1)->setState(QuestItem::STATE_ACTIVE);
    EXPECT_EQ(column(), "1234");
    QuestManager::buyQuest(2);
    EXPECT_EQ(column(), "134");
    QuestManager::buyQuest(3);
    EXPECT_EQ(column(), "145");

    const rt::Point icon = driver.at("quests/1");
    driver.swipe(icon, icon + rt::Point{0, 75});
    driver.run(1);
    EXPECT_FALSE(QuestDialog::existing());
}

TEST_F(QuestsOnTheMap, EveryShippedQuestCanStart) {
    startAsGuest(120, 9999);
    goToQuests();
    int gold = 0;
    while (!quests().active_quests().empty()) {
        const auto quest = quests().active_quests().back();
        const int id = quest->quest_id;
        EXPECT_LE(quests().active_quests().size(), 3u);
        gold += quest->reward.count;
        if (quest->complete_conditions.size() == 1) {
            EXPECT_EQ(QuestConditionViewBase::captionOf(*quest->complete_conditions.front()).find('{'), std::string::npos)
                << "the text of quest " << id << " should not contain a placeholder";
        }
        QuestManager::buyQuest(id);
    }
    EXPECT_EQ(quests().passed_quests().size(), quests().localStorage()->questConfig().size());
    EXPECT_NEAR(gold, 450, 20);
}

TEST_F(QuestsOnTheMap, QuestsAppearAfterTheWinThatUnlocksThem) {
    startAsGuest(15);
    goToQuests();
    EXPECT_FALSE(driver.find("quests"));
    Connection::endGame(15, 100, BubbleMain::END_GAME_WIN);
    driver.run(3);
    EXPECT_EQ(column(), "3");
}

TEST_F(QuestsOnTheMap, QuestDialogCountsFriendsWhoPlayTheGame) {
    offer(1, task("group", 1, 1));
    offer(2, task("app_friends", 9)).set("needSocialConnect", true);
    startLoggedIn({.network = "okm", .level = 16, .friends = 4}); // only this social network supports groups
    goToQuests();
    for (int visit = 0; visit < 2; ++visit) {
        open(2);
        EXPECT_TRUE(showsText("4/9")) << driver.texts();
        driver.press("invite_button");
        press<InviteRequestDialogMobile>("close_button");
        driver.run(2);
    }
    open(1);
    EXPECT_EQ(standing(), "1:reward 1 2:active 4 passed");
}

TEST_F(QuestsOnTheMap, StartingALevelCancelsThePendingQuestDialog) {
    offer(1, task("level", 5, 1));
    startAsGuest(16, 0);
    goToQuests();
    driver.press("quests/1");
    Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(15), .amulets = rt::Value::record()});
    awaitLevel();
    driver.run(1);
    EXPECT_FALSE(QuestDialog::existing());
    EXPECT_EQ(standing(), "1:reward 15 passed");
}
