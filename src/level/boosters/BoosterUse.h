#pragma once

namespace hollyfen {

class Booster;

// Functions that the booster bar (GamePanel) and BoosterManager share.
struct BoosterUse {
    static bool isFieldReady();               // true if the level waits for the player's move
    static bool mayTake(const Booster& item); // true if the field is ready and the player's level has unlocked the booster
    static bool plusOneHasPieces();           // if there are none, tells the player and returns false
    // playPlusOne() and giveFiveMoves() do not spend the booster. The caller must do that.
    static void playPlusOne();
    static void giveFiveMoves();
    static void sendTutorialAside(); // hides the tutorial's arrow and cook while the player aims
};

} // namespace hollyfen
