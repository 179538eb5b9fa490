#include "play/GameTest.h"

#include "base/Dim.h"
#include "base/GuiEvent.h"
#include "level/BubbleMain.h"
#include "level/balls/BaseBall.h"
#include "level/dialogs/QuitLevelDialog.h"
#include "level/field/BubbleField.h"
#include "level/hud/BoilerLiquid.h"
#include "level/hud/CheckmarkCounter.h"
#include "level/hud/CounterPanel.h"
#include "level/hud/FloatingWordsLayer.h"
#include "level/hud/GamePanel.h"
#include "level/hud/MegaHarvesterPanel.h"
#include "level/hud/VegetablesPanel.h"
#include "level/mechanics/MegaHarvest.h"
#include "play/PlayedLevel.h"
#include "runtime/sound/Sound.h"
#include "social/FriendsManager.h"
#include "world/LoopbackServer.h"

#include <algorithm>
#include <cmath>

using namespace hollyfen;

namespace {

struct LevelPanelTest : GameTest {
    void SetUp() override {
        GameTest::SetUp();
        if (!IsSkipped()) start();
    }
    void openLevel(std::initializer_list<rt::Value::Member> more) {
        rt::Value level = levelRecord(5);
        for (const auto& [key, value] : more) level.set(key, value);
        Display::switchScreen(Display::GAME_SCREEN, {.level = level, .amulets = rt::Value::record()});
        driver.run(3);
        ASSERT_TRUE(GamePanel::instance);
    }
    static rt::Value targets(std::initializer_list<rt::Value::Member> keys) { return rt::Value::record(keys); }
    static BaseBall& pieceOfType(int type) {
        const BubbleField& field = *BubbleField::getInstance();
        for (int i = 0; i < 64; ++i)
            if (BaseBall* const ball = field.cellAt(i % 8, i / 8).ball().get(); ball && ball->type == type) return *ball;
        throw std::out_of_range("no such piece on the field");
    }
    static int& score() { return BubbleMain::getInstance()->gameState->score; }
    int playedStarSoundCount() const {
        const auto played = rt::sound().takePlayedSounds();
        return int(
            std::ranges::count_if(played, [](const std::string& file) { return file.find("star_get") != std::string::npos; }));
    }
};

} // namespace

TEST(ScoreDisplay, FillsUpAsScoreGrows) {
    struct Case {
        std::vector<int> targets;
        int score;
        double expected;
    };
    for (const auto& [targets, score, expected] : {Case{{100, 150, 200}, 0, 0.01},
                                                   {{100, 150, 200}, 99, 0.1882},
                                                   {{100, 150, 200}, 100, 0.25},
                                                   {{100, 150, 200}, 150, 0.52},
                                                   {{100, 150, 200}, 200, 0.85},
                                                   {{100, 150, 200}, 220, 0.925},
                                                   {{100, 150, 200}, 240, 1},
                                                   {{100, 150, 200}, 900, 1},
                                                   {{0, 0, 0}, 0, 1},
                                                   {{100, 100, 100}, 100, 0.85},
                                                   {{0, 50, 100}, 0, 0.25}})
        EXPECT_NEAR(GamePanel::scoreProgress(score, targets), expected, 1e-9)
            << "score " << score << ", targets " << targets[0] << " " << targets[1] << " " << targets[2];
}

