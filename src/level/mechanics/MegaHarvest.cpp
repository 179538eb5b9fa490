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

constexpr int BOMBS_PER_CASCADE[] = {48, 24, 12, 6};
constexpr double stepSeconds = 0.2; // seconds between two steps of the bonus round, for example between two new bombs
constexpr std::size_t maxRaisedPieces = 4;

BubbleMain& level() { return *BubbleMain::getInstance(); }

int movesOrTimeUnitsLeft() {
    const Game& game = *level().gameState;
    if (game.type != Game::ON_TIME) return game.movesLeft();
    return (game.timeLeft() + MegaHarvest::SECONDS_FOR_BOMB - 1) / MegaHarvest::SECONDS_FOR_BOMB;
}

int batchSize(int left) {
    const int* size = std::ranges::find_if(BOMBS_PER_CASCADE, [left](int bombs) { return left >= bombs; });
    return size == std::end(BOMBS_PER_CASCADE) ? left : *size;
}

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
    const bool early = Main::player.ab_test == User::TEST_GROUP_C || Main::player.ab_test == User::TEST_GROUP_D;
    return level().gameState->level > (early ? 0 : 1);
}

void MegaHarvest::startOrContinue() {
    Log::i("Megaharvest : act");
    LeaveLevelDialog::hideAnyOpen();
    BubbleField* field = level().field();
    if (!field || !isAllowed()) return;
    if (!isActive()) return announce();
    if (isBatchRunning_) return;
    field->lockField();
    if (field->getBombsCount() > 0) {
        // startOrContinue() is called again when these bombs have exploded and all pieces have come to rest.
        field->explodeBombsOnField();
        return;
    }
    if (harvestMode == MODE_ADD_EXTRABONUSES) return addExtraValues();
    if (level().gameState->type == Game::ON_TIME) level().stopCountdown();
    addBombs(batchSize(movesOrTimeUnitsLeft()));
}

void MegaHarvest::announce() {
    if (std::exchange(announced_, true)) return;
    BubbleLog::write("event megaHarvest");
    level().field()->lockField();
    QuestManager::instance().trackProgress(QuestEvent::MEGA_HARVEST, 1);
    MegaHarvesterPanel::getInstance().show(); // the panel calls startOrContinue() again when it has disappeared
    SoundManager::playMusic(MSound::MUSIC_MAGAHARVESTER, true);
}

void MegaHarvest::addBombs(int count) {
    BubbleField& field = *level().field();
    piecesToChange_.clear();
    for (const BubbleCell* cell : field.getEffectTargetCandidates(canBecomeBomb)) piecesToChange_.push_back(cell->ball());
    rt::gameplayRandom().shuffle(piecesToChange_);
    if (int(piecesToChange_.size()) > count) piecesToChange_.resize(std::size_t(count));

    isBatchRunning_ = true;
    if (!piecesToChange_.empty()) {
        rt::clock().everySeconds(
            stepSeconds, this, [this] { plantBomb(); }, int(piecesToChange_.size()));
    } else if (conversionsLeft_ = movesOrTimeUnitsLeft(); conversionsLeft_ > 0) {
        rt::clock().everySeconds(
            stepSeconds, this, [this] { convertNextMoveOrTime(); }, conversionsLeft_);
    } else {
        isBatchRunning_ = false;
        level().checkEndGame();
    }
}

void MegaHarvest::plantBomb() {
    const BallPtr piece = std::move(piecesToChange_.back());
    piecesToChange_.pop_back();
    piece->doTransform(BallType::INHERIT, rt::gameplayRandom().chance(0.5) ? BaseBall::T_BOMB : BaseBall::L_BOMB);
    convertMoveOrTimeToScore();
    if (!piecesToChange_.empty()) return;
    isBatchRunning_ = false;
    level().field()->explodeBombsOnField();
}

// Turns one remaining move, or up to SECONDS_FOR_BOMB remaining seconds, into points. Used if no piece can become a bomb.
void MegaHarvest::convertNextMoveOrTime() {
    convertMoveOrTimeToScore();
    if (--conversionsLeft_ > 0) return;
    isBatchRunning_ = false;
    Log::i("MegaHarvest.onCompleteBurnBombTimer");
    level().checkEndGame();
}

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

void MegaHarvest::endExtraValues() {
    constexpr const char* step = AfterMoveMechanicEvent::MEGA_HARVEST_COMPLETE;
    isBatchRunning_ = false;
    if (level().dispatcher.hasListener(step)) // a turn is running and waits for this event
        level().dispatcher.dispatch(AfterMoveMechanicEvent(step));
    else
        level().field()->assurePossibleMoves();
}

} // namespace hollyfen
