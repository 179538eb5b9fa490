#include "level/Game.h"

#include "app/Display.h"
#include "assets/Res.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "data/BallType.h"
#include "data/CellType.h"
#include "data/LocationList.h"
#include "data/Userlevels.h"
#include "level/mechanics/IngredientsManager.h"
#include "level/mechanics/SandWorm.h"
#include "level/mechanics/SnailManager.h"
#include "level/mechanics/SnowballMachine.h"
#include "level/mechanics/SpawnBugManager.h"
#include "level/mechanics/SpiderManager.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Random.h"

#include <algorithm>
#include <exception>

namespace hollyfen {

namespace {

// Returns true if the map contains a mushroom of stage 1 to 4. A mushroom of stage 5 is fully grown.
bool hasGrowingMushroom(const rt::Value& cellMap) {
    for (const rt::Value& row : cellMap.items())
        for (const rt::Value& cell : row.items())
            if (cell.integer() >= CellType::MUSHROOM_1 && cell.integer() < CellType::MUSHROOM_5) return true;
    return false;
}

void listMushroomLevelsForQuests(const rt::Value& levels) {
    const std::size_t count = std::size_t(std::max(0, LocationList::maxLevel)) + 1;
    Userlevels::mushrooms_level.assign(count, 0);
    for (std::size_t number = 1; number < count; ++number) {
        const rt::Value record = levels[std::string_view(std::to_string(number))];
        Userlevels::mushrooms_level[number] = hasGrowingMushroom(record["cellMap"]);
    }
}

// Called once, when the game needs a level for the first time. Reads the descriptions of all levels from the game's data.
rt::Value parseLevels() {
    const double start = rt::wallClock();

    // If the levels cannot be read, only log the error. `levels` then stays empty.
    rt::Value levels;
    try {
        levels = Res::getLevels();
    } catch (const std::exception& error) {
        Log::e(error.what());
    }

    // Some quests are about levels with mushrooms, so remember which levels have them.
    listMushroomLevelsForQuests(levels);

    Log::i("Time parse level:", int((rt::wallClock() - start) * 1000));
    return levels;
}

const rt::Value& allLevels() {
    static const rt::Value levels = parseLevels();
    return levels;
}

bool isEmpty(const std::vector<int>& row) {
    return std::ranges::all_of(row, [](int code) { return code == 0; });
}

int emptyLinesAtStart(const LevelData::TileMap& rows) { return int(std::ranges::find_if_not(rows, isEmpty) - rows.begin()); }
int emptyLinesAtEnd(const LevelData::TileMap& rows) {
    return int(std::find_if_not(rows.rbegin(), rows.rend(), isEmpty) - rows.rbegin());
}

LevelData::TileMap transposed(const LevelData::TileMap& map) {
    LevelData::TileMap result = map;
    for (std::size_t row = 0; row < map.size(); ++row)
        for (std::size_t column = 0; column < map.size(); ++column) result[column][row] = map[row][column];
    return result;
}

LevelData readLevel(const rt::Value& record) {
    return LevelData::read(record, [number = record["id"].integer()](const std::string& key, const std::string& problem) {
        Log::w("Level", number, key, problem);
    });
}

} // namespace

rt::Value Game::getLevelById(int number) {
    const std::string key = std::to_string(number);
    if (allLevels()[std::string_view(key)].isRecord()) return allLevels()[std::string_view(key)];
    Log::e("level", number, "not found, use #2");
    return allLevels()["2"].copy(); // a copy, because the caller stores another number in this record
}

// Called when the player starts a level. `start` is a record with two members: "level" describes the level, and "amulets"
// contains the boosters that the player has chosen for it.
Game::Game(const rt::Value& start)
    : LevelData(readLevel(start["level"])), currentLevelObj(start["level"]), amulets_(start["amulets"]) {
    // The edges of the field can be empty. Compare opposite edges, so that LevelLayout can centre the visible cells. For example,
    // `empty_row` is 2 if two more rows are empty at the top than at the bottom.
    empty_row = emptyLinesAtStart(groundMap) - emptyLinesAtEnd(groundMap);
    const LevelData::TileMap columns = transposed(groundMap); // its rows are the columns of the field
    empty_col = emptyLinesAtStart(columns) - emptyLinesAtEnd(columns);

    // Remember which plain vegetables can fall into the field during this level.
    for (const PieceChance& chance : elementsChances)
        if (BallType::isBaseType(chance.pieceCode)) enabledVegetableTypes_.push_back(chance.pieceCode);

    // Create the objects that add further pieces during the level, if the level needs them.
    if (hasIngredientGeneration())
        ingredientsManager_ = std::make_shared<IngredientsManager>(ingredientSupplies, questRequirements);
    if (spawnConfig) bugSpawner_ = std::make_shared<SpawnBugManager>(*spawnConfig);
}

Game::~Game() = default;

void Game::setTimeLeft(int seconds) {
    seconds = std::min(seconds, timeLimit);
    if (seconds == timeLeft_) return;
    timeLeft_ = seconds;
    Display::dispEvent(GuiEvent::UPDATE_TIME);
}

void Game::setAdditionalMoves(int count) {
    maxMoves += count;
    Display::dispEvent(GuiEvent::UPDATE_MOVES);
}

// Raises the time limit. Then fills up the time left, so that the player has the whole new limit again.
void Game::setAdditionalTime(int seconds) {
    timeLimit += seconds;
    setTimeLeft(timeLimit);
}

bool Game::hasAmulet(int id) const { return amulets_[std::string_view(std::to_string(id))].boolean(); }

// Called at the start of a level and whenever the player has collected something. Stores the progress towards one target of the
// level, for the statistics. `primeType`: code of the piece to collect. `target`: how many the player needs. `count`: how many
// they have.
void Game::updateElement(int primeType, int target, int count) {
    const auto known = std::ranges::find(targets_, primeType, &TargetProgress::primeType);
    if (known != targets_.end())
        *known = {primeType, target, count};
    else
        targets_.push_back({primeType, target, count});
}

int Game::getLvlCompletePercentForStat() const {
    long total = 0, reached = 0;
    for (const TargetProgress& progress : targets_) {
        total += progress.requiredCount;
        reached += std::min(progress.collectedCount, progress.requiredCount);
    }
    return total > 0 ? int(100 * reached / total) : 0;
}

int Game::getRandomBaseTypeFromEnabled() const {
    if (enabledVegetableTypes_.empty()) return -1;
    const int index = rt::gameplayRandom().integerBelow(int(enabledVegetableTypes_.size()));
    return enabledVegetableTypes_[std::size_t(index)];
}

void Game::initSandWorm() {
    if (!hasSandWorm) return;
    sandWorm_ = makeLevelPart<SandWorm>();
    sandWorm_->init();
}

void Game::initSnowballMachine() {
    if (throwSnowPeriod > 0 && throwSnowBalls > 0)
        snowballMachine_ = makeLevelPart<SnowballMachine>(throwSnowPeriod, throwSnowBalls);
}

void Game::initSpiderManager() {
    if (!spiders.empty()) spiderManager_ = makeLevelPart<SpiderManager>(spiders);
}

void Game::initSnailsManager() {
    if (hasSnails()) snailManager_ = makeLevelPart<SnailManager>(snails);
}

void Game::killSandWorm() {
    if (!sandWorm_) return;
    sandWorm_->kill();
    QuestManager::instance().trackProgress(QuestEvent::KILL_SAND_WORM, 1);
}

} // namespace hollyfen
