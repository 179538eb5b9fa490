#include "level/dialogs/LevelDialogTest.h"

#include "app/SimulatedPlayer.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/EndGameDialogManager.h"
#include "level/balls/BallImage.h"
#include "level/balls/BaseBall.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelInfoDialog.h"
#include "level/hud/GamePanel.h"
#include "shop/ReturnGoldPopup.h"
#include "tutorial/HelperHF.h"

#include <fmt/format.h>

using namespace hollyfen;

namespace {

using Move = LevelPlayer::Move;
using rt::Value;

constexpr int fieldSize = BubbleField::FIELD_SIZE;
constexpr Move firstSwap{3, 0, true}, secondSwap{3, 5, true}; // the swaps that the lesson of level 1 asks for
constexpr const char* boosterButtons[] = {"pick", "locust", "plus1", "cat"};

struct TutorialLessons : LevelDialogTest {
    TutorialLessons() { showsLessons = true; }

    // Opens the level for a player who has just reached it and owns every booster.
    void openLevel(const Value& record) {
        Main::player.setLevel(record["id"].integer());
        Main::player.level_played = Value::list();
        for (const char* const name : boosterButtons)
            UserBoosters::addBooster(ShopListItems::getInstance().getBoosterByName(name)->numericId(), 1);
        openLevelOnScreen(driver, record);
    }
    bool hasShownHint = false; // set by waitForStep(): true if pieces have shaken during the current step of the lesson
    // Waits for the next step of the lesson. Returns false if the lesson has ended.
    bool waitForStep() {
        waitUntil([] { return HelperHF::onScreen || !HelperHF::onScreenSessionHelper; }, "the next step");
        hasShownHint = false;
        for (int tenth = 0; HelperHF::onScreen && tenth < 10; ++tenth, driver.run(0.1)) hasShownHint |= anyPieceShakes();
        return HelperHF::onScreen;
    }

    rt::Point centreOfCell(int column, int row) const {
        return levelPlayer.field().toGlobal(levelPlayer.field().cellAt(column, row).getCenterPoint());
    }
    void swipe(const Move& move) {
        driver.swipe(centreOfCell(move.column, move.row), centreOfCell(move.column + !move.down, move.row + move.down));
    }
    int movesMade() const { return levelPlayer.level().gameState->movesUsed; }
    bool canPress(const char* button) const {
        const rt::DisplayObject* const found = driver.find(button);
        return found && !driver.pathTo(*found).empty();
    }
    template <class Wanted>
    std::optional<rt::Point> findCell(Wanted wanted) const {
        for (int row = 0; row < fieldSize; ++row)
            for (int column = 0; column < fieldSize; ++column)
                if (wanted(column, row)) return centreOfCell(column, row);
        return std::nullopt;
    }
    bool anyPieceShakes() const {
        const auto tilts = [this](int column, int row) {
            const BallPtr& piece = levelPlayer.field().getBallByPosition(column, row);
            return piece && piece->currentImage && std::abs(piece->currentImage->rotation()) > 0.2;
        };
        return findCell(tilts).has_value();
    }
    void acceptBooster() { driver.press(GamePanel::returnAcceptBoosterBtn()->name()); }

    // Does what the current step of the lesson asks the player to do.
    void completeStep() {
        const auto booster = std::ranges::find_if(boosterButtons, [this](const char* name) { return canPress(name); });
        if (booster != std::end(boosterButtons)) return SimulatedPlayer(driver).completeBoosterLesson(*booster);
        if (const std::vector<Move> allowed = levelPlayer.movesAllowedByLesson(); !allowed.empty()) return swipe(allowed.front());
        driver.tap(findCell(HelperHF::canMoveTo).value_or(rt::Point{5, 5}));
        driver.run(0.5);
        const auto takesPotion = [this](int column, int row) {
            return BubbleCell::isVulnerableToCauldronPotion(levelPlayer.field().cellAt(column, row));
        };
        if (levelPlayer.field().isCauldronJugActive) driver.tap(findCell(takesPotion).value());
    }

