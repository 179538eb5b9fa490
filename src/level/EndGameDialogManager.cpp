#include "level/EndGameDialogManager.h"

#include "analytics/OrvoStatWrapper.h"
#include "analytics/PellStatistics.h"
#include "app/Display.h"
#include "app/Main.h"
#include "base/GameConstants.h"
#include "base/GuiEvent.h"
#include "base/log/Log.h"
#include "base/sound/SoundManager.h"
#include "data/GameCounters.h"
#include "data/LocationList.h"
#include "data/ShopListItems.h"
#include "data/Userlevels.h"
#include "level/BubbleLog.h"
#include "level/BubbleMain.h"
#include "level/dialogs/BeatFriendOnLevelDialog.h"
#include "level/dialogs/BeatFriendOnMapDialog.h"
#include "level/dialogs/BoosterUnlockedDialog.h"
#include "level/dialogs/EpisodeCompletedDialog.h"
#include "level/dialogs/LevelCompletedResultsDialog.h"
#include "level/dialogs/LevelFailedLastChanceDialog.h"
#include "level/dialogs/RetryLevelDialog.h"
#include "level/dialogs/boss/BossLevelCompletedResultsDialog.h"
#include "level/dialogs/boss/BossLevelFailedLastChanceDialog.h"
#include "level/dialogs/boss/BossLooseDialog.h"
#include "level/dialogs/boss/NoMoreCombinationsBossDialog.h"
#include "level/field/BubbleField.h"
#include "map/MainPanel.h"
#include "map/Map.h"
#include "notices/RateDialogManager.h"
#include "quests/CompleteCheckers.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "quests/StartCheckers.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "server/UnreportedWin.h"
#include "server/services/GP.h"
#include "shop/wheel/WheelDialog.h"
#include "shop/wheel/WheelOfFortuneManager.h"
#include "social/FriendData.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperHF.h"

#include <algorithm>