TEST_F(LevelPanelTest, AvatarAndStarsShowTheScoreProgress) {
    openLevel({{"scoreTargets", rt::Value::list({100, 150, 200})}});
    const auto* const juice = dynamic_cast<BoilerLiquid*>(dynamic_cast<rt::Sprite*>(driver.find("boiler/boiler_bg"))->childAt(0));
    ASSERT_TRUE(juice);
    playedStarSoundCount();
    struct Case {
        int score, picture, stars;
    };
    for (const auto& [score, picture, stars] :
         {Case{0, 93, 0}, {99, 70, 0}, {100, 62, 1}, {150, 27, 1}, {149, 28, 0}, {200, -15, 1}, {220, -20, 0}, {240, -20, 0}}) {
        SCOPED_TRACE(score);
        LevelPanelTest::score() = score;
        Display::dispEvent(GuiEvent::UPDATE_SCORE);
        driver.run(1.2);
        EXPECT_EQ(driver.find("panelPoints/ava")->y(), picture);
        const double height = juice->localBounds().height;
        EXPECT_EQ(juice->surfaceY(), std::trunc(height * (1 - GamePanel::scoreProgress(score, {100, 150, 200})) - 5));
        EXPECT_EQ(playedStarSoundCount(), stars);
    }
}

TEST_F(LevelPanelTest, PieceCounterContinuesAfterTargetIsMet) {
    openLevel({{"questRequirements", targets({{"4", 9}, {"c20", 5}, {"6", 4}})}});
    ASSERT_EQ(levelTargets().requiredItems()[0].key, "c20") << "targets for cells must come before targets for pieces";
    for (int i = 0; i < 9; ++i) levelTargets().addCollectedItem(pieceOfType(4));
    pieceOfType(4).setExtraValue(2);
    levelTargets().addCollectedItem(pieceOfType(4));
    driver.run(0.1);
    const CounterPanel::Counter& tomatoes = *CounterPanel::instance->counterOf("4");
    EXPECT_EQ(tomatoes.label->text(), "12/9");
    EXPECT_TRUE(tomatoes.checkmark->isVisible());
    EXPECT_EQ(score(), 66);
    EXPECT_NE(driver.visibleTexts().find("66 %"), std::string::npos);
    EXPECT_FALSE(levelTargets().checkTargets());

    const auto checkInItsPlace = [&tomatoes] {
        return tomatoes.checkmark->parent()->localToOther(tomatoes.checkmark->position(), *tomatoes.image->parent());
    };
    const rt::Point before = checkInItsPlace();
    driver.resize(1920, 1080);
    driver.run(0.5);
    EXPECT_NEAR(checkInItsPlace().x, before.x, 0.01);
    EXPECT_NEAR(checkInItsPlace().y, before.y, 0.01);
}

TEST_F(LevelPanelTest, ProgressOfFifthTargetIsTrackedButNotShown) {
    openLevel({{"questRequirements", targets({{"1", 2}, {"2", 2}, {"3", 2}, {"4", 2}, {"5", 2}})}});
    EXPECT_FALSE(CounterPanel::instance->counterOf("5"));
    for (int i = 0; i < 2; ++i) levelTargets().addCollectedItem(pieceOfType(5));
    EXPECT_EQ(levelTargets().requiredItems()[4].collectedCount, 2);
    EXPECT_EQ(score(), 20);
    EXPECT_EQ(levelTargets().getCounterPosition("5"), rt::Point());
}

TEST_F(LevelPanelTest, IconsOfTargetsAreCentredInBossLevels) {
    openLevel({{"type", "boss"}, {"questRequirements", targets({{"1", 9}, {"2", 9}, {"3", 9}, {"4", 9}})}});
    GamePanel& panel = *GamePanel::instance;
    for (int wanted = 4; wanted > 0; --wanted) {
        for (const auto& [width, height] : {std::pair{1080, 1920}, {1920, 1080}}) {
            driver.resize(width, height);
            driver.run(0.5);
            rt::Rect places;
            for (int i = 1; i <= wanted; ++i) places = places.united(panel.getChild(fmt::format("count{}", i)).bounds());
            const rt::Point middle = panel.getChild<VegetablesPanel>("bg_veg").currBGImage->boundsIn(panel).centre();
            EXPECT_NEAR(places.centre().x, middle.x, 8) << wanted << " targets at a screen width of " << width;
            EXPECT_NEAR(places.centre().y, middle.y, 3) << wanted << " targets at a screen width of " << width;
        }
        panel.getChild(fmt::format("count{}", wanted)).setVisible(false);
    }
}

