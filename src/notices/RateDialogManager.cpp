#include "notices/RateDialogManager.h"

#include "app/Main.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "notices/RateDialog.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"

namespace hollyfen {
namespace {

constexpr const char* counters = "new_rate_dialog";
constexpr const char* lasting = "new_rate_dialog_never";
constexpr int lastQuietLevel = 10, levelsAfterClose = 10;
constexpr double waitingTime = 3 * Timestamp::DAY * 1000.0; // milliseconds
constexpr int failsBeforeRelief = 2, winsInARow = 3;

double now() { return double(Timestamp::time()) * 1000; }
int counter(const char* name) { return SharedManager::getSetting(counters, name).integer(); }

void setCounters(int wins, int fails) {
    SharedManager::setSetting(counters, "victory", wins);
    SharedManager::setSetting(counters, "fails", fails);
}

} // namespace

void RateDialogManager::firstLaunch() { SharedManager::setSetting(lasting, "firstData", now()); }

bool RateDialogManager::isEligible() {
    const int level = Main::player.level();
    return !Connection::STORE_LINK.empty() && level > lastQuietLevel && level >= counter("levelAfterClose") + levelsAfterClose &&
           !SharedManager::getSetting(lasting, "isNever").boolean() &&
           now() - SharedManager::getOrSetSettingByDefaultVal(lasting, "firstData", now()).number() >= waitingTime;
}

// After a win, call checkOptions() before this function, because this function resets `isNeedCheckMoveOrTime`.
void RateDialogManager::incVictory() {
    isNeedCheckMoveOrTime = false;
    if (isEligible()) setCounters(counter("victory") + 1, 0);
}

void RateDialogManager::incFail() {
    isNeedCheckMoveOrTime = false;
    if (isEligible()) setCounters(0, counter("fails") + 1);
}

void RateDialogManager::checkOptions() {
    const bool pleased =
        counter("fails") >= failsBeforeRelief || counter("victory") >= winsInARow || isWheelWin_ || isNeedCheckMoveOrTime;
    if (wasShown_ || !pleased || !isEligible() || !NetworkChecker::getInstance().networkAvailable(false)) return;
    wasShown_ = true;
    isWheelWin_ = isNeedCheckMoveOrTime = false;
    setCounters(0, 0);
    RateDialog::getInstance().show();
}

void RateDialogManager::putOff() { SharedManager::setSetting(counters, "levelAfterClose", Main::player.level()); }

void RateDialogManager::neverAgain() {
    SharedManager::setSetting(lasting, "isNever", true);
    SharedManager::flushData();
}

} // namespace hollyfen