    static bool isLessonSeen(int level) { return HelperHF::getPropertyFromSO(fmt::format("{}_t_", level)); }
    static bool isCovered(rt::Point point) { return dynamic_cast<const HelperHF*>(rt::stage().hitTest(point)); }
    int superPieceCount() const {
        int count = 0;
        findCell([&](int column, int row) {
            const BallPtr& piece = levelPlayer.field().getBallByPosition(column, row);
            count += piece && piece->isSuper();
            return false;
        });
        return count;
    }
};

// Returns the record of level 1 with the given changes.
Value changedFirstLevel(std::initializer_list<std::pair<const char*, Value>> changes) {
    Value record = levelRecord(1);
    for (const auto& [key, value] : changes) record.set(key, value);
    return record;
}

Value matrixWithMarkedRow(int marked, int mark) {
    Value matrix = Value::list();
    for (int row = 0; row < fieldSize; ++row) {
        const int code = row == marked ? mark : 0;
        matrix.push(Value::list({code, code, code, code, code, code, code, code}));
    }
    return matrix;
}

struct EveryTutorialLesson : TutorialLessons, testing::WithParamInterface<int> {};

} // namespace

TEST_F(TutorialLessons, FirstStepWaitsUntilTheOpenWindowCloses) {
    startAsGuest();
    driver.press("btnPlay");
    waitUntil([] { return LevelPlayer::hasLevel(); }, "the level");
    ReturnGoldPopup::getInstance().show();
    waitUntil([] { return HelperHF::onScreenSessionHelper; }, "the lesson");
    driver.run(1);
    ASSERT_FALSE(HelperHF::onScreen);
    driver.press("btnAccept");
    ASSERT_TRUE(waitForStep());
    EXPECT_TRUE(showsText("three tomatoes"));
    swipe(firstSwap);
    EXPECT_EQ(movesMade(), 1);
}

TEST_F(TutorialLessons, FirstLevelAcceptsOnlyTheMarkedSwap) {
    startAsGuest();
    driver.press("btnPlay");
    waitForLevel();
    ASSERT_TRUE(waitForStep());
    EXPECT_TRUE(showsText("three tomatoes"));
    for (const Move& move : levelPlayer.possibleMoves())
        if (move != firstSwap) swipe(move);
    // Try to swap the lower marked piece with the piece to its right. The lesson highlights both pieces, but must not accept this
    // swap.
    swipe({3, 1, false});
    driver.pressKey("back");
    driver.run(1.5);
    EXPECT_EQ(movesMade(), 0);
    EXPECT_TRUE(HelperHF::onScreen);
    EXPECT_FALSE(levelPlayer.level().isPaused());

    swipe(firstSwap);
    EXPECT_EQ(movesMade(), 1) << "the first swipe on the marked pieces must swap them";
    ASSERT_TRUE(waitForStep());
    swipe(secondSwap);
    ASSERT_TRUE(waitForStep());
    EXPECT_FALSE(isLessonSeen(1));
    swipe(levelPlayer.possibleMoves().back());
    EXPECT_FALSE(waitForStep());
    EXPECT_EQ(movesMade(), 3);
    driver.quit();

    start();
    EXPECT_TRUE(isLessonSeen(1));
    openLevel(levelRecord(1));
    driver.run(1);
    EXPECT_FALSE(HelperHF::hasInstance());

    HelperHF::seeHelperNow = true;
    openLevel(levelRecord(1));
    EXPECT_TRUE(waitForStep()) << "with `forceHelper`, the lesson must be shown again";
    HelperHF::seeHelperNow = false;
}

TEST_F(TutorialLessons, LessonIsRepeatedAfterGameIsKilled) {
    startAsGuest();
    // If the game is killed during a lesson, the save only contains the information that the level was started. Create such a
    // save.
    Main::player.addLevelToPlayed(1);
    driver.press("btnPlay");
    waitForLevel();
    EXPECT_TRUE(waitForStep());
}

TEST_F(TutorialLessons, LessonIsRepeatedAfterPlayerQuits) {
    startAsGuest();
    for (const bool betweenSteps : {false, true, false}) {
        driver.press("btnPlay");
        waitForLevel();
        ASSERT_TRUE(waitForStep());
        if (betweenSteps) swipe(firstSwap);
        driver.quit();
        start();
    }
    EXPECT_FALSE(isLessonSeen(1));
}

