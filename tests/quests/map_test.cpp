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
    void openQuest(int slot = 1) {
        driver.press("quests/" + std::to_string(slot));
        waitForWindow<QuestDialog>();
    }
    void pressMainButton() {
        press<QuestDialog>("skip_button");
        driver.run(2);
    }
    // Waits until the quests' icons have stopped moving. Then returns the ids of the quests from top to bottom, for example
    // "123".
    std::string questIconIds() {
        driver.run(1);
        std::string ids;
        for (int slot = 1; const auto* icon = dynamic_cast<QuestListItemView*>(driver.find("quests/" + std::to_string(slot)));
             ++slot) {
            EXPECT_DOUBLE_EQ(icon->x(), -250);
            EXPECT_DOUBLE_EQ(icon->y(), (slot - 1) * (icon->heightWithoutAnimation() + 11));
            ids += std::to_string(icon->quest().quest_id);
        }
        return ids;
    }
    std::string statusLabelText() const { // returns the text on the status label of the uppermost quest icon
        if (!driver.find("quests/1/status")->isVisible()) return "none";
        return dynamic_cast<rt::Text&>(*driver.find("quests/1/status/text")).text();
    }
};

} // namespace

TEST_F(QuestsOnTheMap, CompletingTheFirstQuestPaysItsReward) {
    startAsGuest(16, 0);
    driver.press("btnPlay");
    waitUntil([] { return Display::isMap(); }, "the map");
    driver.run(1.5);
    EXPECT_FALSE(driver.find("quests"));
    driver.run(0.9);
    ASSERT_TRUE(driver.find("quests/1"));
    EXPECT_LT(driver.find("quests/1")->x(), -250);
    EXPECT_EQ(questIconIds(), "3");
    EXPECT_EQ(statusLabelText(), "New");

    openQuest();
    EXPECT_TRUE(showsText("Raise 30 butterflies") && showsText("0/30"));
    driver.press("close_button");
    driver.run(2);
    EXPECT_EQ(statusLabelText(), "none");
    quests().trackProgress(QuestEvent::BUTTER_FLY, 29, 10);

    openLevelOnScreen(driver, levelRecord(replaceInRow(fieldWithoutMatches, 0, 0, "602 602 1 602"),
                                          parseJson(R"({"id": 12, "moveLimit": 1, "questRequirements": {"10": 1}})")));
    levelPlayer.makeMove({2, 0, false});
    press<LevelCompletedResultsDialog>("close_button");
    driver.run(5);
    EXPECT_EQ(questsText(), "3:done 30 passed");
    EXPECT_EQ(statusLabelText(), "Done");

    openQuest();
    EXPECT_FALSE(driver.find("close_button")->isVisible());
    pressMainButton();
    EXPECT_EQ(Main::player.coins(), 5);
    EXPECT_EQ(questsText(), "4:new 0 passed 3");
    EXPECT_EQ(questIconIds(), "4");
    EXPECT_FALSE(Dialog::hasAnyDialog()) << "a guest should not be asked to share the completed quest";
}

TEST_F(QuestsOnTheMap, SkippingAQuestCostsGold) {
    startAsGuest(16, 2);
    goToMapWithQuests();
    openQuest();
    pressMainButton();
    press<PurchaseProofPopUp>("buy_button");
    waitForWindow<BuySeedsPopup>();
    EXPECT_EQ(questsText(), "3:active 0 passed");
    EXPECT_EQ(Main::player.coins(), 2);

    while (Dialog::hasAnyDialog()) driver.pressKey("back"), driver.run(1.5);
    Connection::addCoins(1);
    openQuest();
    pressMainButton();
    press<PurchaseProofPopUp>("buy_button");
    driver.run(2);
    EXPECT_EQ(questsText(), "4:new 0 passed 3");
    EXPECT_EQ(Main::player.coins(), 0);
}

TEST_F(QuestsOnTheMap, PlayerIsNotChargedForSkippingACompletedQuest) {
    startAsGuest(16, 3);
    goToMapWithQuests();
    openQuest();
    pressMainButton();
    quests().trackProgress(QuestEvent::BUTTER_FLY, 30, 10);
    press<PurchaseProofPopUp>("buy_button");
    driver.run(2);
    EXPECT_EQ(questsText(), "3:done 30 passed");
    EXPECT_EQ(Main::player.coins(), 3);
}

