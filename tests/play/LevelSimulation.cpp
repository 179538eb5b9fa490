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

LevelSimulation playInSteps(const rt::Value& record, int seed, LevelSimulation::Rules rules, int frames) {
    rt::seedRandom(std::uint64_t(seed));
    const PlayedLevel level(record);
    const Game& data = *level.main->gameState;
    const bool timed = data.type == Game::ON_TIME;
    LevelSimulation game;
    // Both times start at the last move. First the field is locked, because pieces fall. Then the player can think. If the move
    // wins the level, the field stays locked until the level ends.
    double lockedSeconds = 0, thinkingSeconds = 0;
    while (!level.hasEnded() && !game.hangs && !(game.won && rules.stopsWhenTargetsMet)) {
        const bool hasThought = !timed || thinkingSeconds >= LevelSimulation::THINKING_SECONDS;
        if (level.isOpen() && hasThought) {
            const bool isSkilled = rules.player == LevelSimulation::Player::Skilled;
            const bool hasMoved = isSkilled ? level.makeGoodMove() : level.makeRandomMove();
            game.hangs = !hasMoved;
            lockedSeconds = thinkingSeconds = 0;
        }
        // After the win, advance by single frames to measure exactly when the level ends.
        const int framesNow = game.won ? 1 : frames;
        const double seconds = framesNow / 60.0;
        rt::app().step(framesNow * rt::ticksPerStep);
        game.seconds += seconds;
        (level.isOpen() ? thinkingSeconds : lockedSeconds) += seconds;
        const double maxLockedSeconds = game.won ? maxFinaleSeconds : level.maxTurnSeconds();
        if (lockedSeconds > maxLockedSeconds) game.hangs = true;
        if (!game.won && levelTargets().checkTargets()) {
            game.won = true;
            game.neededLimit = timed ? data.timeLimit - data.timeLeft() : data.movesUsed;
        }
    }
    if (level.hasEnded()) game.won = level.main->endCode() == BubbleMain::END_GAME_WIN;
    game.score = data.score;
    game.finaleSeconds = lockedSeconds;
    return game;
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
