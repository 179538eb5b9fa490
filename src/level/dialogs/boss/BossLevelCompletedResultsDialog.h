#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Game;

// The results of a won boss level, over the map.
class BossLevelCompletedResultsDialog : public SingleDialog<BossLevelCompletedResultsDialog, TopPanelDialog> {
public:
    std::function<void()> onComplete; // once, a moment after it has come, even when it has closed by then
    void showAtEnd(int endCode, const std::shared_ptr<Game>& record);

protected:
    std::string parseUIClass() const override { return "BossLevelCompleteInfoDialogMobile"; }
    void fill() override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;
    Ranked ranked() const override { return {level_, score_}; }

private:
    void onShare();

    int level_ = 0, score_ = 0;
};

} // namespace hollyfen
