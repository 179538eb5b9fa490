#pragma once

#include "runtime/display/Sprite.h"

#include <string>

namespace hollyfen {

// The short words and numbers over a running level, and the sounds of a cascade. It begins as a part of the level; the first
// number lifts it above all screens, and it still goes with its level.
class FloatingWordsLayer : public rt::Sprite {
public:
    static inline rt::Weak<FloatingWordsLayer> instance; // of the running level

    // Without a layer these do nothing.
    static void combo(int step);                    // sounds of the move's n-th match
    static void superwords(const std::string& key); // a text in big letters
    static void showComboScore(int value, double x, double y);
    static void moveOnTop(); // not while the player is asked whether to leave

protected:
    void created() override;
};

} // namespace hollyfen
