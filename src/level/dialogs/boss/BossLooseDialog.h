#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Game;

// Shown after a boss level was lost or left. It offers another attempt or the way back to the map. The level's screen is still
// behind it.
class BossLooseDialog : public SingleDialog<BossLooseDialog, TopPanelDialog> {
public:
    std::shared_ptr<Game> game;
    std::function<void()> onClose;    // called once: when the player closes the dialog, or at the latest when it has been hidden
    std::function<void()> onComplete; // called once, shortly after the dialog has opened, even if it is closed by then

    void okHandler();

protected:
    std::string parseUIClass() const override { return "BossLooseDialogMobile"; }
    void fill() override;
    void onShowCompleteHandler() override;
    void onCloseTriggeredHandler() override;
    void onHideCompleteHandler() override;
    Ranked ranked() const override;
};

} // namespace hollyfen
