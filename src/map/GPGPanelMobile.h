#pragma once

#include "map/SlideOutPanel.h"

namespace hollyfen {

// The slide-out panel with the buttons for the device's game services: achievements, gifts and quests.
class GPGPanelMobile : public SlideOutPanel {
public:
    void addListenerFromBtn() override;

protected:
    std::string parseUIClass() const override { return "GplayPanelContainer"; }
    int slidingPartWidth() const override { return 140; }

private:
    void signInAndOpenScreen(void (*screen)());
};

} // namespace hollyfen
