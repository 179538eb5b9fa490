#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Asks whether to give a running game up.
class MinerQuitDialog : public SingleDialog<MinerQuitDialog> {
protected:
    std::string parseUIClass() const override { return "QuitCherryDialog"; }
    void fill() override;
};

} // namespace hollyfen
