#pragma once

#include "map/SlideOut.h"

namespace hollyfen {

// The slide-out with the ways into the game services: achievements, gifts and their quests.
class GPGPanelMobile : public SlideOut {
public:
    void addListenerFromBtn() override;

protected:
    std::string parseUIClass() const override { return "GplayPanelContainer"; }
    int boardWidth() const override { return 140; }

private:
    void open(void (*screen)());
};

} // namespace hollyfen