TEST_F(LevelPanelTest, LevelWithoutTargetsStillHasAScore) {
    openLevel({{"questRequirements", targets({})}});
    EXPECT_TRUE(levelTargets().checkTargets());
    levelTargets().addingScore();
    EXPECT_EQ(score(), 5);
}

TEST_F(LevelPanelTest, DisposingAFlyingPieceEndsItsFlight) {
    openLevel({});
    const auto stays = rt::make<rt::Sprite>(), lost = rt::make<rt::Sprite>();
    for (const auto& flying : {stays, lost}) {
        BubbleMain::getInstance()->add(flying);
        levelTargets().registerFlyingToCounterElement(*flying);
        GamePanel::instance->topLayer->add(flying); // moving the piece to another layer must not end its flight
    }
    driver.run(0.1);
    EXPECT_EQ(levelTargets().countFlyElementsNow(), 2);
    lost->dispose();
    driver.run(0.1);
    EXPECT_EQ(levelTargets().countFlyElementsNow(), 1);
    levelTargets().unregisterFlyingToCounterElement(*stays);
    EXPECT_EQ(levelTargets().countFlyElementsNow(), 0);
}

TEST_F(LevelPanelTest, RotatingTheScreenBackRestoresTheLayout) {
    const auto places = [this] {
        return driver.objectTree("panelPoints") + driver.objectTree("panelMoves") + driver.objectTree("count2");
    };
    openLevel({});
    levelTargets().addCollectedItem(pieceOfType(2));
    driver.run(2);
    const std::string upright = places();
    const rt::Point field = BubbleMain::getInstance()->position();
    driver.resize(1920, 1080);
    driver.run(1);
    EXPECT_NE(places(), upright);
    driver.resize(1080, 1920);
    driver.run(1);
    EXPECT_EQ(places(), upright);
    EXPECT_EQ(BubbleMain::getInstance()->position(), field);
}

TEST_F(LevelPanelTest, ScoreDisplayAndSettingsFitSquareAndWideScreens) {
    openLevel({});
    for (const auto& [width, height] : {std::pair{900, 900}, {900, 1000}, {1000, 900}, {2400, 600}}) {
        SCOPED_TRACE(fmt::format("{} x {}", width, height));
        driver.resize(width, height);
        driver.run(1);
        driver.pressKey("menu");
        driver.run(1);
        EXPECT_GE(GamePanel::instance->getChild("panelPoints").boundsIn(rt::stage()).top(), 0);
        for (const char* const name : {"btnMusic", "btnSound", "btnExit"}) EXPECT_NO_THROW(driver.touchPoint(name)) << name;
        driver.pressKey("menu");
        driver.run(1);
    }
}

// -- Friends

