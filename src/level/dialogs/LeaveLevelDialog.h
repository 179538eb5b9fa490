#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// Base class of the two dialogs that ask whether the player wants to leave the running level. Leaving means losing, unless the
// level's targets are met.
class LeaveLevelDialog : public Dialog {
public:
    static void hideAny(); // closes QuitLevelDialog or QuitLevelWithAmuletDialog if one of them is open
    void show() override;  // does nothing during the bonus round (MegaHarvest)

protected:
    struct Names { // names of the title and of both buttons in the dialog's layout
        const char *title, *goOn, *leave;
    };
    virtual Names names() const = 0;
    virtual void reportLeaving();
    static bool isWon();

    void fill() override;
    void onCloseTriggeredHandler() override { goOn(); }
    void onHideCompleteHandler() override;

private:
    void goOn();
    void leave();
    void disarm();
};

} // namespace hollyfen
