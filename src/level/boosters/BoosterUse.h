#pragma once

namespace hollyfen {

class Booster;

// What the booster bar and the booster manager do alike.
struct BoosterUse {
    static bool isFieldReady();               // the level runs and waits for the player
    static bool mayTake(const Booster& item); // that, and he has reached its level
    static bool plusOneHasPieces();           // else the player is told so
    static void playPlusOne();                // spending it is the caller's business, as with the next
    static void giveFiveMoves();
    static void sendTutorialAside(); // its arrow and its cook, while the player aims
};

} // namespace hollyfen
