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
    double locked = 0, thought = 0;
    while (!level.hasEnded() && !game.hangs && !(game.won && rules.stopsWhenTargetsMet)) {
        if (level.isOpen() && (!timed || thought >= LevelSimulation::THINKING_SECONDS)) {
            game.hangs = !(rules.player == LevelSimulation::Player::Skilled ? level.makeGoodMove() : level.makeRandomMove());
            thought = locked = 0;
        }
        // After the win, advance by single frames to measure exactly when the level ends.
        const int taken = game.won ? 1 : frames;
        rt::app().step(taken * rt::ticksPerStep);
        game.seconds += taken / 60.0;
        (level.isOpen() ? thought : locked) += taken / 60.0;
        game.hangs |= locked > (game.won ? maxFinaleSeconds : level.maxTurnSeconds());
        if (game.won || !levelTargets().checkTargets()) continue;
        game.won = true;
        game.neededLimit = timed ? data.timeLimit - data.timeLeft() : data.movesUsed;
    }
    if (level.hasEnded()) game.won = level.main->endCode() == BubbleMain::END_GAME_WIN;
    game.score = data.score;
    game.finaleSeconds = locked;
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
