#include "Measurement.h"

#include "level/Game.h"
#include "map/Map.h"
#include "play/LevelSimulation.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <fmt/format.h>

namespace levelbench {

using namespace hollyfen;

namespace {

// The option --tune suggests at most `maxMoves` moves or `maxSeconds` seconds for a level. A suggested number of seconds is a
// multiple of `secondsStep`.
constexpr int maxMoves = 50, maxSeconds = 240, secondsStep = 5;
constexpr int fullScore = 100; // the score of a player who collects exactly the required number of items
// The fraction of the won games that should give only one star, and the fraction that should give three stars.
constexpr double oneStarShare = 0.2, threeStarsShare = 0.2;
// From level `firstLevelThatNeedsSkill` on, good moves must win more games than random moves. The difference must be at least
// `minGainOfGoodMoves` percentage points.
constexpr int firstLevelThatNeedsSkill = 11, minGainOfGoodMoves = 15;

bool isTimed(const rt::Value& record) { return record["type"].text() == Game::ON_TIME; }
const char* limitKey(const rt::Value& record) { return isTimed(record) ? "timeLimit" : "moveLimit"; }

int quantile(std::vector<int> values, double share) {
    std::ranges::sort(values);
    return values.empty() ? 0 : values[std::size_t(share * double(values.size() - 1))];
}

// Returns the number of moves or seconds with which the simulated player wins the intended percentage of games.
int findSuitableLimit(rt::Value record, const Aim& aim, int seeds) {
    const int most = isTimed(record) ? maxSeconds : maxMoves, step = isTimed(record) ? secondsStep : 1;
    // The limit does not influence which moves the simulated player chooses. So play each seed only once, with the highest limit,
    // and store how many moves or seconds the player needed to win.
    record.set(limitKey(record), most);
    std::vector<int> needed;
    for (int seed = 1; seed <= seeds; ++seed)
        if (const LevelSimulation game = LevelSimulation::play(record, seed, {.stopsWhenTargetsMet = true}); game.won)
            needed.push_back(game.neededLimit);
    const auto miss = [&](int limit) {
        return std::abs(100.0 * double(std::ranges::count_if(needed, [limit](int n) { return n <= limit; })) / seeds -
                        aim.intendedWinPercent);
    };
    int best = step;
    for (int limit = step; limit <= most; limit += step)
        if (miss(limit) < miss(best)) best = limit;
    return best;
}

double measureRandomWinPercent(const rt::Value& record, int seeds) {
    int won = 0;
    for (int seed = 1; seed <= seeds; ++seed)
        won += LevelSimulation::play(record, seed, {LevelSimulation::Player::Random, true}).won;
    return 100.0 * won / seeds;
}

std::array<int, 3> scoreTargetsFor(const std::vector<int>& scores) {
    const auto round = [](int score) { return (score + 2) / 5 * 5; };
    const int two = std::max(fullScore + 5, round(quantile(scores, oneStarShare)));
    return {fullScore, two, std::max(two + 5, round(quantile(scores, 1 - threeStarsShare)))};
}

} // namespace

Measurement measureLevel(rt::Value record, const Aim& aim, const MeasureOptions& trial) {
    if (trial.choosesLimit) record.set(limitKey(record), findSuitableLimit(record.copy(), aim, trial.gameCount));
    Measurement found{.hasFinished = true, .limit = record[limitKey(record)].integer()};
    std::vector<int> scores, needed;
    double seconds = 0;
    const std::clock_t start = std::clock();
    for (int seed = 1; seed <= trial.gameCount; ++seed) {
        const LevelSimulation game = LevelSimulation::play(record, seed, {});
        if (game.hangs) found.hangingSeed = seed;
        seconds += game.seconds;
        if (!game.won) continue;
        found.finaleSeconds += game.finaleSeconds;
        scores.push_back(game.score);
        needed.push_back(game.neededLimit);
    }
    if (!scores.empty()) found.finaleSeconds /= double(scores.size());
    found.simulationSpeed = seconds * CLOCKS_PER_SEC / double(std::clock() - start);
    found.randomWinPercent = measureRandomWinPercent(record, (trial.gameCount + 3) / 4);
    found.winPercent = 100.0 * double(scores.size()) / trial.gameCount;
    for (std::size_t i = 0; i < 3; ++i) {
        found.scoreTargets[i] = record["scoreTargets"][i].integer();
        found.neededLimitQuartiles[i] = quantile(needed, double(i + 1) / 4);
    }
    if (trial.choosesScores) found.scoreTargets = scoreTargetsFor(scores);
    for (const int score : scores) {
        const int stars = Map::getStar(score, {found.scoreTargets.begin(), found.scoreTargets.end()});
        found.averageStars += double(stars) / double(scores.size());
        found.threeStarPercent += 100.0 * (stars == 3) / double(scores.size());
    }
    return found;
}

std::string errorText(int level, const Measurement& measure, const Aim& aim) {
    if (!measure.hasFinished) return "the game has crashed";
    if (measure.hangingSeed) return fmt::format("the game with the seed {} does not end", measure.hangingSeed);
    if (measure.winPercent < aim.minWinPercent()) return "too hard";
    if (measure.winPercent > aim.maxWinPercent()) return "too easy";
    if (level > 1 && std::abs(measure.threeStarPercent - 100 * threeStarsShare) > 10)
        return "one fifth of the won games should give three stars";
    if (level >= firstLevelThatNeedsSkill && measure.winPercent - measure.randomWinPercent < minGainOfGoodMoves)
        return "random moves win almost as often as good moves";
    return {};
}

} // namespace levelbench
