#include "level/mechanics/MegaHarvest.h"

#include "app/Main.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "level/AfterMoveMechanicEvent.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/balls/BaseBall.h"
#include "level/dialogs/LeaveLevelDialog.h"
#include "level/field/BubbleField.h"
#include "level/hud/MegaHarvesterPanel.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr int BOMBS_PER_CASCADE[] = {48, 24, 12, 6}; // see batchSize()
constexpr double stepSeconds = 0.2; // seconds between two steps of the bonus round, for example between two new bombs
constexpr std::size_t maxPiecesToUpgrade = 4;

BubbleMain& level() { return *BubbleMain::getInstance(); }

// Returns the number of remaining moves. In a timed level, SECONDS_FOR_BOMB seconds count as one move.
int remainingMoves() {
    const Game& game = *level().gameState;
    if (game.type != Game::ON_TIME) return game.movesLeft();
    return (game.timeLeft() + MegaHarvest::SECONDS_FOR_BOMB - 1) / MegaHarvest::SECONDS_FOR_BOMB;
}

// The bonus round creates its bombs in batches, and each batch explodes before the next batch. Returns the size of the next batch
// if `movesLeft` moves can still be turned into bombs.
int batchSize(int movesLeft) {
    const int* size = std::ranges::find_if(BOMBS_PER_CASCADE, [movesLeft](int bombs) { return movesLeft >= bombs; });
    return size == std::end(BOMBS_PER_CASCADE) ? movesLeft : *size;
}

// Uses up one move, or SECONDS_FOR_BOMB seconds in a timed level, and gives the player points for it.
void convertMoveOrTimeToScore() {
    if (level().gameState->type == Game::ON_TIME)
        level().convertTimeToScore();
    else
        level().convertMoveToScore();
}

bool canBecomeBomb(const BubbleCell& cell) { return cell.ball() && cell.ball()->isPrimitive() && !cell.isFrozen(); }

} // namespace

// Returns true if the current level can have a bonus round. Level 1 only has a bonus round for two test groups of players.
bool MegaHarvest::isAllowed() const {
    // At present, no player is in these two test groups: Main::update_user puts all players into the default group.
    const bool startsInLevel1 = Main::player.ab_test == User::TEST_GROUP_C || Main::player.ab_test == User::TEST_GROUP_D;
    return level().gameState->level >= (startsInLevel1 ? 1 : 2);
}

// The bonus round turns the remaining moves of a won level into bombs and points. The first call announces the bonus round. Later
// calls run its steps, for example create some bombs.
void MegaHarvest::startOrContinue() {
    Log::i("Megaharvest : act");
    LeaveLevelDialog::hideAnyOpen(); // closes the dialog that asks whether to leave the level
    if (!level().field() || !isAllowed()) return;

    const bool wasAnnounced = isActive(); // true as soon as the announcement has disappeared from the screen
    if (!wasAnnounced)
        announce(); // does nothing if the announcement is still on the screen
    else if (!isStepRunning_)
        runNextStep();
}

// Runs one step of the bonus round. Called each time all pieces have come to rest, until the level ends.
void MegaHarvest::runNextStep() {
    BubbleField& field = *level().field();
    field.lockField(); // the player cannot make moves during the bonus round

    // If there are bombs on the field, let them explode. Then pieces fall, and the next step follows.
    const bool hasBombs = field.getBombsCount() > 0;
    if (hasBombs) {
        field.explodeBombsOnField();
        return;
    }

    if (harvestMode == MODE_ADD_EXTRABONUSES) return raisePieceValues(); // a mode without bombs, which no level uses

    // Turn some of the remaining moves or seconds into new bombs. If none are left, end the level.
    if (level().gameState->type == Game::ON_TIME) level().stopCountdown();
    addBombsOrEndLevel(batchSize(remainingMoves()));
}

// Called when the player has met the targets of the level. Opens a panel that announces the bonus round.
void MegaHarvest::announce() {
    if (isBonusRoundAnnounced_) return;
    isBonusRoundAnnounced_ = true;
    BubbleLog::write("event megaHarvest");
    level().field()->lockField();                                        // the player cannot make moves during the bonus round
    QuestManager::instance().trackProgress(QuestEvent::MEGA_HARVEST, 1); // counts for the quests

    // Show the panel. When it has disappeared, it calls startOrContinue(), and the bonus round starts.
    MegaHarvesterPanel::getInstance().show();
    SoundManager::playMusic(MSound::MUSIC_MAGAHARVESTER);
}

