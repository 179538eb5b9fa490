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
    int outcome = -1; // one of the constants BubbleMain::END_GAME_...
    int score = 0;
    bool hasExpiredCherryBomb = false;
    // True if the level was lost and the next dialog offers another attempt. In this case, endGameCallBack() ignores the server's
    // response.
    bool offersRetry = false;
    bool unlocksAnnounced = false;
    bool awaitsResponse = false;           // true while the server must still respond to reportLevelResult()
    bool playerWaitsForServer = false;     // true while the player waits for this response
    std::shared_ptr<FriendData> topFriend; // the friend with the highest score on this level
};
EndedLevel endedLevel;

// The player who was logged in when reportLevelResult() was called. Not a part of `endedLevel`, because the server's response
// can come after the next level has ended.
struct PlayerAtLevelEnd {
    std::string id;
    int level = 0; // the player's position on the map before the report
};
PlayerAtLevelEnd playerAtLevelEnd;

rt::CallbackOwner listenerOwner;

QuestManager& quests() { return QuestManager::instance(); }
// Some quest progress only counts if the player wins the level. Applies all other progress, which counts even in a lost level.
void applyQuestProgressOfLostLevel() { quests().SendQueue(); }
bool wasLevelWon() { return endedLevel.outcome == BubbleMain::END_GAME_WIN; }
std::string currentPlayerId() { return PellSocApi::network() + "/" + PellSocApi::network_user_id(); }

// -- A won level

// Called when the player sees the results of a level. If this was their first win of the level, shows what they have unlocked by
// it. Must be called before the win is reported, because the report raises the player's level.
void announceUnlocks() {
    // Show the dialogs only after a win, and only once.
    if (!wasLevelWon() || endedLevel.unlocksAnnounced) return;
    endedLevel.unlocksAnnounced = true;

    // If the player has won this level before, it unlocks nothing new.
    const int level = endedLevel.gameData->level;
    if (level != Main::player.level()) return;

    // Each of these functions opens a dialog only if there is something to announce.
    BoosterUnlockedDialog::checkBoosterOpen(level);          // a new booster
    LocationList::getInstance().checkEpisodeComplete(level); // the end of a location, which is a group of levels on the map
}

// Lets the results dialog announce the unlocked items and locations as soon as it has appeared.
void prepareResultsDialog(Dialog& results) {
    results.on(Dialog::WAS_SHOWN, &listenerOwner, [&results] {
        results.off(Dialog::WAS_SHOWN, &listenerOwner);
        announceUnlocks();
        if (LevelLoadingPanel::onScreen) LevelLoadingPanel::getInstance().hideNow();
    });
}

bool beatsFriend(const std::shared_ptr<FriendData>& bestFriend, int score) {
    const bool isGuest = PellSocApi::isNO();
    const int scoreToBeat = bestFriend ? bestFriend->currentLevelScore : 0; // 0 if no friend has a score on this level
    return !isGuest && scoreToBeat > 0 && score > scoreToBeat;
}

void showBeatDialog() {
    if (beatsFriend(endedLevel.topFriend, endedLevel.score)) BeatFriendOnLevelDialog::showBeat(endedLevel.gameData);
}

// Quests count a win with extra damage to the boss separately, unless the shop sells the VIP subscription. At present, it does.
const char* questEventOfBossWin() {
    const bool isSubscriptionSold = ShopListItems::getInstance().getBoosterById(ShopListItems::VIP_SUBSCRIPTION) != nullptr;
    const bool hadExtraDamage = Game::extraDamageToBoss > 0;
    return hadExtraDamage && !isSubscriptionSold ? QuestEvent::BOSS_HARD : QuestEvent::BOSS_ANY;
}

