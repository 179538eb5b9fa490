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

int secondsLeft = AmuletData::RECOVERY_ALL_LIVE;
rt::TimerId timer = 0, question = 0;

} // namespace

void AmuletData::setNewYearAmuletTime(int seconds) {
    secondsLeft = seconds;
    if (UserBoosters::hasAmulet(std::to_string(ShopListItems::AMULET_OF_NEW_YEAR))) startTimer();
}

void AmuletData::startTimer() {
    const bool restarted = rt::timers().running(timer);
    rt::timers().cancel(timer);
    timer = rt::timers().every(tickSeconds * 1000, rt::forever(), &AmuletData::tick);
    if (restarted) tick();
}

void AmuletData::forget() {
    rt::timers().cancel(timer);
    rt::timers().cancel(question);
}

int AmuletData::minutesToRecoveryAllLife() { return std::max(1, int(std::floor(secondsLeft / 60.0 + 0.5))); }

void AmuletData::tick() {
    Log::i("timerRecoveryAllLiveHandler");
    secondsLeft -= tickSeconds;
    if (secondsLeft <= 0) {
        secondsLeft = RECOVERY_ALL_LIVE;
        // After the device has slept for a long time, tick() is called many times in a row. Send only one request to the server.
        rt::timers().cancel(question);
        question = rt::timers().after(0, rt::forever(), &Connection::up);
        Main::player.life = Main::player.max_life;
    }
    MainPanel::updateHintNewYearAmulet();
}

} // namespace hollyfen
