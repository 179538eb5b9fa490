#include "play/LevelSimulation.h"

#include "play/PlayedLevel.h"
#include "runtime/app/App.h"
#include "runtime/data/Random.h"

namespace hollyfen {

namespace {

// If a level has no time limit, each step advances the game by this many frames at once, because this is faster than single
// frames.
constexpr int framesPerFastStep = 12;
// After the targets are met, bombs explode in several rounds. If the field is then locked for more than this number of seconds,
// the simulation reports that the level hangs.
constexpr double maxFinaleSeconds = 120;

// Plays a level. Advances the game by `framesPerStep` frames at once.
LevelSimulation playInSteps(const rt::Value& record, int seed, LevelSimulation::Rules rules, int framesPerStep) {
    rt::seedRandom(std::uint64_t(seed));
    const PlayedLevel level(record);
    const Game& game = *level.main->gameState;
    const bool hasTimeLimit = game.type == Game::ON_TIME;
    LevelSimulation result;
    double lockedSeconds = 0, openSeconds = 0; // since the last move: how long the field was locked, and how long it was open
    while (!level.hasEnded() && !result.hangs) {
        const bool hasThought = !hasTimeLimit || openSeconds >= LevelSimulation::THINKING_SECONDS;
        if (level.isOpen() && hasThought) {
            const bool isSkilled = rules.player == LevelSimulation::Player::Skilled;
            const bool hasMoved = isSkilled ? level.makeGoodMove() : level.makeRandomMove();
            if (!hasMoved) result.hangs = true;
            lockedSeconds = openSeconds = 0;
        }
        const int frames = result.won ? 1 : framesPerStep; // after the win, measure exactly when the level ends
        const double seconds = frames / 60.0;
        rt::app().step(frames * rt::ticksPerGameStep);
        result.seconds += seconds;
        (level.isOpen() ? openSeconds : lockedSeconds) += seconds;
        const double maxLockedSeconds = result.won ? maxFinaleSeconds : level.maxTurnSeconds();
        if (lockedSeconds > maxLockedSeconds) result.hangs = true;
        if (!result.won && levelTargets().checkTargets()) {
            result.won = true;
            // The lowest limit of seconds or moves with which the player would also have won.
            result.neededLimit = hasTimeLimit ? game.timeLimit - game.timeLeft() : game.movesUsed;
            if (rules.stopsWhenTargetsMet) break;
        }
    }
    if (level.hasEnded()) result.won = level.main->outcome() == BubbleMain::END_GAME_WIN;
    result.score = game.score;
    result.finaleSeconds = lockedSeconds; // the field has been locked since the winning move
    return result;
}

} // namespace

LevelSimulation LevelSimulation::play(const rt::Value& record, int seed, Rules rules) {
    // First play the level in steps of several frames, because this is faster. But long steps can delay the end of an animation.
    // So the level may seem to hang although it does not. To be sure, play such a level again frame by frame.
    if (record["type"].text() != Game::ON_TIME)
        if (const LevelSimulation game = playInSteps(record, seed, rules, framesPerFastStep); !game.hangs) return game;
    return playInSteps(record, seed, rules, 1);
}

} // namespace hollyfen
