#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Game;

// Opens when the player has lost or left a boss level. The player can try the level again or return to the map.
class BossLooseDialog : public SingleDialog<BossLooseDialog, TopPanelDialog> {
public:
    std::shared_ptr<Game> game;
    std::function<void()> onClose;    // called once, when the dialog closes, even if the player tries the level again
    std::function<void()> onComplete; // called once: shortly after the dialog has opened, at the latest when it closes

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
