#include "data/ShopListItems.h"
#include "minesweeper/field/CellView.h"
#include "minesweeper/field/MinerField.h"
#include "minesweeper/field/SapperEvent.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Json.h"
#include "runtime/data/Random.h"
#include "runtime/display/Stage.h"

#include <algorithm>
#include <set>

using namespace hollyfen;

namespace {

using Places = std::set<int>; // numbers of cells, counted row by row from 0

rt::Point pointOf(int place) { return {double(place % 8), double(place / 8)}; }

// A simple reference model of the mine field, without animations. It applies the rules repeatedly until no more cell opens.
struct ReferenceField {
    Places mines, openCells;

    static std::vector<int> neighboursOf(int place) {
        std::vector<int> all;
        for (int other = std::max(0, place - 9); other <= std::min(63, place + 9); ++other)
            if (other != place && std::abs(other % 8 - place % 8) <= 1 && std::abs(other / 8 - place / 8) <= 1)
                all.push_back(other);
        return all;
    }
    static bool isTrueForAllNeighbours(int place, const auto& holds) { return std::ranges::all_of(neighboursOf(place), holds); }
    int adjacentMineCount(int place) const {
        return int(std::ranges::count_if(neighboursOf(place), [&](int other) { return mines.contains(other); }));
    }
    bool isSealed(int mine, Places path = {}) const {
        path.insert(mine);
        return isTrueForAllNeighbours(mine, [&](int other) {
            return mines.contains(other) ? path.contains(other) || isSealed(other, path) : openCells.contains(other);
        });
    }
    bool isEnclosed(int place) const {
        return mines.contains(place) && isTrueForAllNeighbours(place, [&](int other) {
                   return openCells.contains(other) || (mines.contains(other) && isSealed(other));
               });
    }
    bool opensByItself(int place) const {
        return (mines.contains(place) || adjacentMineCount(place) == 0) &&
               !isTrueForAllNeighbours(place, [&](int other) { return !openCells.contains(other); }) &&
               isTrueForAllNeighbours(place, [&](int other) { return openCells.contains(other) || isEnclosed(other); });
    }
    bool hasOpenEmptyNeighbour(int place) const {
        return !isTrueForAllNeighbours(place, [&](int other) {
            return !openCells.contains(other) || mines.contains(other) || adjacentMineCount(other) > 0;
        });
    }
    void applyRules(bool cascades) {
        for (std::size_t before = 0; std::exchange(before, openCells.size()) != openCells.size();)
            for (int place = 0; place < 64; ++place)
                if (!openCells.contains(place) &&
                    (minesLeft() == 0 || opensByItself(place) || (cascades && hasOpenEmptyNeighbour(place))))
                    openCells.insert(place);
    }
    int minesLeft() const {
        return int(std::ranges::count_if(mines, [&](int mine) { return !openCells.contains(mine); }));
    }
    int score() const {
        const int safe = int(openCells.size() - mines.size()) + minesLeft();
        int points = 0;
        for (const int step : {0, 10, 20, 30, 40}) points += 10 * std::max(0, safe - step);
        return points;
    }
};

struct MinesweeperField : SteppedApp {
    rt::SpritePtr views = rt::stage().content().add(rt::make<rt::Sprite>());
    std::unique_ptr<MinerField> field;
    std::string events;

    void createField(int count, std::vector<int> mines = {}) {
        field = std::make_unique<MinerField>(*views, count);
        mines.empty() ? field->start() : field->restart(std::move(mines));
        events.clear();
        for (const char* type : {SapperEvent::WIN, SapperEvent::EXPLOSION, SapperEvent::UNLOCK_BUTTONS})
            field->on(type, views.get(), [this, type] { events += type + std::string(" "); });
    }
    Places cellsWhere(const std::function<bool(BaseCell&)>& holds) const {
        Places places;
        for (int place = 0; place < 64; ++place)
            if (holds(field->cellAt(pointOf(place)))) places.insert(place);
        return places;
    }
    Places cellsShownAsOpen() const {
        return cellsWhere([](BaseCell& cell) { return !cell.view().isClose(); });
    }
    void useBooster(int booster, void (MinerField::*effect)(const MinerField::Cells&), int place = 0) {
        field->startApplyBoosterAnimation();
        (*field.*effect)(field->getAffectedBoosterCells(booster, pointOf(place)));
    }
    void runUntilReady() {
        for (int before = -1; std::exchange(before, field->openedCell()) != field->openedCell();) runSteps(13);
    }
};

const std::vector<int> lastRow{56, 57, 58, 59, 60, 61, 62, 63};

} // namespace