TEST_F(LevelPanelTest, AtMostThreeFriendsAreShown) {
    LoopbackServer slow([](const std::string&) {
        usleep(200'000);
        return LoopbackServer::createResponse("200 OK", rt::Bitmap(4, 4).png());
    });
    rt::Value top = rt::Value::list({rt::Value::record({{"user_id", Main::player.user_id}, {"score", 150}})});
    for (const char* const id : {"a", "b", "c", "d"}) {
        const auto user = std::make_shared<SocApiUser>();
        user->network_id = id;
        user->photo = slow.url("/" + user->network_id);
        FriendsManager::instance().addAppFriend(user);
        top.push(rt::Value::record({{"user_id", id}, {"score", 900}}));
    }
    GamePanel::friendScores = top;
    openLevel({});
    int friends = 0;
    for (const rt::DisplayObjectPtr& child : GamePanel::instance->panelPoints->childList()) {
        if (child->scaleX() != 0.5 || !dynamic_cast<Container*>(child.get()) ||
            !dynamic_cast<Container*>(child.get())->hasChild("vip_sticker"))
            continue;
        ++friends;
        EXPECT_EQ(child->y(), -22);
    }
    EXPECT_EQ(friends, 3);

    GamePanel::friendScores = rt::Value::list({rt::Value::record({{"user_id", "nobody"}, {"score", 1}})});
    openLevel({}); // opens a second level while the first level is still loading the pictures of the friends
    EXPECT_EQ(GamePanel::instance->panelPoints->childAt(GamePanel::instance->panelPoints->childCount() - 1)->name(), "ava");
    driver.run(2);
    GamePanel::friendScores = {};
}

// -- Floating words, sounds and the bonus round

TEST_F(LevelPanelTest, LeavingTheLevelRemovesFloatingWords) {
    openLevel({});
    const rt::Weak<rt::Sprite> words = FloatingWordsLayer::instance.get();
    QuitLevelDialog::getInstance();
    FloatingWordsLayer::showComboScore(3, 100, 100);
    EXPECT_TRUE(words->isInside(*BubbleMain::getInstance())) << "the words must stay below the quit dialog";
    QuitLevelDialog::getInstance().destruct();
    FloatingWordsLayer::showComboScore(3, 100, 100);
    EXPECT_FALSE(words->isInside(*BubbleMain::getInstance()));
    driver.run(0.3);
    Display::switchScreen(Display::MENU_SCREEN);
    Display::getInstance().hideMainGame();
    driver.run(0.1);
    EXPECT_FALSE(words);
    FloatingWordsLayer::playComboSounds(2);
}

TEST_F(LevelPanelTest, SoundOfAMatchRisesInPitchDuringACascade) {
    openLevel({});
    using Played = std::vector<std::string>;
    for (const auto& [step, expected] : {std::pair{1, Played{"upline1"}},
                                         {2, {"veg_voice_surp_01", "upline2"}},
                                         {4, {"veg_voice_surp_03", "upline4"}},
                                         {7, {"upline7"}},
                                         {9, {"upline7"}}}) {
        driver.run(0.1); // needed because the game plays the same sound only once in 1/60 s
        rt::sound().takePlayedSounds();
        FloatingWordsLayer::playComboSounds(step);
        EXPECT_EQ(rt::sound().takePlayedSounds(), expected) << "match " << step << " of the move";
    }
}

TEST_F(LevelPanelTest, PanelOfBonusRoundIsCentredAfterAResize) {
    openLevel({});
    MegaHarvesterPanel& panel = MegaHarvesterPanel::getInstance();
    panel.show();
    driver.run(0.2);
    driver.resize(1920, 1080);
    driver.run(0.6);
    EXPECT_NEAR(panel.x() + panel.dialogBounds().width / 2, Dim::guiRect.width / 2, 1);
    EXPECT_NEAR(panel.y() + panel.dialogBounds().height / 2, Dim::guiRect.height / 2, 1);
}

TEST_F(LevelPanelTest, LeavingTheLevelEndsTheBonusRound) {
    // Leaves the level while the bonus round is announced, or after the announcement but before the first bomb appears.
    for (const double leaveAfter : {1.0, 2.4}) {
        SCOPED_TRACE(leaveAfter);
        openLevel({});
        MegaHarvesterPanel::getInstance().show();
        driver.run(leaveAfter);
        EXPECT_EQ(MegaHarvesterPanel::PanelOnScreen, leaveAfter < 2);
        EXPECT_EQ(MegaHarvest::isActive(), leaveAfter > 2);
        Display::getInstance().hideMainGame();
        EXPECT_FALSE(MegaHarvesterPanel::PanelOnScreen);
        EXPECT_FALSE(MegaHarvest::isActive());
        driver.run(3);
        EXPECT_FALSE(MegaHarvest::isActive());
        EXPECT_FALSE(MegaHarvesterPanel::hasInstance());
    }
}
