#include "games/bubble/BubbleField.h"
#include "games/bubble/BubbleMain.h"

// What happens between two moves. Not built yet.
namespace hollyfen {

void BubbleField::executeAftermoveMechanics() {
    lastSwapSuccessful = false;
    BubbleMain::getInstance()->checkEndGame();
}

void BubbleField::assurePossibleMoves() {
    if (!suggest->getSuggestedComboCells().empty()) unlockField();
    else remix();
}

bool BubbleField::checkForPossibleMoves() { return true; }
bool BubbleField::explodeBombsOnField(int) { return false; }

} // namespace hollyfen
