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

constexpr int size = BubbleField::FIELD_SIZE;
constexpr Move firstSwap{3, 0, true}, secondSwap{3, 5, true}; // the swaps that the lesson of level 1 asks for
constexpr const char* boosterButtons[] = {"pick", "locust", "plus1", "cat"};

struct TutorialLessons : LevelDialogTest {
    TutorialLessons() { withLessons = true; }

    // Opens the level for a player who has just reached it and owns every booster.
    void open(const Value& record) {
        Main::player.setLevel(record["id"].integer());
        Main::player.level_played = Value::list();
        for (const char* const name : boosterButtons)
            UserBoosters::addBooster(ShopListItems::getInstance().getBoosterByName(name)->number(), 1);
        openOnScreen(driver, record);
    }
    bool givesHint = false; // set by awaitStep(): true if pieces have shaken during the current step of the lesson
    // Waits for the next step of the lesson. Returns false if the lesson has ended.
    bool awaitStep() {
        await([] { return HelperHF::onScreen || !HelperHF::onScreenSessionHelper; }, "the next step");
        givesHint = false;
        for (int tenth = 0; HelperHF::onScreen && tenth < 10; ++tenth, driver.run(0.1)) givesHint |= anyPieceShakes();
        return HelperHF::onScreen;
    }

    rt::Point middleOf(int column, int row) const {
        return playing.field().toGlobal(playing.field().cellAt(column, row).getCenterPoint());
    }
    void swipe(const Move& move) {
        driver.swipe(middleOf(move.column, move.row), middleOf(move.column + !move.down, move.row + move.down));
    }
    int movesMade() const { return playing.level().gdata->moves; }
    bool reaches(const char* button) const {
        const rt::DisplayObject* const found = driver.find(button);
        return found && !driver.pathTo(*found).empty();
    }
    template <class Wanted>
    std::optional<rt::Point> findCell(Wanted wanted) const {
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column)
                if (wanted(column, row)) return middleOf(column, row);
        return std::nullopt;
    }
    bool anyPieceShakes() const {
        const auto tilts = [this](int column, int row) {
            const BallPtr& piece = playing.field().getBallByPosition(column, row);
            return piece && piece->currentImage && std::abs(piece->currentImage->rotation()) > 0.2;
        };
        return findCell(tilts).has_value();
    }
    void acceptBooster() { driver.press(GamePanel::returnAcceptBoosterBtn()->name()); }

    // Does what the current step of the lesson asks the player to do.
    void endStepByTouches() {
        const auto booster = std::ranges::find_if(boosterButtons, [this](const char* name) { return reaches(name); });
        if (booster != std::end(boosterButtons)) return SimulatedPlayer(driver).useBooster(*booster);
        if (const std::vector<Move> allowed = playing.movesOfLesson(); !allowed.empty()) return swipe(allowed.front());
        driver.tap(findCell(HelperHF::canMoveTo).value_or(rt::Point{5, 5}));
        driver.run(0.5);
        const auto takesPotion = [this](int column, int row) {
            return BubbleCell::isVulnerableToCauldronPotion(playing.field().cellAt(column, row));
        };
        if (playing.field().isCauldronJugActive) driver.tap(findCell(takesPotion).value());
    }

    static bool isMarked(int level) { return HelperHF::getPropertyFromSO(fmt::format("{}_t_", level)); }
    static bool isCovered(rt::Point point) { return dynamic_cast<const HelperHF*>(rt::stage().hitTest(point)); }
    int superPieces() const {
        int count = 0;
        findCell([&](int column, int row) {
            const BallPtr& piece = playing.field().getBallByPosition(column, row);
            count += piece && piece->isSuper();
            return false;
        });
        return count;
    }
};

// Returns the record of level 1 with the given changes.
Value firstLevel(std::initializer_list<std::pair<const char*, Value>> changes) {
    Value record = levelRecord(1);
    for (const auto& [key, value] : changes) record.set(key, value);
    return record;
}