// A step of the bonus round. Turns up to `count` random vegetables into bombs, which then explode. If there is nothing to turn
// into bombs, or if `count` is 0, ends the level.
void MegaHarvest::addBombsOrEndLevel(int count) {
    // Choose the vegetables.
    BubbleField& field = *level().field();
    piecesToChange_.clear();
    for (const BubbleCell* cell : field.getEffectTargetCandidates(canBecomeBomb)) piecesToChange_.push_back(cell->ball());
    rt::gameplayRandom().shuffle(piecesToChange_);
    if (int(piecesToChange_.size()) > count) piecesToChange_.resize(std::size_t(count));

    // Without bombs, the remaining moves only give points. Then the level ends.
    if (piecesToChange_.empty()) return convertRemainingMovesOrTimeToScore();

    // Turn the vegetables into bombs one after another. After the last one, plantBomb() lets all bombs explode.
    isStepRunning_ = true;
    rt::clock().everySeconds(
        stepSeconds, this, [this] { plantBomb(); }, int(piecesToChange_.size()));
}

// Turns the next vegetable into a bomb during the bonus round. A timer calls this function once for each vegetable in
// `piecesToChange_`.
void MegaHarvest::plantBomb() {
    // Take the next vegetable from the list, and turn it into one of two kinds of bombs.
    const BallPtr piece = std::move(piecesToChange_.back());
    piecesToChange_.pop_back();
    const int bomb = rt::gameplayRandom().chance(0.5) ? BaseBall::T_BOMB : BaseBall::L_BOMB;
    piece->doTransform(bomb);

    // Each bomb uses up one of the remaining moves, and gives the player points.
    convertMoveOrTimeToScore();

    // After the last vegetable, let all bombs explode. When the pieces have come to rest, the level calls startOrContinue(),
    // which runs the next step of the bonus round.
    if (!piecesToChange_.empty()) return;
    isStepRunning_ = false; // otherwise, startOrContinue() would do nothing
    level().field()->explodeBombsOnField();
}

// Turns all remaining moves or seconds into points, one after another. Used if no vegetable can become a bomb, or if no move is
// left.
void MegaHarvest::convertRemainingMovesOrTimeToScore() {
    remainingMoves_ = remainingMoves();
    if (remainingMoves_ <= 0) return level().checkEndGame();
    isStepRunning_ = true;
    rt::clock().everySeconds(
        stepSeconds, this, [this] { convertNextMoveOrTimeToScore(); }, remainingMoves_);
}

// Turns one remaining move, or up to SECONDS_FOR_BOMB remaining seconds, into points.
void MegaHarvest::convertNextMoveOrTimeToScore() {
    convertMoveOrTimeToScore();
    if (--remainingMoves_ > 0) return;
    isStepRunning_ = false;
    Log::i("MegaHarvest.onCompleteBurnBombTimer");
    level().checkEndGame();
}

// Raises the value of up to four random vegetables, so that each of them counts as one more vegetable when it is collected. Only
// needed for a mode of the bonus round that no level uses.
void MegaHarvest::raisePieceValues() {
    // Choose from the vegetables that count for the targets of the level.
    piecesToChange_ = level().field()->getExtraQuestElements();
    rt::gameplayRandom().shuffle(piecesToChange_);
    piecesToChange_.resize(std::min(piecesToChange_.size(), maxPiecesToUpgrade));
    if (piecesToChange_.empty()) return finishRaisingPieceValues();

    // Raise their values one after another. After the last one, raiseNextPieceValue() calls finishRaisingPieceValues().
    isStepRunning_ = true;
    rt::clock().everySeconds(
        stepSeconds, this, [this] { raiseNextPieceValue(); }, int(piecesToChange_.size()));
}

void MegaHarvest::raiseNextPieceValue() {
    const BallPtr piece = std::move(piecesToChange_.back());
    piecesToChange_.pop_back();
    piece->setExtraValuePermanent(piece->extraValuePermanent() + 1);
    SoundManager::playSound(MSound::EXTRA_BONUS);
    if (piecesToChange_.empty()) finishRaisingPieceValues();
}

// Called when raisePieceValues() has raised the value of all chosen vegetables. If this was a step of a turn, the turn continues.
// Otherwise, the player can make the next move.
void MegaHarvest::finishRaisingPieceValues() {
    isStepRunning_ = false;
    constexpr const char* event = AfterMoveMechanicEvent::MEGA_HARVEST_COMPLETE;
    const bool isTurnWaitingForEvent = level().dispatcher.hasListener(event);
    if (isTurnWaitingForEvent)
        level().dispatcher.dispatch(AfterMoveMechanicEvent(event));
    else
        level().field()->assurePossibleMoves(); // lets the player make a move; shuffles the pieces first if no move is possible
}

} // namespace hollyfen