TEST_F(TutorialLessons, UnfinishedLessonDoesNotBlockTheNextLevel) {
    startAsGuest();
    const std::pair<Value, int> cases[] = {
        {changedFirstLevel({{"questRequirements", Value::record({{"4", 3}})}}), BubbleMain::END_GAME_WIN},
        {changedFirstLevel({{"moveLimit", 1}}), BubbleMain::END_GAME_LOSE_MOVE}};
    for (const auto& [record, end] : cases) {
        HelperHF::savePropertyToSO("1_t_", false);
        openLevel(record);
        ASSERT_TRUE(waitForStep());
        swipe(firstSwap);
        waitUntil([this] { return levelPlayer.hasEnded(); }, "the end");
        EXPECT_EQ(levelPlayer.level().outcome(), end);
        driver.run(1);
        EXPECT_FALSE(HelperHF::hasInstance());

        openLevelOnScreen(driver, levelRecord(15));
        swipe(levelPlayer.possibleMoves().front());
        EXPECT_EQ(movesMade(), 1);
        waitUntil([this] { return levelPlayer.isOpen(); }, "the field");
        driver.pressKey("back");
        EXPECT_TRUE(levelPlayer.level().isPaused());
        EXPECT_TRUE(isLessonSeen(1));
        EXPECT_FALSE(isLessonSeen(15));
    }
}

TEST_P(EveryTutorialLesson, CanBeCompletedByTouch) {
    constexpr int levelsOfLocation = 15;
    startAsGuest();
    for (const int level : levelNumbers()) {
        const Value record = levelRecord(level);
        if ((level - 1) / levelsOfLocation != GetParam() || !record.has("suggestCord_step1")) continue;
        SCOPED_TRACE(fmt::format("level {}", level));
        level % 2 ? driver.resize(1080, 1920) : driver.resize(1920, 1080);
        openLevel(record);
        ASSERT_TRUE(HelperHF::onScreen);
        while (waitForStep()) {
            const rt::Rect cook = driver.find("tutorial/helper")->boundsIn(rt::stage());
            EXPECT_GT(std::min(cook.x, cook.y), -1);
            EXPECT_FALSE(showsText("tutor_TB2")) << "the cook must say the translated text and not its key";
            EXPECT_EQ(hasShownHint, !levelPlayer.movesAllowedByLesson().empty())
                << "pieces must shake if and only if the step asks for a swap";
            completeStep();
            driver.run(0.1);
            ASSERT_FALSE(HelperHF::onScreen) << "the player's action must end the step; texts on the screen:\n"
                                             << driver.visibleTexts();
        }
        EXPECT_TRUE(isLessonSeen(level));
        waitUntil([this] { return levelPlayer.isOpen() || levelPlayer.hasEnded(); }, "the field");
    }
}
INSTANTIATE_TEST_SUITE_P(All, EveryTutorialLesson, testing::Range(0, 8));

TEST_F(TutorialLessons, ImpossibleStepIsSkipped) {
    startAsGuest();
    const int rowWithoutPieces = 7;
    openLevel(changedFirstLevel(
        {{"suggestCord_step1", matrixWithMarkedRow(0, 1)}, {"suggestCord_step2", matrixWithMarkedRow(rowWithoutPieces, 2)}}));
    ASSERT_TRUE(waitForStep());
    driver.tap({5, 5});
    ASSERT_TRUE(waitForStep()) << "the lesson must skip the second step and show the third step";
    EXPECT_TRUE(showsText("your turn")) << "texts on the screen:\n" << driver.visibleTexts();
}

TEST_F(TutorialLessons, LevelTimerIsPausedDuringALesson) {
    startAsGuest();
    openLevel(changedFirstLevel({{"type", Game::ON_TIME}, {"timeLimit", 60}}));
    ASSERT_TRUE(waitForStep());
    driver.tap(centreOfCell(3, 0));
    driver.run(3);
    EXPECT_EQ(levelPlayer.level().gameState->timeLeft(), 60);
    while (waitForStep()) completeStep();
    EXPECT_TRUE(levelPlayer.level().isCountingDown());
}

