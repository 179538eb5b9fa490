#pragma once

namespace hollyfen {

class Booster;

// Functions for using boosters, shared by the booster bar (GamePanel) and BoosterManager.
struct BoosterUse {
    static bool isFieldReady();              // true if the level is waiting for the player's next move
    static bool canUse(const Booster& item); // true if the field is ready and the player has unlocked this booster
    // Returns true if there is at least one piece whose value the "plus one" booster can raise. If not, shows a message to the
    // player.
    static bool canUsePieceValueBooster();
    // raisePieceValues() and giveFiveMoves() apply the effect of a booster, but do not use up the booster. The caller must do
    // that.
    static void raisePieceValues();
    static void giveFiveMoves();
    static void hideTutorialGuide(); // hides the arrow and the cook of the tutorial while the player aims a booster
};

} // namespace hollyfen
