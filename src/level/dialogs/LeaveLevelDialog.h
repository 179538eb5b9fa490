#pragma once

#include "toolkit/windows/Dialog.h"

namespace hollyfen {

// Base class of the two dialogs that ask whether the player wants to leave the running level. Leaving means losing, unless the
// level's targets are met.
class LeaveLevelDialog : public Dialog {
public:
    static void hideAnyOpen(); // closes QuitLevelDialog or QuitLevelWithAmuletDialog if one of them is open
    void show() override;      // does nothing during the bonus round (MegaHarvest)

protected:
    struct ChildNames { // names of the title and of both buttons in the dialog's layout
        const char *title, *continueButton, *leaveButton;
    };
    virtual ChildNames childNames() const = 0;
    virtual void trackLevelExit();
    static bool isLevelWon();

    void fillLayout() override;
    void onCloseTriggeredHandler() override { continueLevel(); }
    void onHideCompleteHandler() override;

private:
    void continueLevel();
    void leaveLevel();
    void disableButtons();
};

} // namespace hollyfen