Value matrixWithRow(int marked, int mark) {
    Value matrix = Value::list();
    for (int row = 0; row < size; ++row) {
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
    await([] { return LevelPlayer::hasLevel(); }, "the level");
    ReturnGoldPopup::getInstance().show();
    await([] { return HelperHF::onScreenSessionHelper; }, "the lesson");
    driver.run(1);
    ASSERT_FALSE(HelperHF::onScreen);
    driver.press("btnAccept");
    ASSERT_TRUE(awaitStep());
    EXPECT_TRUE(showsText("three tomatoes"));
    swipe(firstSwap);
    EXPECT_EQ(movesMade(), 1);
}

TEST_F(TutorialLessons, FirstLevelAcceptsOnlyTheMarkedSwap) {
    startAsGuest();
    driver.press("btnPlay");
    awaitLevel();
    ASSERT_TRUE(awaitStep());
    EXPECT_TRUE(showsText("three tomatoes"));
    for (const Move& move : playing.moves())
        if (move != firstSwap) swipe(move);
    // Try to swap the lower marked piece with the piece to its right. The lesson highlights both pieces, but must not accept this
    // swap.
    swipe({3, 1, false});
    driver.key("back");
    driver.run(1.5);
    EXPECT_EQ(movesMade(), 0);
    EXPECT_TRUE(HelperHF::onScreen);
    EXPECT_FALSE(playing.level().paused());

    swipe(firstSwap);
    EXPECT_EQ(movesMade(), 1) << "the first swipe on the marked pieces must swap them";
    ASSERT_TRUE(awaitStep());
    swipe(secondSwap);
    ASSERT_TRUE(awaitStep());
    EXPECT_FALSE(isMarked(1));
    swipe(playing.moves().back());
    EXPECT_FALSE(awaitStep());
    EXPECT_EQ(movesMade(), 3);
    driver.quit();

    start();
    EXPECT_TRUE(isMarked(1));
    open(levelRecord(1));
    driver.run(1);
    EXPECT_FALSE(HelperHF::hasInstance());

    HelperHF::seeHelperNow = true;
    open(levelRecord(1));
    EXPECT_TRUE(awaitStep()) << "with `seeHelperNow`, the lesson must be shown again";
    HelperHF::seeHelperNow = false;
}

TEST_F(TutorialLessons, LessonIsRepeatedAfterGameIsKilled) {
    startAsGuest();
    // If the game is killed during a lesson, the save only contains the information that the level was started. Create such a
    // save.
    Main::player.addLevelToPlayed(1);
    driver.press("btnPlay");
    awaitLevel();
    EXPECT_TRUE(awaitStep());
}

TEST_F(TutorialLessons, LessonIsRepeatedAfterPlayerQuits) {
    startAsGuest();
    for (const bool betweenSteps : {false, true, false}) {
        driver.press("btnPlay");
        awaitLevel();
        ASSERT_TRUE(awaitStep());
        if (betweenSteps) swipe(firstSwap);
        driver.quit();
        start();
    }
    EXPECT_FALSE(isMarked(1));
}

TEST_F(TutorialLessons, UnfinishedLessonDoesNotBlockTheNextLevel) {
    startAsGuest();
    const std::pair<Value, int> cases[] = {
        {firstLevel({{"questRequirements", Value::record({{"4", 3}})}}), BubbleMain::END_GAME_WIN},
        {firstLevel({{"moveLimit", 1}}), BubbleMain::END_GAME_LOSE_MOVE}};
    for (const auto& [record, end] : cases) {
        HelperHF::savePropertyToSO("1_t_", false);
        open(record);
        ASSERT_TRUE(awaitStep());
        swipe(firstSwap);
        await([this] { return playing.hasEnded(); }, "the end");
        EXPECT_EQ(playing.level().endCode(), end);
        driver.run(1);
        EXPECT_FALSE(HelperHF::hasInstance());

        openOnScreen(driver, levelRecord(15));
        swipe(playing.moves().front());
        EXPECT_EQ(movesMade(), 1);
        await([this] { return playing.isOpen(); }, "the field");
        driver.key("back");
        EXPECT_TRUE(playing.level().paused());
        EXPECT_TRUE(isMarked(1));
        EXPECT_FALSE(isMarked(15));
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
        open(record);
        ASSERT_TRUE(HelperHF::onScreen);
        while (awaitStep()) {
            const rt::Rect cook = driver.find("tutorial/helper")->boundsIn(rt::stage());
            EXPECT_GT(std::min(cook.x, cook.y), -1);
            EXPECT_FALSE(showsText("tutor_TB2")) << "the cook must say the translated text and not its key";
            EXPECT_EQ(givesHint, !playing.movesOfLesson().empty()) << "pieces must shake if and only if the step asks for a swap";
            endStepByTouches();
            driver.run(0.1);
            ASSERT_FALSE(HelperHF::onScreen) << "the player's action must end the step; texts on the screen:\n" << driver.texts();
        }
        EXPECT_TRUE(isMarked(level));
        await([this] { return playing.isOpen() || playing.hasEnded(); }, "the field");
    }
}
INSTANTIATE_TEST_SUITE_P(All, EveryTutorialLesson, testing::Range(0, 8));

TEST_F(TutorialLessons, ImpossibleStepIsSkipped) {
    startAsGuest();
    const int rowWithoutPieces = 7;
    open(firstLevel({{"suggestCord_step1", matrixWithRow(0, 1)}, {"suggestCord_step2", matrixWithRow(rowWithoutPieces, 2)}}));
    ASSERT_TRUE(awaitStep());
    driver.tap({5, 5});
    ASSERT_TRUE(awaitStep()) << "the lesson must skip the second step and show the third step";
    EXPECT_TRUE(showsText("your turn")) << "texts on the screen:\n" << driver.texts();
}

TEST_F(TutorialLessons, LevelTimerIsPausedDuringALesson) {
    startAsGuest();
    open(firstLevel({{"type", Game::ON_TIME}, {"timeLimit", 60}}));
    ASSERT_TRUE(awaitStep());
    driver.tap(middleOf(3, 0));
    driver.run(3);
    EXPECT_EQ(playing.level().gdata->timeLeft(), 60);
    while (awaitStep()) endStepByTouches();
    EXPECT_TRUE(playing.level().isCountingDown());
}

TEST_F(TutorialLessons, AmuletBonusWaitsUntilTheLessonEnds) {
    startAsGuest();
    UserBoosters::addBooster(ShopListItems::AMULET_OF_DESTRUCTION, 1, Value::record({{"days", 1000}}));
    open(
        firstLevel({{"suggestCord_step2", {}}, {"helper_step2_text", {}}, {"suggestCord_step3", {}}, {"helper_step3_text", {}}}));
    ASSERT_TRUE(awaitStep());
    EXPECT_EQ(superPieces(), 0);
    swipe(firstSwap);
    await([this] { return superPieces() > 0; }, "the special piece from the amulet");

    open(levelRecord(1));
    driver.run(1);
    EXPECT_FALSE(HelperHF::hasInstance());
    EXPECT_EQ(superPieces(), 1);
}

TEST_F(TutorialLessons, MagicWandLessonAcceptsOnlyTheMarkedCell) {
    startAsGuest(3);
    openOnScreen(driver, levelRecord(3));
    EXPECT_FALSE(HelperHF::hasInstance());

    HelperHF::savePropertyToSO("3_t_", false);
    open(levelRecord(3));
    ASSERT_TRUE(awaitStep());
    EXPECT_FALSE(reaches("locust"));
    driver.press("pick");
    driver.run(1.5);
    EXPECT_TRUE(HelperHF::getPropertyFromSO("pickInGameHintWasShown"));
    const BaseBall* const taught = playing.field().getBallByPosition(3, 3).get();
    driver.tap(middleOf(1, 6));
    driver.key("back");
    driver.resize(1920, 1080);
    driver.run(1);
    acceptBooster();
    await([&] { return playing.field().getBallByPosition(3, 3).get() != taught; }, "the effect of the magic wand");
    EXPECT_FALSE(awaitStep());
    EXPECT_EQ(UserBoosters::getCountById(ShopListItems::BOOST_PICK), 0);
}

TEST_F(TutorialLessons, OverlayAdaptsToScreenRotation) {
    startAsGuest();
    open(levelRecord(1));
    ASSERT_TRUE(awaitStep());
    driver.resize(1920, 1080);
    driver.run(1);
    const rt::Rect shade = driver.find("tutorial/shade")->boundsIn(rt::stage());
    EXPECT_TRUE(shade.contains({1, 1}) && shade.contains({1919, 1079}));
    EXPECT_TRUE(isCovered(middleOf(2, 1)));
    EXPECT_TRUE(showsText("three tomatoes"));
    swipe(firstSwap);
    EXPECT_EQ(movesMade(), 1);
}

// The player closes the results window of the first level before the window has counted all stars. The lesson on the map must be
// shown nevertheless.
TEST_F(TutorialLessons, MapLessonLeadsToTheSecondLevel) {
    startAsGuest();
    driver.press("btnPlay");
    awaitLevel();
    for (; !playing.hasEnded(); driver.run(0.5))
        if (playing.isOpen()) playing.makeGoodMove();
    press<LevelCompletedResultsDialog>("btnContinue");
    await([] { return HelperHF::onScreen; }, "the cook");
    driver.run(4);
    EXPECT_FALSE(LevelInfoDialog::isOpen());
    EXPECT_FALSE(HelperHF::isNeedShowMapTotor());
    driver.tap({5, 5});
    press<LevelInfoDialog>("btnPlay");
    awaitLevel();
    EXPECT_EQ(playing.level().gdata->level, 2);
}

// A server response or a save from another device can move the player past level 2 at any time.
TEST_F(TutorialLessons, MapLessonAppearsOnlyIfLevelTwoIsNext) {
    startAsGuest(2);
    goToMap();
    for (const int level : {9, 2, 9}) {
        Main::player.setLevel(level);
        EndGameDialogManager::offerMapLesson(1);
        driver.run(0.1);
        EXPECT_EQ(HelperHF::hasInstance(), level == 2);
    }
}