// The environment variable MINE_FIELDS sets the number of random games that this test plays.
TEST_F(MinesweeperField, RandomGamesOpenSameCellsAsReferenceModel) {
    const char* const wanted = std::getenv("MINE_FIELDS");
    rt::Random chance(5);
    for (int game = 0; game < (wanted ? std::atoi(wanted) : 90); ++game) {
        SCOPED_TRACE(testing::Message() << "game " << game);
        const int count = 8 + game % 3 * 4;
        createField(count);
        ReferenceField model{cellsWhere(&BaseCell::isBomb), {}};
        ASSERT_EQ(model.mines.size(), count);
        for (int place = 0; place < 64; ++place) ASSERT_LE(model.adjacentMineCount(place), 5);

        while (!field->isWin()) {
            const int place = chance.integerBelow(64);
            if (model.openCells.contains(place) || (model.mines.contains(place) && chance.chance(0.8))) continue;
            if (model.mines.contains(place))
                useBooster(ShopListItems::BOOST_PICK, &MinerField::applyBoosterWand, place);
            else
                field->touch(pointOf(place));
            model.openCells.insert(place);
            model.applyRules(false);
            ASSERT_EQ(cellsWhere(&BaseCell::isOpen), model.openCells)
                << "the field should match the model when cell " << place << " has opened";
            runUntilReady();
            model.applyRules(true);
            ASSERT_EQ(cellsWhere(&BaseCell::isOpen), model.openCells)
                << "the field should match the model after the cascade from cell " << place;
            ASSERT_EQ(field->countToOpenBomb(), model.minesLeft());
            ASSERT_EQ(field->isWin(), model.openCells.size() == 64);
            ASSERT_TRUE(field->isWin() || field->score() == model.score());
        }
        ASSERT_EQ(events.find("win"), events.rfind("win"));
    }
}

TEST_F(MinesweeperField, MinesExplodeInSequenceAfterALoss) {
    createField(8, lastRow);
    field->touch(pointOf(0));
    field->touch(pointOf(63));
    const auto exploded = [this] { return std::ranges::count_if(cellsShownAsOpen(), [](int place) { return place >= 56; }); };
    runSteps(40);
    EXPECT_EQ(exploded(), 3) << "the touched mine and the two mines due after 250 and 500 ms should have exploded";
    field->showHint();
    field->touch(pointOf(55));
    runSteps(150);
    EXPECT_EQ(exploded(), 8);
    EXPECT_EQ(field->openedCell(), 56) << "the cascade should have opened every cell without a mine";
    EXPECT_EQ(events, "");
    runSteps(3);
    EXPECT_EQ(events, "explosion ");
    EXPECT_EQ(rt::json::write(field->getResults()), R"({"type":1,"stars":1800,"miner_type":null,"clicks":2})");
    EXPECT_FALSE(field->getResults().has("clicks"));
}

TEST_F(MinesweeperField, RestartingOrDestroyingTheFieldStopsItsTimers) {
    createField(8, lastRow);
    field->touch(pointOf(63));
    field->restart(lastRow);
    runSteps(300);
    EXPECT_EQ(events, "");
    EXPECT_EQ(cellsShownAsOpen(), Places());
    useBooster(ShopListItems::BOOST_PLUS_1, &MinerField::applyBoosterTambourin);
    field = nullptr;
    runSteps(300);
    EXPECT_EQ(views->childCount(), 0);
}

TEST_F(MinesweeperField, EachBoosterOpensTheCorrectCells) {
    createField(8, lastRow); // only the eight cells above the mines show a number
    useBooster(ShopListItems::BOOST_CAT, &MinerField::applyBoosterCat);
    EXPECT_TRUE(field->isWin()) << "the cat should open the eight numbers around the mines, which wins the game";

    createField(8, {0, 2, 4, 6, 57, 59, 61, 63});
    useBooster(ShopListItems::BOOST_LOCUST, &MinerField::applyBoosterLocust, 3);
    runUntilReady();
    EXPECT_EQ(cellsWhere(&BaseCell::isOpen), (Places{0, 1, 2, 3, 4, 5, 6, 7}));
    EXPECT_FALSE(field->tryUseBoosters(pointOf(3), ShopListItems::BOOST_LOCUST));

    const MinerField::Cells shown = field->getAffectedBoosterCells(ShopListItems::BOOST_PLUS_1, {});
    ASSERT_EQ(std::set(shown.begin(), shown.end()).size(), 10);
    field->applyBoosterTambourin(shown);
    runSteps(154);
    EXPECT_TRUE(field->isLockField());
    EXPECT_EQ(field->openedCell(), 8);
    runSteps(4);
    EXPECT_FALSE(field->isLockField());
    for (const BaseCell* const cell : shown)
        EXPECT_TRUE(cell->isBomb() ? cell->isOpen() : cell->isClose() && cell->countBomb() > 0);
}
