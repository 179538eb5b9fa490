#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Asks whether the player wants to give up the current game of minesweeper.
class MinerQuitDialog : public SingletonDialog<MinerQuitDialog> {
protected:
    std::string parseUIClass() const override { return "QuitCherryDialog"; }
    void fillLayout() override;
};

} // namespace hollyfen
