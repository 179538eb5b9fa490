#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Opens before a boss level instead of LevelInfoDialog. "Start" leads to the choice of extra damage.
class BossIntroDialog : public SingleDialog<BossIntroDialog, TopPanelDialog> {
public:
    void startNewGame(const rt::Value& level); // the "new_game" record
    void hide() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "BossLevelInfoDialogMobile"; }
    void fill() override;
    void onHideCompleteHandler() override;
    Ranked ranked() const override { return {level_}; }

private:
    int level_ = 0;
    bool plays_ = false;
};

} // namespace hollyfen
