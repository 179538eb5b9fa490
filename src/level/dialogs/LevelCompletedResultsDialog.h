#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Game;

// The results of a won level, over the map: its stars come one after the other.
class LevelCompletedResultsDialog : public SingleDialog<LevelCompletedResultsDialog, TopPanelDialog> {
public:
    static constexpr int SHOW_STAR_INTERVAL = 250; // milliseconds

    std::function<void()> onComplete; // once the last star has come, even when the window has closed by then
    void showAtEnd(int endCode, std::shared_ptr<Game> record);
    void hide() override;

protected:
    std::string parseUIClass() const override { return "LevelCompletedResultsDialogMobile"; }
    void fill() override;
    void beforeShow() override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;
    void onResize() override;
    Ranked ranked() const override;

private:
    void onShare();
    rt::DisplayObject* star(int number) const { return child("star" + std::to_string(number)); }
    void startStars();
    void nextStar();
    void revealStar();
    void showEarnedStars();

    std::shared_ptr<Game> record_;
    int score_ = 0;
    int starCount_ = 0, currentStar_ = 1; // earned; the next to appear
};

} // namespace hollyfen
