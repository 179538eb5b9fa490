#include "data/AmuletData.h"

#include "app/Main.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "map/MainPanel.h"
#include "runtime/anim/Timers.h"
#include "server/Connection.h"

#include <algorithm>
#include <cmath>

namespace hollyfen {

namespace {

constexpr int tickSeconds = 60;

int secondsUntilRefill = AmuletData::RECOVERY_ALL_LIVE;
rt::TimerId refillTimer = 0, serverRequestTimer = 0;

} // namespace

void AmuletData::setNewYearAmuletTime(int seconds) {
    secondsUntilRefill = seconds;
    if (UserBoosters::hasAmulet(std::to_string(ShopListItems::AMULET_OF_NEW_YEAR))) startTimer();
}

void AmuletData::startTimer() {
    const bool restarted = rt::timers().running(refillTimer);
    rt::timers().cancel(refillTimer);
    refillTimer = rt::timers().every(tickSeconds * 1000, rt::permanentOwner(), &AmuletData::tick);
    if (restarted) tick();
}

void AmuletData::stopTimer() {
    rt::timers().cancel(refillTimer);
    rt::timers().cancel(serverRequestTimer);
}

int AmuletData::minutesToRecoveryAllLife() { return std::max(1, int(std::floor(secondsUntilRefill / 60.0 + 0.5))); }

void AmuletData::tick() {
    Log::i("timerRecoveryAllLiveHandler");
    secondsUntilRefill -= tickSeconds;
    if (secondsUntilRefill <= 0) {
        secondsUntilRefill = RECOVERY_ALL_LIVE;
        // After the device has slept for a long time, tick() is called many times in a row. Send only one request to the server.
        rt::timers().cancel(serverRequestTimer);
        serverRequestTimer = rt::timers().after(0, rt::permanentOwner(), &Connection::up);
        Main::player.life = Main::player.max_life;
    }
    MainPanel::updateHintNewYearAmulet();
}

} // namespace hollyfen
