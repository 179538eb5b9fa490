#pragma once

#include "map/SlideOut.h"

namespace hollyfen {

// The slide-out panel with the buttons for the device's game services: achievements, gifts and quests.
class GPGPanelMobile : public SlideOut {
public:
    void addListenerFromBtn() override;

protected:
    std::string parseUIClass() const override { return "GplayPanelContainer"; }
    int boardWidth() const override { return 140; }

private:
    void openGameService(void (*screen)());
};

} // namespace hollyfen
