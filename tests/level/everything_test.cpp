#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/BubbleLog.h"
#include "level/cells/BubbleCellBackground.h"
#include "level/field/BubbleAnimator.h"
#include "level/hud/BoosterButton.h"
#include "level/hud/GamePanel.h"
#include "play/GameTest.h"
#include "play/Pictures.h"
#include "play/Progress.h"
#include "play/TestLevel.h"
#include "runtime/data/Json.h"
#include "runtime/data/Random.h"
#include "runtime/sound/Sound.h"

#include <cstdlib>
#include <deque>
#include <set>
#include <sstream>

using namespace hollyfen;

namespace {

constexpr double frameSeconds = 1 / 60.0;

// Returns the number in an environment variable. For a long run, set HOLLYFEN_SEEDS=20 and HOLLYFEN_ACTIONS=200.
// HOLLYFEN_FIRST_SEED is the first seed.
int environmentNumber(const char* name, int usual) {
    const char* const text = std::getenv(name);
    return text ? std::atoi(text) : usual;
}

template <class Item>
Item randomElement(rt::Random& chance, const std::vector<Item>& items) {
    return items[std::size_t(chance.integerBelow(int(items.size())))];
}

// Returns the level "everything" from tests/fixtures/levels, but with a random type and random maps, so that all pieces and
// obstacles can meet in any combination.
rt::Value scatteredLevel(rt::Random& chance) {
    const auto scatter = [&](double share, int usual, const std::vector<int>& codes) {
        std::string map;
        for (int cell = 0; cell < 64; ++cell)
            map += std::to_string(chance.chance(share) ? randomElement(chance, codes) : usual) + " ";
        return createGrid(map);
    };
    rt::Value record = fixtureLevel("everything");
    record.set("type", randomElement<const char*>(chance, {"move", "time", "ingrid", "boss"}));
    record.set("timeLimit", 90);
    record.set("groundMap", scatter(0.2, 1, {0, 0, 41, 11, 21, 32}));
    record.set("cellMap", scatter(0.15, 0, {31, 33, 37, 51, 53, 61, 63, 64, 71, 72, 81, 81, 82, 101, 103}));
    record.set("keyMap", scatter(0.1, 0, {7, 7, 3}));
    record.set("crysMap", scatter(0.25, 0, {21,  42,  61,  62,  63,  64,  65,  66,  84, 92,  33,  500, 501,
                                            602, 603, 705, 700, 710, 720, 800, 801, 8,  902, 907, 908, 909}));
    record.set("questRequirements", *rt::json::parse(randomElement<const char*>(
                                        chance, {R"({"4": 90, "500": 2, "501": 9, "c71": 9})",
                                                 R"({"1": 40, "2": 40, "10": 2, "c21": 1})", R"({"5": 25})"})));
    const rt::Value pizza = record["pizza"]["00"], cauldron = record["baskets"]["06"], basket = record["baskets"]["02"];
    for (const char* key : {"baskets", "pizza", "spiders", "snails", "cherryBombs"}) record.set(key, rt::Value::record());
    for (std::size_t row = 0; row < 8; ++row) {
        for (std::size_t column = 0; column < 8; ++column) {
            const std::string byRow = fmt::format("{}{}", row, column), byColumn = fmt::format("{}{}", column, row);
            const int piece = record["crysMap"][row][column].integer();
            if (piece == BallType::SNAIL) record["snails"].set(byRow, 1 + chance.integerBelow(6));
            if (piece == BallType::PIZZA) record["pizza"].set(byColumn, pizza);
            if (piece == BallType::CAULDRON) record["baskets"].set(byColumn, cauldron);
            if (piece == BallType::BASKET || piece == BallType::MINI_BASKET) record["baskets"].set(byColumn, basket);
            if (record["cellMap"][row][column].integer() == CellType::SPIDER)
                record["spiders"].set(
                    byRow, rt::Value::list({chance.integerBelow(2), 2 + chance.integerBelow(4), 45 * chance.integerBelow(8)}));
        }
    }
    return record;
}

// Plays the real game with random actions, on levels that combine all mechanics.
class RandomPlay : public GameTest, public testing::WithParamInterface<const char*> {
protected:
    RandomPlay() {
        Log::writesToTerminal = false;
        BubbleLog::logLineListener = [this](const std::string& line) {
            trace_.push_back(fmt::format("{:.3f} {}\n", rt::gameMilliseconds() / 1000, line));
            if (line.starts_with(awaitedLine_)) awaitedLine_.clear();
            if (trace_.size() > 80) trace_.pop_front();
        };
        driver.preparations.push_back([] { storeGuestProgress(15, 0); });
    }
    ~RandomPlay() override { BubbleLog::logLineListener = nullptr; }

