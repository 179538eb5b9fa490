#include "LevelCheck.h"

#include "level/BubbleMain.h"
#include "level/LevelTargets.h"
#include "level/balls/BaseBall.h"
#include "level/field/BubbleField.h"
#include "runtime/app/App.h"
#include "runtime/data/Random.h"
#include "runtime/display/Stage.h"

#include <algorithm>
#include <fmt/format.h>

namespace levelcheck {

using namespace hollyfen;

namespace {

// A turn may take at most `maxTurnSeconds` of game time. The check advances the game in `stepsPerSecond` steps per second.
constexpr int stepsPerSecond = 5, maxTurnSeconds = 20;
// In a later step of a lesson, the required swap may be impossible, because the pieces that fall into the field are random. The
// check plays the lesson with many seeds, and ignores one such failure for every 20 seeds.
constexpr int seedsPerIgnoredFailure = 20;

struct Swap {
    BubblePosition from, to;
};

// The level's setting `suggestCord_stepN` contains a code for each cell of the field in step N of the lesson. Returns true if
// this code means that the player can move the cell's piece.
bool allowsMove(int code) { return code == 2 || code == 4; }

// Returns all swaps that make a match and are allowed in this step of a lesson. A lesson explains something new at the start of a
// level. `step` contains a code for each cell, which tells whether the player can move the cell's piece.
std::vector<Swap> swapsOfStep(const BubbleField& field, const LevelData::TileMap& step) {
    std::vector<Swap> swaps;
    // Returns true if the player can move the piece in this cell.
    const auto isMovable = [&](BubblePosition at) {
        return at.isValid() && allowsMove(step[at.y][at.x]) && field.getCellByPosition(at).isEnabledForMove();
    };

    // Try to swap each piece with the piece to the right of it, and with the piece below it.
    for (int row = 0; row < BubbleField::FIELD_SIZE; ++row)
        for (int column = 0; column < BubbleField::FIELD_SIZE; ++column)
            for (const BubblePosition to : {BubblePosition{column + 1, row}, BubblePosition{column, row + 1}}) {
                if (!isMovable({column, row}) || !isMovable(to)) continue;
                // Swap the two pieces in a copy of the field. If this makes a match, add the swap to the result.
                CellGrid cells = field.cloneFieldCells();
                std::swap(cells[row][column], cells[to.y][to.x]);
                if (BubbleSuggest::hasCombinations(cells)) swaps.push_back({{column, row}, to});
            }
    return swaps;
}

void waitUntilTurnEnds(const BubbleMain& level) {
    constexpr int framesPerStep = 60 / stepsPerSecond;
    const auto isTurnOver = [&] { return level.field()->weCanMove() || level.outcome() >= 0; };
    for (int i = 0; i < maxTurnSeconds * stepsPerSecond && !isTurnOver(); ++i)
        rt::app().step(framesPerStep * rt::ticksPerGameStep);
}

// Returns true if the player must swap two pieces in this step of a lesson. Other steps only need a tap or a booster.
bool requiresSwap(const LevelData& level, std::size_t step) {
    if (!level.lessonHighlightMaps[step]) return false; // the lesson does not have this step

    // Count the pieces that the player can move in this step.
    int movable = 0;
    for (int row = 0; row < BubbleField::FIELD_SIZE; ++row)
        for (int column = 0; column < BubbleField::FIELD_SIZE; ++column) {
            if (!allowsMove((*level.lessonHighlightMaps[step])[row][column])) continue;
            // If a cauldron is marked, the player must pour a potion and not swap pieces.
            if (level.presetPiece({column, row}) == BallType::CAULDRON) return false;
            ++movable;
        }

    // A swap needs two pieces.
    return movable > 1;
}

// Plays the lesson of a level like a player. A lesson has up to four steps, and in most steps the player must swap two pieces.
// Returns the number of the first step in which this is impossible, counted from 1. Returns 0 if the player can complete the
// lesson.
std::size_t firstImpossibleStep(BubbleMain& level) {
    // Start the level.
    BubbleField& field = *level.field();
    level.init();
    field.assurePossibleMoves(); // lets the player move the pieces; shuffles them first if no move is possible

    // Play one step after the other.
    for (std::size_t step = 0; step < LevelData::MAX_LESSON_STEPS; ++step) {
        if (!requiresSwap(*level.gameState, step)) continue; // this step needs only a tap or a booster

        // Wait until all pieces have fallen down. If the player has already won the level, the lesson is over.
        waitUntilTurnEnds(level);
        if (levelTargets().checkTargets()) break;
        if (!field.weCanMove()) return step + 1;

        // Find the swaps that this step allows, and choose one of them at random. `lessonHighlightMaps` contains the cells that
        // each step highlights.
        const std::vector<Swap> swaps = swapsOfStep(field, *level.gameState->lessonHighlightMaps[step]);
        if (swaps.empty()) return step + 1;
        const Swap swap = swaps[std::size_t(rt::visualRandom().integerBelow(int(swaps.size())))];

        // Swap the pieces like a player: press the first piece, and then swipe it to the other piece.
        BaseBall& piece = *field.getCellByPosition(swap.from).ball();
        field.click(piece);
        constexpr bool swiped = true;
        field.click(piece, swiped, swap.to.x - swap.from.x, swap.to.y - swap.from.y);
    }
    return 0;
}

// Starts a level once, and plays its lesson. The seed determines all random pieces on the field. Returns the problem, or none if
// everything works.
std::optional<Problem> checkLevelStart(int number, const rt::Value& record, int seed) {
    rt::seedRandom(std::uint64_t(seed));

    // Create the level. This also fills its field with pieces.
    const auto level = rt::stage().content().add(rt::make<BubbleMain>(rt::Value::record({{"level", record}})));

    // Look for a problem. Each problem names the setting in the level file that must be corrected, such as "crysMap".
    std::optional<Problem> problem;
    if (BubbleSuggest::hasCombinations(level->field()->cloneFieldCells()))
        problem = {number, "crysMap", "the field contains a line of three before the first move"};
    else if (BubbleSuggest(*level->field()).getSuggestedComboCells().empty())
        problem = {number, "crysMap", "no start with a possible move was found"};
    else if (const std::size_t step = firstImpossibleStep(*level))
        problem = {number, fmt::format("suggestCord_step{}", step), "no line can be made with the marked pieces"};

    // Add the seed to the message, so that a developer can repeat the check with the same pieces.
    if (problem) problem->text += fmt::format(", seed {}", seed);

    // Close the level.
    level->dispose();
    rt::app().step(); // frees the memory of the disposed level
    return problem;
}

// Starts a level many times, and plays its lesson each time. `seeds` is the number of times. Each time, another random seed puts
// other pieces on the field. Returns the first problem that cannot be ignored.
std::optional<Problem> checkLevelStartManyTimes(int number, const rt::Value& record, int seeds) {
    // In each step of a lesson, the player must swap certain pieces. After the first step, new random pieces are on the field, so
    // a later swap can be impossible by chance. Ignore this if it happens with only a few seeds.
    const int maxFailuresByChance = std::max(1, seeds / seedsPerIgnoredFailure);
    int failuresByChance = 0;

    for (int seed = 1; seed <= seeds; ++seed) {
        const std::optional<Problem> problem = checkLevelStart(number, record, seed);
        if (!problem) continue;
        const bool isInLesson = problem->key.starts_with("suggestCord_step"), isFirstStep = problem->key == "suggestCord_step1";
        const bool canBeChance = isInLesson && !isFirstStep;
        if (canBeChance) ++failuresByChance;
        if (!canBeChance || failuresByChance > maxFailuresByChance) return problem;
    }
    return {};
}

} // namespace

// Starts each level many times, to find mistakes that only become visible when the level is played. `seeds` is the number of
// times. Each time, other random pieces are on the field. Returns at most one problem for each level.
std::vector<Problem> checkLevelStarts(const rt::Value& levels, int seeds) {
    std::vector<Problem> problems;
    for (const auto& [number, level] : levels.members()) {
        // The game expects the number of the level as `id`. Add it to a copy of the level's data.
        rt::Value record = level.copy();
        record.set("id", std::stoi(number));

        // Start the level, and play its lesson.
        if (const auto problem = checkLevelStartManyTimes(std::stoi(number), record, seeds)) problems.push_back(*problem);
    }
    return problems;
}

} // namespace levelcheck
