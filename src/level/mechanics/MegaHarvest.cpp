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
constexpr std::size_t maxRaisedPieces = 4;

BubbleMain& level() { return *BubbleMain::getInstance(); }

// Returns the number of remaining moves. In a timed level, SECONDS_FOR_BOMB seconds count as one move.
int movesOrTimeUnitsLeft() {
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

bool MegaHarvest::isAllowed() const {
    // At present, no player is in these two test groups: Main::update_user puts all players into the default group.
    const bool startsInLevel1 = Main::player.ab_test == User::TEST_GROUP_C || Main::player.ab_test == User::TEST_GROUP_D;
    return level().gameState->level >= (startsInLevel1 ? 1 : 2);
}

// Called when the level's targets are met, and again each time all pieces have come to rest. First announces the bonus round.
// Each further call runs the next step of the bonus round.
void MegaHarvest::startOrContinue() {
    Log::i("Megaharvest : act");
    LeaveLevelDialog::hideAnyOpen();
    if (!level().field() || !isAllowed()) return;
    if (!isActive())
        announce(); // when the announcement has disappeared, isActive() is true, and this function is called again
    else if (!isBatchRunning_)
        runNextStep();
}

// Lets the bombs on the field explode. If there are none, turns some of the remaining moves into new bombs. If no move is left,
// ends the level.
void MegaHarvest::runNextStep() {
    BubbleField& field = *level().field();
    field.lockField();
    const bool hasBombs = field.getBombsCount() > 0;
    if (hasBombs) {
        field.explodeBombsOnField();
        return;
    }
    if (harvestMode == MODE_ADD_EXTRABONUSES) return addExtraValues(); // a mode without bombs
    if (level().gameState->type == Game::ON_TIME) level().stopCountdown();
    addBombsOrEndLevel(batchSize(movesOrTimeUnitsLeft())); // ends the level if no move is left
}

void MegaHarvest::announce() {
    if (announced_) return;
    announced_ = true;
    BubbleLog::write("event megaHarvest");
    level().field()->lockField();
    QuestManager::instance().trackProgress(QuestEvent::MEGA_HARVEST, 1);
    MegaHarvesterPanel::getInstance().show(); // the panel calls startOrContinue() again when it has disappeared
    SoundManager::playMusic(MSound::MUSIC_MAGAHARVESTER);
}

// Turns up to `count` random vegetables into bombs, one after another. plantBomb() lets the bombs explode after the last one. If
// `count` is 0 or no vegetable can become a bomb, turns the remaining moves into points and ends the level.
void MegaHarvest::addBombsOrEndLevel(int count) {
    BubbleField& field = *level().field();
    piecesToChange_.clear();
    for (const BubbleCell* cell : field.getEffectTargetCandidates(canBecomeBomb)) piecesToChange_.push_back(cell->ball());
    rt::gameplayRandom().shuffle(piecesToChange_);
    if (int(piecesToChange_.size()) > count) piecesToChange_.resize(std::size_t(count));
    if (piecesToChange_.empty()) return convertRemainingMovesOrTime(); // without bombs, the remaining moves only give points
    isBatchRunning_ = true;
    rt::clock().everySeconds(
        stepSeconds, this, [this] { plantBomb(); }, int(piecesToChange_.size()));
}

// Turns the next vegetable into a bomb, which uses up one move. After the last vegetable, all bombs explode.
void MegaHarvest::plantBomb() {
    const BallPtr piece = std::move(piecesToChange_.back());
    piecesToChange_.pop_back();
    const int bomb = rt::gameplayRandom().chance(0.5) ? BaseBall::T_BOMB : BaseBall::L_BOMB;
    piece->doTransform(bomb);
    convertMoveOrTimeToScore();
    if (!piecesToChange_.empty()) return;
    isBatchRunning_ = false;
    level().field()->explodeBombsOnField();
}

// Turns all remaining moves or seconds into points, one after another. Used if no vegetable can become a bomb, or if no move is
// left.
void MegaHarvest::convertRemainingMovesOrTime() {
    conversionsLeft_ = movesOrTimeUnitsLeft();
    if (conversionsLeft_ <= 0) return level().checkEndGame();
    isBatchRunning_ = true;
    rt::clock().everySeconds(
        stepSeconds, this, [this] { convertNextMoveOrTime(); }, conversionsLeft_);
}

// Turns one remaining move, or up to SECONDS_FOR_BOMB remaining seconds, into points.
void MegaHarvest::convertNextMoveOrTime() {
    convertMoveOrTimeToScore();
    if (--conversionsLeft_ > 0) return;
    isBatchRunning_ = false;
    Log::i("MegaHarvest.onCompleteBurnBombTimer");
    level().checkEndGame();
}

// Raises the value of a few random vegetables, so that each of them counts as one more vegetable when it is collected.
void MegaHarvest::addExtraValues() {
    piecesToChange_ = level().field()->getExtraQuestElements();
    rt::gameplayRandom().shuffle(piecesToChange_);
    piecesToChange_.resize(std::min(piecesToChange_.size(), maxRaisedPieces));
    if (piecesToChange_.empty()) return endExtraValues();
    isBatchRunning_ = true;
    rt::clock().everySeconds(
        stepSeconds, this, [this] { raisePieceValue(); }, int(piecesToChange_.size()));
}

void MegaHarvest::raisePieceValue() {
    const BallPtr piece = std::move(piecesToChange_.back());
    piecesToChange_.pop_back();
    piece->setExtraValuePermanent(piece->extraValuePermanent() + 1);
    SoundManager::playSound(MSound::EXTRA_BONUS);
    if (piecesToChange_.empty()) endExtraValues();
}

// Called when addExtraValues() has raised the value of all chosen pieces. Now the level continues.
void MegaHarvest::endExtraValues() {
    constexpr const char* event = AfterMoveMechanicEvent::MEGA_HARVEST_COMPLETE;
    isBatchRunning_ = false; // startOrContinue() can raise the value of more pieces after the next move
    const bool isTurnWaiting = level().dispatcher.hasListener(event); // the field listens only while a turn is running
    if (isTurnWaiting)
        level().dispatcher.dispatch(AfterMoveMechanicEvent(event)); // continues the turn
    else
        level().field()->assurePossibleMoves(); // lets the player make the next move
}

} // namespace hollyfen