// Called when the player has won a level. Returns everything that this level adds to the player's quests, so that it can be
// saved. A quest is a task such as "Defeat a boss".
rt::Value questProgressOfWin(const BubbleMain& level) {
    // Begin with the progress that was counted during the level, such as collected pieces. `progress` is a copy, so the following
    // steps do not change the QuestManager.
    rt::Value progress = quests().queuedProgress();

    // Add what the player has achieved by winning. Each entry of the list contains the event, the number of times it has happened
    // (always 1 here), and an optional number for details.
    const auto count = [&progress](const char* key, int item = -1) { progress.push(rt::Value::list({key, 1, item})); };
    if (level.gameState->type == Game::ON_BOSS) {
        count(questEventOfBossWin());
        count(QuestEvent::BOSS_ON_LEVEL, level.gameState->level); // some quests ask for the boss of a certain level
    }
    const bool hasStoppedMushrooms = level.gameWithMushrooms && !level.mushroomsInfected;
    if (hasStoppedMushrooms) count(QuestEvent::MUSHROOM_INFECTED); // this event means that the mushrooms infected no other cell
    if (level.gameState->hasSandWorm != 0) count(QuestEvent::WIN_WITH_SAND_WORM);
    if (beatsFriend(BubbleMain::friendMaxScoreOnCurrentLevel, level.gameState->score)) count(QuestEvent::BEAT_ON_LVL);
    return progress;
}

// Each location of the map has an achievement. The player gets it by defeating the location's boss.
void unlockAchievement() {
    // Despite its name, levelOfLocation() returns the location that contains the level.
    const int location = LocationList::getInstance().levelOfLocation(endedLevel.gameData->level);
    if (MobileNetworkingManager::gameService) MobileNetworkingManager::gameService->unlockAchievement(location);
}

// Called after the results of a won level have been shown.
void onShowEndGameComplete() {
    announceUnlocks(); // only has an effect if the player closed the results dialog while the dialog was still sliding in
    WheelOfFortuneManager::instance().checkWinLevel();
    EndGameDialogManager::reportLevelResult();
}

// Called when the player has won a level with a boss. Shows the results and gives the player an achievement.
void showBossResults() {
    // Count the win for the quests of the device's game services. These are not the quests of the game itself.
    GP::incrementQuestData(GP::WIN_BOSS_QUEST, 1);

    // Show the results. When they have appeared, the dialog calls `onComplete`, which reports the win to the server.
    auto& results = BossLevelCompletedResultsDialog::getInstance();
    prepareResultsDialog(results); // the dialog will also announce new boosters and locations
    results.onComplete = &onShowEndGameComplete;
    results.showAtEnd(endedLevel.outcome, endedLevel.gameData);

    // Give the player the achievement for this boss.
    unlockAchievement();

    // If the player has beaten a friend's score, a second dialog says so. It waits until the results dialog has closed.
    showBeatDialog();
}

// The player has won a level without a boss, and the game returns to the map. Shows the results dialog as soon as the map is
// visible.
void showResults() {
    // Create the dialog now. Until it appears, Display::unfreezeAll() does not let the player touch the map.
    prepareResultsDialog(LevelCompletedResultsDialog::getInstance());

    // The loading screen still covers the map. Show the dialog when the loading screen has disappeared.
    LevelLoadingPanel::getInstance().on(LevelLoadingPanel::WAS_HIDEN, &listenerOwner, [] {
        LevelLoadingPanel::getInstance().off(LevelLoadingPanel::WAS_HIDEN, &listenerOwner); // show the dialog only once
        auto& results = LevelCompletedResultsDialog::getInstance();
        results.onComplete = &onShowEndGameComplete; // reports the win to the server when the player has seen the results
        results.showAtEnd(endedLevel.outcome, endedLevel.gameData);

        // If the player has beaten a friend's score, a second dialog says so. It waits until the results dialog has closed.
        showBeatDialog();
    });
}

// Counts the win, and asks the player to rate the game if this is a good moment.
void countWinAndAskForRating() {
    RateDialogManager::checkOptions(); // asks after a narrow win or several losses; incVictory() forgets both
    RateDialogManager::incVictory();
    RateDialogManager::checkOptions(); // asks after several wins in a row
}

