#include "games/bubble/BubbleField.h"
#include "games/bubble/BubbleMain.h"

// The decision after every turn. Not built yet.
namespace hollyfen {

void BubbleMain::checkEndGame(int code) {
    if (code != 0) endGame(code);
    else if (!hasMoves()) endGame(END_GAME_LOSE_MOVE);
    else field_->assurePossibleMoves();
}

void BubbleMain::endGame(int code, bool) {
    typeEndGame_ = code;
    field_->stopGame();
}

void BubbleMain::convertMoveToScore() {}
void BubbleMain::convertTimeToScore() {}
void BubbleMain::surrender() {}

} // namespace hollyfen
