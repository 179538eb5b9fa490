#pragma once

#include "level/dialogs/TopFriendsDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class Game;

// Shows the results of a won level: the score and the earned stars. The dialog opens on the map, and the stars appear one after
// the other.
class LevelCompletedResultsDialog : public SingletonDialog<LevelCompletedResultsDialog, TopFriendsDialog> {
public:
    static constexpr int SHOW_STAR_INTERVAL = 250; // milliseconds between two stars

    // Called once, after the last star has appeared. If the player closes the dialog while it is sliding in, called when the
    // dialog has closed.
    std::function<void()> onComplete;
    void showAtEnd(int endCode, std::shared_ptr<Game> record);
    void hide() override;

protected:
    std::string parseUIClass() const override { return "LevelCompletedResultsDialogMobile"; }
    void fillLayout() override;
    void beforeShow() override;
    void onShowCompleteHandler() override;
    void onHideCompleteHandler() override;
    void onResize() override;
    TopFriendsData topFriendsData() const override;

private:
    void onShare();
    rt::DisplayObject* star(int number) const { return findChild("star" + std::to_string(number)); }
    void reportWinAfterStarAnimation(const std::function<void()>& reportWin);
    void startRevealingStars();
    void revealNextStar();
    void revealStar();
    void showEarnedStars();

    std::shared_ptr<Game> game_;
    int score_ = 0;
    int starCount_ = 0; // stars that the player has earned
    int nextStar_ = 1;
};

} // namespace hollyfen
