#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Game;

// Closes a boss level that was lost or left: another try, or the way back to the map. The level still lies behind it.
class BossLooseDialog : public SingleDialog<BossLooseDialog, TopPanelDialog> {
public:
    std::shared_ptr<Game> game;
    std::function<void()> onClose;    // once: when the player closes it, else when it has hidden
    std::function<void()> onComplete; // once, a moment after it has come, even when it has closed by then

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