// Called after a won level, while the loading screen covers the game. Returns to the map and shows the results of the level.
void showWin() {
    const int level = endedLevel.gameData->level;

    // Open the map behind the loading screen. This also removes the level from the screen. But `endedLevel` keeps the data of the
    // level, so the following steps can still use it.
    Display::switchScreen(Display::MAP_SCREEN, {.delayFrames = screenDelayFrames});

    // Report the win to the statistics.
    PellStatistics::trackMission(PellStatistics::MISSION_TYPE_WON, level);
    OrvoStatWrapper::trackMissionWon(level);
    constexpr int won = 1; // the value 0 is sent when a level starts
    PellStatistics::trackFirstLevels(level, won);

    // Show the dialog with the results.
    if (endedLevel.gameData->type == Game::ON_BOSS)
        showBossResults();
    else
        showResults();

    // After some wins, also ask the player to rate the game.
    countWinAndAskForRating();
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

// The player has refused to buy extra moves or time, so the level is lost.
void onLevelFailedLastChanceDialogClosed() {
    endedLevel.offersRetry = true;
    BubbleField* const field = BubbleField::getInstance();
    if (!endedLevel.hasExpiredCherryBomb || !field) return onShowFailGameComplete();
    reportFailure();
    field->explodeExpiredCherryBombs(); // the retry dialog opens after the explosion
}

// Called when the player has lost a level with a boss. Offers extra moves with which the player can continue the level.
void showBossLoss() {
    if (endedLevel.outcome == BubbleMain::END_GAME_NO_POSSIBLES) {
        // No swap is possible, so extra moves would not help. Only tell the player that the level is lost.
        RateDialogManager::incFail(); // counts the loss, which helps to find a good moment to ask for a rating
        auto& window = NoMoreCombinationsBossDialog::getInstance();
        window.onHideComplete = &EndGameDialogManager::reportLevelResult; // reports the loss when the dialog has closed
        window.showResults();
    } else {
        // Offer extra moves. If the player does not take them, the dialog calls `onHideComplete`, and the level is lost.
        auto& lastChance = BossLevelFailedLastChanceDialog::getInstance();
        lastChance.onHideComplete = &EndGameDialogManager::onBossLevelFailedLastChanceDialogClosed;
        lastChance.showResults(endedLevel.outcome, endedLevel.gameData);
    }
}

// Called when the player has lost a level without a boss. Offers extra moves or extra time with which the player can continue the
// level.
void showLoss() {
    if (endedLevel.outcome == BubbleMain::END_GAME_NO_POSSIBLES) {
        // No swap is possible, so extra moves would not help. Report the loss to the server, and let the player try the level
        // again.
        RateDialogManager::incFail(); // counts the loss, which helps to find a good moment to ask for a rating
        BubbleLog::write("report {} {} {}", endedLevel.gameData->level, endedLevel.score, endedLevel.outcome);
        Connection::endGame(endedLevel.gameData->level, endedLevel.score, endedLevel.outcome);
        RetryLevelDialog::getInstance().noPossibleMoves = true; // the dialog then explains why the level has ended
        EndGameDialogManager::showRetryDialog();
    } else {
        // Offer extra moves or extra time. If the player does not take them, the dialog calls `onHideComplete`, and the level is
        // lost.
        auto& lastChance = LevelFailedLastChanceDialog::getInstance();
        lastChance.onHideComplete = &onLevelFailedLastChanceDialogClosed;
        lastChance.showResults(endedLevel.outcome, endedLevel.gameData);
    }
}

void showDialogsOfResult() {
    if (wasLevelWon())
        showWin();
    else if (endedLevel.gameData->type == Game::ON_BOSS)
        showBossLoss();
    else
        showLoss();
}

// -- The server's response

// Called after a win that has moved the player forward on the map, for example from level 7 to level 8.
void onMovedForwardOnMap() {
    const int newPosition = Main::player.level();

    // If the player has passed a friend on the map, count this for the quests and show a dialog about it. The dialog does not
    // appear on the first levels.
    const SocApiUsers& friends = FriendsManager::instance().appFriends();
    if (const SocApiUserPtr passedFriend = EndGameDialogManager::findFriendBehindYou(friends, playerAtLevelEnd.level)) {
        CompleteCheckers::onFriendOvertaken();
        if (newPosition > lastLevelWithoutBeatFriendDialog && Display::isMap()) BeatFriendOnMapDialog::showBeat(passedFriend);
    }

    // On Facebook, publish that the player has completed the level.
    if (!PellSocApi::isFb()) return;
    const Game& wonLevel = *endedLevel.gameData;
    const int stars = Map::getStar(endedLevel.score, wonLevel.scoreTargets);
    PellSocApi::fbAction(FBAction::COMPLETE_A_LEVEL, rt::Value::record({{"id", wonLevel.level}, {"stars", stars}}));

    // Winning a certain level unlocks the wheel of fortune. Publish this too.
    if (playerAtLevelEnd.level == GameConstants::UNLOCK_WHEEL_OF_FORTUNE_LEVEL)
        PellSocApi::fbAction(FBAction::UNLOCK_A_WHEEL_OF_FORTUNE, rt::Value::record());
}

// Shows the wheel of fortune and its button on the map, unless the button is already visible.
void offerWheelOfFortune() {
    if (!MainPanel::instance || MainPanel::instance->getWheelBtn()->isVisible() || !WheelOfFortuneManager::canShow()) return;
    MainPanel::instance->setBtnWheelVisible(true);
    WheelDialog::getInstance().addToShow();
}

// Returns the priority of a friend whom the player has passed on the map: 1 (highest) to 5. The game shows only one of these
// friends.
int priorityOfPassedFriend(const SocApiUser& user) {
    const int daysAway = user.last_days_visit;
    const bool isPayingAndAway = user.paying > 0 && daysAway > 1;
    if (isPayingAndAway && daysAway <= 7) return 1;
    if (isPayingAndAway && daysAway <= 30) return 2;
    if (isPayingAndAway) return 3;
    return daysAway > 2 ? 4 : 5;
}

void announceLevelEnd() {
    if (PellSocApi::isFb())
        GameCounters::postBoosterCountsToFacebook(); // posts how often the player has used each booster
    else
        SoundManager::playSound(MSound::ZOOM_IN);
}

} // namespace

