#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// The HUD of the mini-game. Not built yet.
class MinesweeperGamePanel : public rt::Sprite {
public:
    static inline MinesweeperGamePanel* currentInstanse = nullptr;
    void quit() {}
    void enableButtons() {}
};

} // namespace hollyfen