    template <class Run>
    void forEachSeed(Run run) {
        start();
        const int first = environmentNumber("HOLLYFEN_FIRST_SEED", 1);
        for (int seed = first; seed < first + environmentNumber("HOLLYFEN_SEEDS", 1) && !HasFailure(); ++seed) {
            SCOPED_TRACE("seed " + std::to_string(seed));
            random.reseed(std::uint64_t(seed));
            run();
            expectNoErrors();
        }
    }

    void openLevel(const rt::Value& record, std::uint64_t seed) {
        rt::seedRandom(seed);
        openLevelOnScreen(driver, record);
        waitForTurn();
    }

    void openNewLevel() {
        const rt::Value record = GetParam() == std::string("scattered") ? scatteredLevel(random) : fixtureLevel(GetParam());
        openLevel(record, random.nextBits());
    }

    void waitForTurn() {
        for (double waited = 0; !levelPlayer.isOpen() && !levelPlayer.hasEnded(); waited += frameSeconds) {
            ASSERT_LT(waited, 3 * levelPlayer.maxTurnSeconds()) << "The field stays locked.\n" << debugText();
            driver.run(frameSeconds);
        }
    }

    // Makes one move, uses one booster or pours one potion. Sometimes waits before that, so that a hint may appear.
    void doRandomAction() {
        driver.run(random.chance(0.1) ? random.between(0, 8) : 0);
        if (!levelPlayer.isOpen() || levelPlayer.pourPotion()) return;
        if (random.chance(0.25)) return useBooster();
        const auto moves = levelPlayer.possibleMoves();
        ASSERT_FALSE(moves.empty()) << "The field is open, but no move is possible.\n" << debugText();
        levelPlayer.makeMove(randomElement(random, moves));
    }