TEST_F(TutorialLessons, AmuletBonusWaitsUntilTheLessonEnds) {
    startAsGuest();
    UserBoosters::addBooster(ShopListItems::AMULET_OF_DESTRUCTION, 1, Value::record({{"days", 1000}}));
    openLevel(changedFirstLevel(
        {{"suggestCord_step2", {}}, {"helper_step2_text", {}}, {"suggestCord_step3", {}}, {"helper_step3_text", {}}}));
    ASSERT_TRUE(waitForStep());
    EXPECT_EQ(superPieceCount(), 0);
    swipe(firstSwap);
    waitUntil([this] { return superPieceCount() > 0; }, "the special piece from the amulet");

    openLevel(levelRecord(1));
    driver.run(1);
    EXPECT_FALSE(HelperHF::hasInstance());
    EXPECT_EQ(superPieceCount(), 1);
}

TEST_F(TutorialLessons, MagicWandLessonAcceptsOnlyTheMarkedCell) {
    startAsGuest(3);
    openLevelOnScreen(driver, levelRecord(3));
    EXPECT_FALSE(HelperHF::hasInstance());

    HelperHF::savePropertyToSO("3_t_", false);
    openLevel(levelRecord(3));
    ASSERT_TRUE(waitForStep());
    EXPECT_FALSE(canPress("locust"));
    driver.press("pick");
    driver.run(1.5);
    EXPECT_TRUE(HelperHF::getPropertyFromSO("pickInGameHintWasShown"));
    const BaseBall* const taught = levelPlayer.field().getBallByPosition(3, 3).get();
    driver.tap(centreOfCell(1, 6));
    driver.pressKey("back");
    driver.resize(1920, 1080);
    driver.run(1);
    acceptBooster();
    waitUntil([&] { return levelPlayer.field().getBallByPosition(3, 3).get() != taught; }, "the effect of the magic wand");
    EXPECT_FALSE(waitForStep());
    EXPECT_EQ(UserBoosters::getCountById(ShopListItems::BOOST_PICK), 0);
}

TEST_F(TutorialLessons, OverlayAdaptsToScreenRotation) {
    startAsGuest();
    openLevel(levelRecord(1));
    ASSERT_TRUE(waitForStep());
    driver.resize(1920, 1080);
    driver.run(1);
    const rt::Rect shade = driver.find("tutorial/shade")->boundsIn(rt::stage());
    EXPECT_TRUE(shade.contains({1, 1}) && shade.contains({1919, 1079}));
    EXPECT_TRUE(isCovered(centreOfCell(2, 1)));
    EXPECT_TRUE(showsText("three tomatoes"));
    swipe(firstSwap);
    EXPECT_EQ(movesMade(), 1);
}

// The player closes the results window of the first level before the window has counted all stars. The lesson on the map must be
// shown nevertheless.
TEST_F(TutorialLessons, MapLessonLeadsToTheSecondLevel) {
    startAsGuest();
    driver.press("btnPlay");
    waitForLevel();
    for (; !levelPlayer.hasEnded(); driver.run(0.5))
        if (levelPlayer.isOpen()) levelPlayer.makeGoodMove();
    press<LevelCompletedResultsDialog>("btnContinue");
    waitUntil([] { return HelperHF::onScreen; }, "the cook");
    driver.run(4);
    EXPECT_FALSE(LevelInfoDialog::isOpen());
    EXPECT_FALSE(HelperHF::isNeedShowMapTotor());
    driver.tap({5, 5});
    press<LevelInfoDialog>("btnPlay");
    waitForLevel();
    EXPECT_EQ(levelPlayer.level().gameState->level, 2);
}

// A server response or a save from another device can move the player past level 2 at any time.
TEST_F(TutorialLessons, MapLessonAppearsOnlyIfLevelTwoIsNext) {
    startAsGuest(2);
    goToMap();
    for (const int level : {9, 2, 9}) {
        Main::player.setLevel(level);
        EndGameDialogManager::showMapTutorialAfterFirstWin(1);
        driver.run(0.1);
        EXPECT_EQ(HelperHF::hasInstance(), level == 2);
    }
}
