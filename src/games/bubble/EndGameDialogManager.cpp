/*
 * The bodies are empty, so the game data handed over is let go again and no dialog or callback
 * follows.
 */
#include "games/bubble/EndGameDialogManager.h"

// Not built yet.
namespace hollyfen {

void EndGameDialogManager::setEndGameData(std::shared_ptr<Game>, int, bool) {}
void EndGameDialogManager::endGameDialogsMobile() {}
void EndGameDialogManager::surrender() {}
void EndGameDialogManager::showRetryDialog() {}
void EndGameDialogManager::onBossLevelFailedLastChanceDialogClosed() {}
void EndGameDialogManager::endGameCallBack() {}

} // namespace hollyfen
