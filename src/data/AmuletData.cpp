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

int secondsUntilLivesRefill = AmuletData::RECOVERY_ALL_LIVE;
rt::TimerId livesRefillTimer = 0, serverRequestTimer = 0;

} // namespace

void AmuletData::setNewYearAmuletTime(int seconds) {
    secondsUntilLivesRefill = seconds;
    if (UserBoosters::hasAmulet(std::to_string(ShopListItems::AMULET_OF_NEW_YEAR))) startTimer();
}

void AmuletData::startTimer() {
    const bool wasRunning = rt::timers().isRunning(livesRefillTimer);
    rt::timers().cancel(livesRefillTimer);
    livesRefillTimer =
        rt::timers().everyMilliseconds(tickSeconds * 1000, rt::permanentCallbackOwner(), &AmuletData::countDownToLivesRefill);
    if (wasRunning) countDownToLivesRefill(); // count the minute that the old timer had begun as a whole minute
}

void AmuletData::stopTimer() {
    rt::timers().cancel(livesRefillTimer);
    rt::timers().cancel(serverRequestTimer);
}

int AmuletData::minutesToRecoveryAllLife() {
    const int roundedMinutes = int(std::floor(secondsUntilLivesRefill / 60.0 + 0.5));
    return std::max(1, roundedMinutes);
}

// The New Year amulet refills all lives of the player every hour. This function is called every minute, and refills the lives
// when the hour is over.
void AmuletData::countDownToLivesRefill() {
    Log::i("timerRecoveryAllLiveHandler");
    secondsUntilLivesRefill -= tickSeconds;
    if (secondsUntilLivesRefill <= 0) {
        secondsUntilLivesRefill = RECOVERY_ALL_LIVE; // the next hour begins
        Main::player.life = Main::player.max_life;

        // Exchange the player's data with the game server. After the device has slept for a long time, this function is called
        // many times in a row. Each call replaces the timer of the previous call, so the game sends only one request.
        rt::timers().cancel(serverRequestTimer);
        serverRequestTimer = rt::timers().afterMilliseconds(0, rt::permanentCallbackOwner(), &Connection::syncPlayerData);
    }
    MainPanel::updateHintNewYearAmulet(); // does nothing at present
}

} // namespace hollyfen
