#pragma once

#include "Display.h"
#include "Main.h"
#include "ui/dialogs/UnbuiltDialog.h"
#include "ui/event/GuiEvent.h"

namespace hollyfen {

// The banner of a won level. It gives the life back that the level's start took. Not built yet.
class LevelCompletedPopup : public UnbuiltDialog<LevelCompletedPopup> {
public:
    void showNormal() {
        ++Main::player.life;
        Display::dispEvent(GuiEvent::UI_UPDATE_USER);
        passBy();
    }
    void showBoss() { showNormal(); }
};

} // namespace hollyfen
