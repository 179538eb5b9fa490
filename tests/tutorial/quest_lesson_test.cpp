#include "quests/QuestTest.h"

#include "level/dialogs/BoosterUnlockedDialog.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "map/SettingsPanelMobile.h"
#include "quests/views/QuestDialog.h"
#include "shop/ShopDialog.h"
#include "toolkit/windows/MessageDialog.h"
#include "tutorial/HelperHF.h"

using namespace hollyfen;

namespace {

struct QuestTutorial : QuestTest {
    QuestTutorial() { showsLessons = true; }
};

} // namespace

TEST_F(QuestTutorial, StartsAfterAllWindowsAreClosed) {
    startAsGuest(16);
    Main::player.need_tutorial = 1;
    driver.press("btnPlay");
    waitForMap();
    if (!LevelInfoDialog::existingInstance()) driver.press("16");
    driver.run(5);
    EXPECT_FALSE(HelperHF::hasInstance());
    MessageDialog::getInstance().showMessage("Another one", "waits for its turn");
    driver.run(1);
    press<LevelInfoDialog>("close_button");
    press<MessageDialog>("btnShare");
    waitUntil([] { return HelperHF::onScreen; }, "the cook");

    driver.run(1.5);
    const auto& shade = dynamic_cast<const rt::Sprite&>(*driver.find("tutorial/shade"));
    const rt::DisplayObjectPtr drawn = shade.childAt(0)->sharedPointer<>();
    driver.run(1.5);
    EXPECT_EQ(shade.childAt(0), drawn.get()) << "the overlay must not be redrawn while only the arrow on the quest's icon moves";
    EXPECT_THROW(driver.touchPoint("btnAdd"), drive::ActionError)
        << "a button must not react only because it is visible through the hole";
    driver.tap({540, 1500});
    driver.resize(1920, 1080);
    driver.run(1);
    ASSERT_TRUE(HelperHF::onScreen);
    quests().activeQuest(3)->setState(QuestItem::STATE_PENDING); // only a pending quest has a button to begin it
    driver.press("quests/1");
    waitForWindow<QuestDialog>();
    driver.run(0.5);
    ASSERT_TRUE(HelperHF::hasInstance());
    EXPECT_TRUE(driver.find("tutorial/arrow_big")->isVisible());
    driver.press("skip_button");
    driver.run(1.5);
    EXPECT_FALSE(HelperHF::hasInstance());
    EXPECT_EQ(questsText(), "3:active 0 passed");
    EXPECT_FALSE(HelperHF::needTutorQuest());
    driver.press("btnSettings");
    driver.run(0.5);
    EXPECT_TRUE(Main::settingsPanelInstance->isVisible()) << "the buttons of the map must work after the lesson";
}

// The player has already tapped a level when the lesson about quests is due. The lesson must wait until the player has played
// this level.
TEST_F(QuestTutorial, DoesNotInterruptLevelThatPlayerHasTapped) {
    startLoggedIn({.level = 16, .friends = 0});
    world.setServerCondition({world::Condition::Late, 3}, "game");
    driver.press("btnPlay");
    waitForMap();
    driver.press("map/16");
    waitUntil([] { return HelperHF::hasInstance() || LevelInfoDialog::existingInstance(); }, "the level");
    EXPECT_FALSE(HelperHF::hasInstance());
    press<LevelInfoDialog>("btnPlay");
    world.setServerCondition({});
    waitForLevel();
    BubbleMain::getInstance()->endGame(BubbleMain::END_GAME_WIN);
    press<LevelCompletedResultsDialog>("close_button");
    press<BoosterUnlockedDialog>("close_button");
    waitUntil([] { return HelperHF::onScreen; }, "the cook");
    driver.press("quests/1");
    press<QuestDialog>("close_button");
    driver.run(5);
    EXPECT_FALSE(HelperHF::hasInstance() || HelperHF::needTutorQuest());
}

TEST_F(QuestTutorial, IsHiddenWhileAWindowIsOpen) {
    startAsGuest(16);
    driver.press("btnPlay");
    waitUntil([] { return HelperHF::onScreen; }, "the cook");
    ShopDialog::getInstance().show();
    driver.run(3);
    EXPECT_FALSE(HelperHF::hasInstance());
    EXPECT_TRUE(ShopDialog::isOnScreen());
    press<ShopDialog>("close_button");
    waitUntil([] { return HelperHF::onScreen; }, "the cook");
}