// This file keeps its data in static variables, because the dialogs call its functions after the level has been destroyed.
namespace hollyfen {

namespace {

// Delay before the next screen is built behind the loading screen, in frames of 1/30 s.
constexpr int screenDelayFrames = 30;
constexpr int lastLevelWithoutBeatFriendDialog = 10;

// Data about the level that ended most recently.
struct EndedLevel {
    std::shared_ptr<Game> gameData;
    int code = -1, score = 0; // `code` is one of the constants BubbleMain::END_GAME_...
    bool hasExpiredCherryBomb = false;
    // True if the level was lost and the next dialog offers another attempt. In this case, endGameCallBack() ignores the server's
    // response.
    bool offersRetry = false;
    bool unlocksAnnounced = false;
    bool awaitsResponse = false;           // true while the server must still respond to reportLevelResult()
    bool showsSpinner = false;             // true while the player waits for this response
    std::shared_ptr<FriendData> topFriend; // the friend with the highest score on this level
    std::string playerId;                  // the player who was logged in when reportLevelResult() was called
    int oldPlayerLevel = 0;                // the value of Main::player.level() when reportLevelResult() was called
};
EndedLevel endedLevel;
rt::Owner listenerOwner;

QuestManager& quests() { return QuestManager::instance(); }
bool wasLevelWon() { return endedLevel.code == BubbleMain::END_GAME_WIN; }
std::string currentPlayerId() { return PellSocApi::network() + "/" + PellSocApi::network_user_id(); }

// -- A won level

// Shows the dialogs about a new booster and a completed location. Must be called before the win is reported, because the report
// raises the player's level.
void announceUnlocks() {
    if (!wasLevelWon() || std::exchange(endedLevel.unlocksAnnounced, true)) return;
    const int level = endedLevel.gameData->level;
    if (level != Main::player.level()) return;
    BoosterUnlockedDialog::checkBoosterOpen(level);
    LocationList::getInstance().checkEpisodeComplete(level);
}

void prepareResultsDialog(Dialog& results) {
    results.on(Dialog::WAS_SHOWN, &listenerOwner, [&results] {
        results.off(Dialog::WAS_SHOWN, &listenerOwner);
        announceUnlocks();
        if (LevelLoadingPanel::onScreen) LevelLoadingPanel::getInstance().hideNow();
    });
}

bool beatsFriend(const std::shared_ptr<FriendData>& best, int score) {
    const int toBeat = best ? best->currentLevelScore : 0; // 0 if no friend has a score on this level
    return !PellSocApi::isNO() && toBeat > 0 && toBeat < score;
}

void showBeatDialog() {
    if (beatsFriend(endedLevel.topFriend, endedLevel.score)) BeatFriendOnLevelDialog::showBeat(endedLevel.gameData);
}

// Returns the quest progress that the player has made in this level. This includes quests about special wins, such as a win
// against a boss.
rt::Value questProgressOfWin(const BubbleMain& level) {
    rt::Value counts = quests().queuedProgress();
    const auto count = [&counts](const char* key, int item = -1) { counts.push(rt::Value::list({key, 1, item})); };
    if (level.gameState->type == Game::ON_BOSS) {
        const bool withoutHelp =
            Game::extraDamageToBoss == 0 || ShopListItems::getInstance().getBoosterById(ShopListItems::VIP_SUBSCRIPTION);
        count(withoutHelp ? QuestEvent::BOSS_ANY : QuestEvent::BOSS_HARD);
        count(QuestEvent::BOSS_ON_LEVEL, level.gameState->level);
    }
    if (level.gameWithMushrooms && !level.mushroomsInfected) count(QuestEvent::MUSHROOM_INFECTED);
    if (level.gameState->hasSandWorm != 0) count(QuestEvent::WIN_WITH_SAND_WORM);
    if (beatsFriend(BubbleMain::friendMaxScoreOnCurrentLevel, level.gameState->score)) count(QuestEvent::BEAT_ON_LVL);
    return counts;
}

void unlockAchievement() {
    const int location = LocationList::getInstance().levelOfLocation(endedLevel.gameData->level);
    if (MobileNetworkingManager::gameService) MobileNetworkingManager::gameService->unlockAchievement(location);
}

void onShowEndGameComplete() {
    announceUnlocks(); // only has an effect if the player closed the results dialog while the dialog was still sliding in
    WheelOfFortuneManager::instance().checkWinLevel();
    EndGameDialogManager::reportLevelResult();
}

void showBossResults() {
    GP::incrementQuestData(GP::WIN_BOSS_QUEST, 1);
    auto& results = BossLevelCompletedResultsDialog::getInstance();
    prepareResultsDialog(results);
    results.onComplete = &onShowEndGameComplete;
    results.showAtEnd(endedLevel.code, endedLevel.gameData);
    unlockAchievement();
    showBeatDialog();
}

void showResults() {
    prepareResultsDialog(LevelCompletedResultsDialog::getInstance());
    LevelLoadingPanel::getInstance().on(LevelLoadingPanel::WAS_HIDEN, &listenerOwner, [] {
        LevelLoadingPanel::getInstance().off(LevelLoadingPanel::WAS_HIDEN, &listenerOwner);
        auto& results = LevelCompletedResultsDialog::getInstance();
        results.onComplete = &onShowEndGameComplete;
        results.showAtEnd(endedLevel.code, endedLevel.gameData);
        showBeatDialog();
    });
}

void showWin() {
    const int level = endedLevel.gameData->level;
    Display::switchScreen(Display::MAP_SCREEN, {.delayFrames = screenDelayFrames}); // also destroys the level
    PellStatistics::trackMission(PellStatistics::MISSION_TYPE_WON, level);
    OrvoStatWrapper::trackMissionWon(level);
    PellStatistics::trackFirstLevels(level, 1);
    if (endedLevel.gameData->type == Game::ON_BOSS)
        showBossResults();
    else
        showResults();
    RateDialogManager::checkOptions();
    RateDialogManager::incVictory();
    RateDialogManager::checkOptions();
}

// -- A lost level

void reportFailure() {
    RateDialogManager::incFail();
    EndGameDialogManager::reportLevelResult();
}

void onShowFailGameComplete() {
    reportFailure();
    if (endedLevel.gameData->type != Game::ON_BOSS && endedLevel.offersRetry) EndGameDialogManager::showRetryDialog();
}

void onLevelFailedLastChanceDialogClosed() {
    endedLevel.offersRetry = true;
    if (!endedLevel.hasExpiredCherryBomb || !BubbleField::getInstance()) return onShowFailGameComplete();
    reportFailure();
    BubbleField::getInstance()->explodeExpiredCherryBombs(); // the retry dialog opens after the explosion
}

void showBossLoss() {
    if (endedLevel.code == BubbleMain::END_GAME_NO_POSSIBLES) {
        RateDialogManager::incFail();
        auto& window = NoMoreCombinationsBossDialog::getInstance();
        window.onHideComplete = &EndGameDialogManager::reportLevelResult;
        window.showResults();
    } else {
        auto& lastChance = BossLevelFailedLastChanceDialog::getInstance();
        lastChance.onHideComplete = &EndGameDialogManager::onBossLevelFailedLastChanceDialogClosed;
        lastChance.showResults(endedLevel.code, endedLevel.gameData);
    }
}

void showLoss() {
    if (endedLevel.code == BubbleMain::END_GAME_NO_POSSIBLES) {
        RateDialogManager::incFail();
        BubbleLog::write("report {} {} {}", endedLevel.gameData->level, endedLevel.score, endedLevel.code);
        Connection::endGame(endedLevel.gameData->level, endedLevel.score, endedLevel.code);
        RetryLevelDialog::getInstance().noPossibleMoves = true;
        EndGameDialogManager::showRetryDialog();
    } else {
        auto& lastChance = LevelFailedLastChanceDialog::getInstance();
        lastChance.onHideComplete = &onLevelFailedLastChanceDialogClosed;
        lastChance.showResults(endedLevel.code, endedLevel.gameData);
    }
}

void showNext() {
    if (wasLevelWon())
        showWin();
    else if (endedLevel.gameData->type == Game::ON_BOSS)
        showBossLoss();
    else
        showLoss();
}

// -- The server's response

void onLevelUp() {
    const int level = Main::player.level();
    const SocApiUsers& friends = FriendsManager::instance().appFriends();
    if (const SocApiUserPtr behind = EndGameDialogManager::findFriendBehindYou(friends, endedLevel.oldPlayerLevel)) {
        CompleteCheckers::onFriendOvertaken();
        if (level > lastLevelWithoutBeatFriendDialog && Display::isMap()) BeatFriendOnMapDialog::showBeat(behind);
    }
    const int stars = Map::getStar(endedLevel.score, endedLevel.gameData->scoreTargets);
    if (PellSocApi::isFb()) {
        PellSocApi::fbAction(FBAction::COMPLETE_A_LEVEL,
                             rt::Value::record({{"id", endedLevel.gameData->level}, {"stars", stars}}));
        if (endedLevel.oldPlayerLevel == GameConstants::UNLOCK_WHEEL_OF_FORTUNE_LEVEL)
            PellSocApi::fbAction(FBAction::UNLOCK_A_WHEEL_OF_FORTUNE, rt::Value::record());
    }
}

void offerWheelOfFortune() {
    if (!MainPanel::instance || MainPanel::instance->getWheelBtn()->isVisible() || !WheelOfFortuneManager::canShow()) return;
    MainPanel::instance->setBtnWheelVisible(true);
    WheelDialog::getInstance().addToShow();
}

// Returns the priority of a friend whom the player has passed on the map: 1 (highest) to 5. The game shows only one of these
// friends.
int passedFriendPriority(const SocApiUser& user) {
    const int days = user.last_days_visit;
    if (user.paying > 0 && days > 1) return days <= 7 ? 1 : days <= 30 ? 2 : 3;
    return days > 2 ? 4 : 5;
}

} // namespace

const std::shared_ptr<Game>& EndGameDialogManager::gameState() { return endedLevel.gameData; }

void EndGameDialogManager::saveWin() {
    const BubbleMain& level = *BubbleMain::getInstance();
    const Connection::SaveTransaction together;
    Connection::saveWin(level.gameState->level, level.gameState->score);
    UnreportedWin::setQuestProgress(quests().localStorage() ? questProgressOfWin(level) : rt::Value::list());
}

void EndGameDialogManager::showMissedUnlocks() {
    const int level = UnreportedWin::takeUnseenWinLevel();
    if (level == 0) return;
    BoosterUnlockedDialog::checkBoosterOpen(level);
    if (const int location = LocationList::getInstance().locationEndingAt(level))
        EpisodeCompletedDialog::showForLocation(location);
    showMapTutorialAfterFirstWin(level);
}

void EndGameDialogManager::showMapTutorialAfterFirstWin(int wonLevel) {
    if (wonLevel == 1 && HelperHF::isNeedShowMapTotor()) HelperHF::onMapShowHelper();
}

void EndGameDialogManager::setEndGameData(std::shared_ptr<Game> gdata, int code, bool cherry) {
    const auto& best = BubbleMain::friendMaxScoreOnCurrentLevel;
    // The server may not have responded to the result of the previous level yet. Keep `playerId` and `oldPlayerLevel`, because
    // endGameCallBack() needs them when the response arrives.
    endedLevel = {.playerId = endedLevel.playerId, .oldPlayerLevel = endedLevel.oldPlayerLevel};
    endedLevel.gameData = std::move(gdata);
    endedLevel.code = code;
    endedLevel.score = endedLevel.gameData->score;
    endedLevel.hasExpiredCherryBomb = cherry;
    if (best) endedLevel.topFriend = std::make_shared<FriendData>(*best);
    if (wasLevelWon()) saveWin(); // save the win now, because it is reported to the server later
}

void EndGameDialogManager::endGameDialogsMobile() {
    Display::dispEvent(GuiEvent::END_GAME, endedLevel.code);
    // After a win, the quest progress is applied later, when the win is reported to the server.
    if (wasLevelWon()) return LevelLoadingPanel::getInstance().show(&showNext, screenDelayFrames);
    showNext();
    // Apply the quest progress that also counts in a lost level. Progress that requires a win stays queued, because extra moves
    // may still lead to a win.
    quests().SendQueue();
}

void EndGameDialogManager::onBossLevelFailedLastChanceDialogClosed() {
    if (!endedLevel.gameData && BubbleMain::getInstance()) endedLevel.gameData = BubbleMain::getInstance()->gameState;
    endedLevel.offersRetry = true;
    BossLooseDialog& window = BossLooseDialog::getInstance();
    window.game = endedLevel.gameData;
    window.onComplete = &onShowFailGameComplete;
    window.show();
}

bool EndGameDialogManager::hasPendingResultsDialog() {
    const auto isDue = [](const Dialog* results) { return results && results->currentState() < Dialog::SHOWING; };
    return isDue(LevelCompletedResultsDialog::existingInstance()) || isDue(BossLevelCompletedResultsDialog::existingInstance());
}

void EndGameDialogManager::showRetryDialog() {
    if (endedLevel.gameData->type == Game::ON_BOSS) {
        BossLooseDialog& window = BossLooseDialog::getInstance();
        window.onComplete = nullptr;
        window.game = endedLevel.gameData;
        window.show();
    } else {
        RetryLevelDialog& window = RetryLevelDialog::getInstance();
        window.level = endedLevel.gameData->level;
        window.show();
    }
}

void EndGameDialogManager::reportLevelResult() {
    Log::i("EndGameDialogManager.endGameHandler");
    endedLevel.playerId = currentPlayerId();
    endedLevel.oldPlayerLevel = Main::player.level();
    if (PellSocApi::isFb())
        GameCounters::postBoosterCounts();
    else
        SoundManager::playSound(MSound::ZOOM_IN);
    BubbleLog::write("report {} {} {}", endedLevel.gameData->level, endedLevel.score, endedLevel.code);
    // Do not wait for a response if the player is a guest or offline, because the result is then only saved on this device.
    endedLevel.awaitsResponse = !PellSocApi::isNO() && NetworkChecker::getInstance().networkAvailable(false);
    Connection::endGame(endedLevel.gameData->level, endedLevel.score, endedLevel.code,
                        endedLevel.awaitsResponse ? OwnedCallback<>(&endGameCallBack) : nullptr);
}

void EndGameDialogManager::showSpinnerUntilResponse() {
    endedLevel.showsSpinner = endedLevel.awaitsResponse;
    if (endedLevel.showsSpinner) LevelLoadingPanel::getInstance().showWithoutCook();
}

void EndGameDialogManager::endGameCallBack() {
    endedLevel.awaitsResponse = false;
    if (std::exchange(endedLevel.showsSpinner, false)) LevelLoadingPanel::getInstance().hideWithoutCook();
    // Another player may have logged in since reportLevelResult() sent the level's result to the server.
    if (endedLevel.offersRetry || endedLevel.playerId != currentPlayerId()) return;
    if (endedLevel.oldPlayerLevel < Main::player.level()) onLevelUp();
    offerWheelOfFortune();
    StartCheckers::checkPlayerLvl();
    CompleteCheckers::checkPlayerLvl();
}

SocApiUserPtr EndGameDialogManager::findFriendBehindYou(const SocApiUsers& friends, int oldLevel) {
    SocApiUsers behind;
    std::ranges::copy_if(friends, std::back_inserter(behind),
                         [oldLevel](const auto& user) { return user->level > 0 && user->level == oldLevel; });
    if (behind.empty()) return nullptr;
    if (PellSocApi::isFb()) return behind.front();
    // If several friends have the same priority, min_element returns the first of them.
    return *std::ranges::min_element(behind, {}, [](const auto& user) { return passedFriendPriority(*user); });
}

} // namespace hollyfen