const std::shared_ptr<Game>& EndGameDialogManager::endedGame() { return endedLevel.gameData; }

void EndGameDialogManager::saveWin() {
    const BubbleMain& level = *BubbleMain::getInstance();
    const Connection::SaveTransaction transaction; // both changes are written to disk in one step
    Connection::saveWin(level.gameState->level, level.gameState->score);
    UnreportedWin::setQuestProgress(quests().localStorage() ? questProgressOfWin(level) : rt::Value::list());
}

void EndGameDialogManager::showUnseenUnlocks() {
    const int level = UnreportedWin::takeWonLevel();
    if (level == 0) return;
    BoosterUnlockedDialog::checkBoosterOpen(level);
    const bool hasCompletedLocation = LocationList::getInstance().locationEndingAt(level) != 0;
    if (hasCompletedLocation) EpisodeCompletedDialog::getInstance().show();
    showMapTutorialAfterFirstWin(level);
}

void EndGameDialogManager::showMapTutorialAfterFirstWin(int wonLevel) {
    if (wonLevel == 1 && HelperHF::isNeedShowMapTotor()) HelperHF::onMapShowHelper();
}

// Called when a level has ended. Stores the data about this level that the following dialogs need. `code`: why the level has
// ended, for example BubbleMain::END_GAME_WIN. `hasExpiredCherryBomb`: true if the countdown of a cherry bomb has ended.
void EndGameDialogManager::setEndGameData(std::shared_ptr<Game> gdata, int code, bool hasExpiredCherryBomb) {
    endedLevel = {}; // forgets the previous level
    endedLevel.gameData = std::move(gdata);
    endedLevel.outcome = code;
    endedLevel.score = endedLevel.gameData->score;
    endedLevel.hasExpiredCherryBomb = hasExpiredCherryBomb;

    // Remember the friend with the highest score on this level. Make a copy, because the next level changes the original.
    if (const auto& bestFriend = BubbleMain::friendMaxScoreOnCurrentLevel)
        endedLevel.topFriend = std::make_shared<FriendData>(*bestFriend);

    // Save a win now. It is reported to the server later, and the player may close the game before that.
    if (wasLevelWon()) saveWin();
}