    void playUntilLogged(const std::string& traced) {
        openNewLevel();
        awaitedLine_ = traced;
        for (int frames = 0; !awaitedLine_.empty() && !HasFailure(); ++frames) {
            ASSERT_LT(frames, 100'000) << "No log line began with \"" << traced << "\".\n" << debugText();
            if (levelPlayer.hasEnded()) openNewLevel();
            if (levelPlayer.isOpen()) doRandomAction();
            driver.run(frameSeconds);
        }
    }

    // Checks that the field is in a valid state. Must be called while the field waits for the player's next move.
    void expectValidField() {
        BubbleField& field = levelPlayer.field();
        std::set<const rt::DisplayObject*> pieces;
        for (const auto& row : field.getFieldCells()) {
            for (const BubbleCell* cell : row) {
                const BubbleCellBackground* view = cell->cellView();
                const BallPtr& piece = cell->ball();
                const char* fault = (view ? view->cellType : 0) != cell->getCellType() ? "shows the wrong overlay"
                                    : cell->isReserved                                 ? "is still reserved"
                                    : piece && !pieces.insert(piece.get()).second      ? "has the same piece as another cell"
                                    : piece                                            ? problemOf(*piece, *cell)
                                                                                       : nullptr;
                ASSERT_FALSE(fault) << cell->toString() << " " << fault << ".\n" << debugText();
            }
        }
        // A piece without a cell may still be flying to its counter. But it must have disappeared after the next move.
        std::vector<std::weak_ptr<rt::DisplayObject>> leaving;
        for (const rt::Sprite* layer : {static_cast<rt::Sprite*>(&field), &field.layerTop()})
            for (const rt::DisplayObjectPtr& child : layer->childList())
                if (const auto* piece = dynamic_cast<BaseBall*>(child.get());
                    piece && piece->pos() && !pieces.contains(child.get()))
                    leaving.push_back(child);
        for (const auto& earlier : std::exchange(piecesWithoutCell_, leaving))
            if (const auto ghost = std::static_pointer_cast<BaseBall>(earlier.lock())) {
                ASSERT_TRUE(ghost->isDisposed()) << ghost->toString() << " is visible but belongs to no cell.\n" << debugText();
            }
        driver.run(frameSeconds);
        rt::sound().takePlayedSounds();
        SoundManager::playPostSounds();
        ASSERT_TRUE(rt::sound().takePlayedSounds().empty()) << "A sound of this turn was still queued after the turn.\n"
                                                            << debugText();
    }

    LevelPlayer levelPlayer;
    rt::Random random;

private:
    // Taps a random booster and a random cell, then the accept button. If the booster cannot be used on this cell, taps the
    // decline button.
    void useBooster() {
        const auto booster = randomElement(random, ShopListItems::getInstance().getListGameBooster());
        if (UserBoosters::getCountById(booster->numericId()) < 1) UserBoosters::addBooster(booster->numericId(), 3);
        const BoosterButton& button = *GamePanel::instance->getBoosterButton(booster->name());
        driver.tap(button.toGlobal(button.localBounds().centre()));
        driver.run(random.between(0.5, 1)); // a tap within 0.5 s would be ignored as the second half of a double click
        if (isBoosterChosen()) levelPlayer.tap(random.integerBelow(8), random.integerBelow(8));
        for (const char* answer : {"boosterAcceptBtnPortr", "boosterDeclineBtnPortr"})
            if (isBoosterChosen()) driver.press(answer);
        EXPECT_FALSE(isBoosterChosen()) << debugText();
    }
    bool isBoosterChosen() const { return levelPlayer.isOpen() && levelPlayer.field().currentBoosterId != 0; }

    static const char* problemOf(const BaseBall& piece, const BubbleCell& cell) {
        const rt::Point corner = piece.position() - rt::Point{piece.pivotX(), piece.pivotY()};
        if (piece.isDisposed() || !piece.isOnStage()) return "has a piece that is not on the field";
        if (cell.isClosed() || cell.isBlocked() || cell.isCloud()) return "contains a piece, but cannot hold one";
        if (piece.pos() != cell.pos() || (corner - cell.getZeroPoint()).length() > 1)
            return "has a piece that is displayed at a different place";
        if (piece.alpha() < 1 || (!piece.isVisible() && !cell.isSwamp())) return "has an invisible piece";
        if (piece.affectedBySuperPower) return "has a piece that is still reserved for an effect";
        return nullptr;
    }

    static void expectNoErrors() {
        Log::writeBufferToFile();
        std::istringstream log(Log::getLoggerData()["log"].text());
        std::set<std::string> errors;
        for (std::string line; std::getline(log, line);)
            if (const auto tag = line.find(" E: "); tag != std::string::npos) errors.insert(line.substr(tag + 4));
        // The map logs this error for each level that is not part of the build.
        std::erase_if(errors, [](const std::string& error) { return error.ends_with("not found, use #2"); });
        EXPECT_EQ(errors, std::set<std::string>());
    }

    std::string debugText() const {
        std::string text = levelPlayer.pieceCodes() + "\n" + levelPlayer.obstacleCodes() + BubbleAnimator::getDump() + "\n";
        for (const std::string& line : trace_) text += line;
        return text;
    }

    std::deque<std::string> trace_;
    std::string
        awaitedLine_; // the beginning of the log line that playUntilLogged() waits for; empty when the line has been logged
    std::vector<std::weak_ptr<rt::DisplayObject>> piecesWithoutCell_;
};

class LevelExitDuringAnEffect : public RandomPlay {};

} // namespace

TEST_P(RandomPlay, FieldIsValidAfterEveryMove) {
    forEachSeed([this] {
        openNewLevel();
        for (int left = environmentNumber("HOLLYFEN_ACTIONS", 40); left > 0 && !HasFailure(); --left) {
            doRandomAction();
            waitForTurn();
            if (levelPlayer.hasEnded())
                openNewLevel();
            else if (!HasFailure())
                expectValidField();
        }
    });
}

// Leaves a level in the middle of an effect. The next level must end exactly as if no level had been played before.
TEST_P(LevelExitDuringAnEffect, DoesNotAffectTheNextLevel) {
    const auto playNext = [this] {
        rt::Value record = fixtureLevel(GetParam());
        record.set("moveLimit", 3);
        openLevel(record, 42);
        for (; !levelPlayer.hasEnded() && !HasFailure(); waitForTurn()) EXPECT_TRUE(levelPlayer.makeGoodMove());
        return levelPlayer.pieceCodes() + levelPlayer.obstacleCodes() + levelPlayer.statusText();
    };
    std::string expected;
    forEachSeed([&] {
        if (expected.empty()) expected = playNext();
        std::vector<std::string> effects = {"spider",        "snowball", "worm eats", "snail", "chain moveBug",
                                            "event booster", "fire",     "transform", "hit"};
        effects.push_back(GetParam() == std::string("boss") ? "boss" : "bug");
        random.shuffle(effects);
        effects.resize(std::min(effects.size(), std::size_t(environmentNumber("HOLLYFEN_ACTIONS", 40) / 20)));
        for (const std::string& effect : effects) {
            SCOPED_TRACE("left after " + effect);
            playUntilLogged(effect);
            driver.run(random.between(0, 0.8));
            EXPECT_EQ(playNext(), expected);
        }
    });
}

const auto byName = [](const auto& info) { return std::string(info.param); };
INSTANTIATE_TEST_SUITE_P(Level, RandomPlay, testing::Values("everything", "boss", "scattered"), byName);
INSTANTIATE_TEST_SUITE_P(Level, LevelExitDuringAnEffect, testing::Values("everything", "boss"), byName);
