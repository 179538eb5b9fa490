#include "runtime/anim/Time.h"

#include <atomic>
#include <chrono>
#include <ctime>

namespace rt {
namespace {

// Some members are atomic, because any thread may call now() and wallClock().
struct Lived {
    std::atomic<Ticks> now = 0;
    std::uint64_t count = 0;
    bool running = false;
    std::atomic<bool> driven = false;
    std::atomic<double> wallOffset = 0; // wallClock() minus wallSource()
} lived;

double systemClock() { return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count(); }
double wallSource() { return lived.driven ? seconds(lived.now) : systemClock(); }

} // namespace

Ticks now() { return lived.now; }
double milliseconds() { return double(lived.now) / double(ticksPerMillisecond); }
double wallClock() { return wallSource() + lived.wallOffset; }
void setWallClock(double seconds) { lived.wallOffset = seconds - wallSource(); }

int timeZoneMinutes() {
    const auto time = std::time_t(wallClock());
    std::tm local{};
    localtime_r(&time, &local);
    return int(local.tm_gmtoff / 60);
}

namespace steps {

void begin(Ticks time) {
    lived.now += time;
    ++lived.count;
    lived.running = true;
}
void end() { lived.running = false; }
std::uint64_t current() { return lived.running ? lived.count : 0; }

void driveWallClock(bool on) {
    if (on == lived.driven) return;
    const double present = wallClock();
    lived.driven = on;
    if (on)
        setWallClock(present);
    else
        lived.wallOffset = 0;
}

} // namespace steps
} // namespace rt