TEST_F(QuestsOnTheMap, RewardIsPaidOnceDespiteScreenRotation) {
    addQuest(3, taskJson("send_life", 1));
    addQuest(4, taskJson("level", 5, 1)).set("reward", rt::Value::record());
    startLoggedIn({.level = 16, .gold = 10});
    goToMapWithQuests();
    openQuest();
    quests().trackProgress(QuestEvent::SEND_LIFE, 3);
    EXPECT_TRUE(showsText(LangManager::get("accept")) && showsText("1/1"));
    driver.resize(1920, 1080);
    driver.run(2);
    EXPECT_TRUE(showsText(LangManager::get("accept")));
    EXPECT_EQ(Main::player.coins(), 10);

    driver.pressKey("back");
    driver.run(0.1);
    driver.resize(1080, 1920);
    driver.run(3);
    EXPECT_FALSE(QuestDialog::existingInstance());
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 17);

    openQuest(); // opens quest 4, whose condition is already met and which has no reward
    driver.pressKey("back");
    driver.run(2);
    EXPECT_EQ(questsText(), "passed 3 4");
    EXPECT_EQ(Main::player.coins(), 17);
}

TEST_F(QuestsOnTheMap, AcceptingRewardPaysGoldAndCreatesOneSocialPost) {
    addQuest(3, taskJson("send_life", 1));
    startLoggedIn({.level = 16, .gold = 10});
    goToMapWithQuests();
    openQuest();
    quests().trackProgress(QuestEvent::SEND_LIFE, 1);
    pressMainButton();
    EXPECT_EQ(myAccount()["user"]["coins"].integer(), 17);
    int posts = 0;
    for (const auto& [function, arguments] : driver.fakeDevice.socialNetwork->calls) posts += function == "showFeedDialog";
    EXPECT_EQ(posts, 1);
}

TEST_F(QuestsOnTheMap, IconOfNewQuestAppearsAtTheTop) {
    for (const int id : {1, 2, 3}) addQuest(id, taskJson("send_life", 9));
    addQuest(4, taskJson("send_life", 9), taskJson("level", 17, 1));
    addQuest(5, taskJson("send_life", 9), questCompletionTaskJson(3));
    startAsGuest(16);
    goToMapWithQuests();
    EXPECT_EQ(questIconIds(), "123");
    quests().trackStart(QuestEvent::LEVEL, 17);
    EXPECT_EQ(questIconIds(), "4123");
    quests().activeQuest(1)->setState(QuestItem::STATE_ACTIVE);
    EXPECT_EQ(questIconIds(), "1234");
    QuestManager::buyQuest(2);
    EXPECT_EQ(questIconIds(), "134");
    QuestManager::buyQuest(3);
    EXPECT_EQ(questIconIds(), "145");

    const rt::Point icon = driver.touchPoint("quests/1");
    driver.swipe(icon, icon + rt::Point{0, 75});
    driver.run(1);
    EXPECT_FALSE(QuestDialog::existingInstance());
}

TEST_F(QuestsOnTheMap, EveryShippedQuestCanStart) {
    startAsGuest(120, 9999);
    goToMapWithQuests();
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
    goToMapWithQuests();
    EXPECT_FALSE(driver.find("quests"));
    Connection::endGame(15, 100, BubbleMain::END_GAME_WIN);
    driver.run(3);
    EXPECT_EQ(questIconIds(), "3");
}

TEST_F(QuestsOnTheMap, QuestDialogCountsFriendsWhoPlayTheGame) {
    addQuest(1, taskJson("group", 1, 1));
    addQuest(2, taskJson("app_friends", 9)).set("needSocialConnect", true);
    startLoggedIn({.network = "okm", .level = 16, .friends = 4}); // only this social network supports groups
    goToMapWithQuests();
    for (int visit = 0; visit < 2; ++visit) {
        openQuest(2);
        EXPECT_TRUE(showsText("4/9")) << driver.visibleTexts();
        driver.press("invite_button");
        press<InviteRequestDialogMobile>("close_button");
        driver.run(2);
    }
    openQuest(1);
    EXPECT_EQ(questsText(), "1:reward 1 2:active 4 passed");
}

TEST_F(QuestsOnTheMap, StartingALevelCancelsThePendingQuestDialog) {
    addQuest(1, taskJson("level", 5, 1));
    startAsGuest(16, 0);
    goToMapWithQuests();
    driver.press("quests/1");
    Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(15), .amulets = rt::Value::record()});
    waitForLevel();
    driver.run(1);
    EXPECT_FALSE(QuestDialog::existingInstance());
    EXPECT_EQ(questsText(), "1:reward 15 passed");
}