void EndGameDialogManager::endGameDialogsMobile() {
    Display::dispEvent(GuiEvent::END_GAME, endedLevel.outcome);
    // After a win, the quest progress is applied later, when the win is reported to the server.
    if (wasLevelWon()) return LevelLoadingPanel::getInstance().show(&showDialogsOfResult, screenDelayFrames);
    showDialogsOfResult();
    applyQuestProgressOfLostLevel();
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
    const auto isPending = [](const Dialog* results) { return results && results->currentState() < Dialog::SHOWING; };
    return isPending(LevelCompletedResultsDialog::existingInstance()) ||
           isPending(BossLevelCompletedResultsDialog::existingInstance());
}

// Called when the player has lost a level. Opens the dialog in which they can try the level again.
void EndGameDialogManager::showRetryDialog() {
    if (endedLevel.gameData->type == Game::ON_BOSS) {
        BossLooseDialog& window = BossLooseDialog::getInstance();
        window.onComplete = nullptr; // this callback reports the loss, which has already been reported here
        window.game = endedLevel.gameData;
        window.show();
    } else {
        RetryLevelDialog& window = RetryLevelDialog::getInstance();
        window.level = endedLevel.gameData->level;
        window.show();
    }
}

// Called when the player has won or lost a level, after the result was shown. Reports the result to the game server.
void EndGameDialogManager::reportLevelResult() {
    Log::i("EndGameDialogManager.endGameHandler");
    // Remember who has played, and where this player was on the map. endGameCallBack() needs both when the server responds.
    playerAtLevelEnd = {.id = currentPlayerId(), .level = Main::player.level()};
    announceLevelEnd(); // on Facebook with a post, elsewhere with a sound

    // Report the result. If the player is a guest or offline, the result is only saved on this device. There is then no response
    // to wait for.
    BubbleLog::write("report {} {} {}", endedLevel.gameData->level, endedLevel.score, endedLevel.outcome);
    const bool isGuest = PellSocApi::isNO();
    endedLevel.awaitsResponse = !isGuest && NetworkChecker::isOnline();
    Connection::endGame(endedLevel.gameData->level, endedLevel.score, endedLevel.outcome,
                        endedLevel.awaitsResponse ? OwnedCallback<>(&endGameCallBack) : nullptr);
}

void EndGameDialogManager::showSpinnerUntilResponse() {
    endedLevel.playerWaitsForServer = endedLevel.awaitsResponse;
    if (endedLevel.playerWaitsForServer) LevelLoadingPanel::getInstance().showWithoutCook();
}

// Called when the server has responded to reportLevelResult(), which reports the result of a level.
void EndGameDialogManager::endGameCallBack() {
    // If the player has been waiting for this response, hide the spinner.
    endedLevel.awaitsResponse = false;
    if (endedLevel.playerWaitsForServer) {
        endedLevel.playerWaitsForServer = false;
        LevelLoadingPanel::getInstance().hideWithoutCook();
    }

    // The next steps update the map. Skip them if another player has logged in, or if the player has lost and may try the level
    // again.
    const bool hasOtherPlayerLoggedIn = playerAtLevelEnd.id != currentPlayerId();
    if (endedLevel.offersRetry || hasOtherPlayerLoggedIn) return;

    // Show what the player has gained by the win.
    if (playerAtLevelEnd.level < Main::player.level()) onMovedForwardOnMap();
    offerWheelOfFortune(); // if the player has just unlocked the wheel

    // Start and complete quests that depend on the player's level.
    StartCheckers::checkPlayerLvl();
    CompleteCheckers::checkPlayerLvl();
}

// Called when a win has moved the player forward on the map. Returns a friend whom the player has just passed; null: there is
// none. `oldPosition`: the player's position before the win.
SocApiUserPtr EndGameDialogManager::findFriendBehindYou(const SocApiUsers& friends, int oldPosition) {
    // The player has passed all friends who are still at the old position.
    SocApiUsers passedFriends;
    for (const SocApiUserPtr& user : friends)
        if (user->level > 0 && user->level == oldPosition) passedFriends.push_back(user);
    if (passedFriends.empty()) return nullptr;

    // If there are several, choose one of them. Friends who have spent money and have not played for some days come first. On
    // Facebook, take the first friend.
    if (PellSocApi::isFb()) return passedFriends.front();
    return *std::ranges::min_element(passedFriends, {}, [](const auto& user) { return priorityOfPassedFriend(*user); });
}

} // namespace hollyfen
