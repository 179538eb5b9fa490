#include "games/bubble/BubbleMain.h"

// Countdown, pause, extra moves and time. Not built yet.
namespace hollyfen {

void BubbleMain::startCountdown() {}
void BubbleMain::stopCountdown() {}
void BubbleMain::finishGameOnTime() {}
void BubbleMain::pause(bool, bool) {}
void BubbleMain::pauseTimeForHelper(bool) {}
void BubbleMain::addExtraTime(int) {}
bool BubbleMain::isAvailableForExtraTime() const { return false; }
void BubbleMain::checkJammed() {}
void BubbleMain::checkHelper() {}

} // namespace hollyfen
