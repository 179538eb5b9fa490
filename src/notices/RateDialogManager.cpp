#include "notices/RateDialogManager.h"

#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "notices/RateDialog.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"

namespace hollyfen {
namespace {

constexpr const char* rateDialogKey = "new_rate_dialog";
constexpr const char* permanentSettingsKey = "new_rate_dialog_never";
constexpr int levelsBeforeRateDialog = 10, levelsBetweenRateDialogs = 10;
constexpr double minTimeSinceInstall = 3 * Timestamp::DAY * 1000.0; // milliseconds
constexpr int minFailsBeforeWin = 2, minWinsInARow = 3;

double nowInMilliseconds() { return double(Timestamp::serverTime()) * 1000; }
int savedNumber(const char* name) { return SharedManager::getSetting(rateDialogKey, name).integer(); }

void storeWinsAndFails(int wins, int fails) {
    SharedManager::setSetting(rateDialogKey, "victory", wins);
    SharedManager::setSetting(rateDialogKey, "fails", fails);
}

} // namespace

void RateDialogManager::firstLaunch() { SharedManager::setSetting(permanentSettingsKey, "firstData", nowInMilliseconds()); }

// Returns true if the game may ask the player for a rating in the app store.
bool RateDialogManager::canAskForRating() {
    // Do not ask in the first ten levels, or if the address of the app store is unknown.
    const int level = Main::player.level();
    if (Connection::STORE_LINK.empty() || level <= levelsBeforeRateDialog) return false;

    // If the game has asked before, wait until the player has reached ten more levels.
    const int levelOfLastDialog = savedNumber("levelAfterClose"); // 0: the game has not asked yet
    if (level < levelOfLastDialog + levelsBetweenRateDialogs) return false;

    // Do not ask if the player has already rated the game, or does not want to be asked again.
    const bool hasRefusedForever = SharedManager::getSetting(permanentSettingsKey, "isNever").boolean();
    if (hasRefusedForever) return false;

    // Do not ask in the first three days after the first start of the game. If the time of the first start is unknown, the three
    // days begin now.
    const double now = nowInMilliseconds();
    const double firstStart = SharedManager::getOrSetSettingByDefaultVal(permanentSettingsKey, "firstData", now).number();
    return now - firstStart >= minTimeSinceInstall;
}

// After a win, call checkOptions() before this function, because this function resets `isNeedCheckMoveOrTime`.
void RateDialogManager::incVictory() {
    isNeedCheckMoveOrTime = false;
    if (canAskForRating()) storeWinsAndFails(savedNumber("victory") + 1, 0);
}

void RateDialogManager::incFail() {
    isNeedCheckMoveOrTime = false;
    if (canAskForRating()) storeWinsAndFails(0, savedNumber("fails") + 1);
}

// Called after a won level. Asks for a rating in the app store if the player is probably pleased now.
void RateDialogManager::checkOptions() {
    // The player is probably pleased after one of these four events. One of them is a prize from the wheel of fortune.
    const bool hasWonAfterFails = savedNumber("fails") >= minFailsBeforeWin;
    const bool hasWonInARow = savedNumber("victory") >= minWinsInARow;
    const bool wasNarrowWin = isNeedCheckMoveOrTime; // few moves or seconds were left
    const bool isPleased = hasWonAfterFails || hasWonInARow || hasWonOnWheel_ || wasNarrowWin;

    // Ask only once until the application exits.
    if (wasDialogShown_ || !isPleased || !canAskForRating() || !NetworkChecker::isOnline()) return;
    wasDialogShown_ = true;

    // Forget these events, so that the next question needs new ones.
    hasWonOnWheel_ = isNeedCheckMoveOrTime = false;
    storeWinsAndFails(0, 0); // wins and lost levels

    RateDialog::getInstance().show();
}

void RateDialogManager::askAgainLater() { SharedManager::setSetting(rateDialogKey, "levelAfterClose", Main::player.level()); }

void RateDialogManager::neverAskAgain() {
    SharedManager::setSetting(permanentSettingsKey, "isNever", true);
    SharedManager::flushData();
}

} // namespace hollyfen
