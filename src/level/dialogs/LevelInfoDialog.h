#pragma once

#include "level/dialogs/TopFriendsDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Shows the targets of a level before it starts. Also stores the level, so that the player can try it again after a loss.
class LevelInfoDialog : public SingletonDialog<LevelInfoDialog, TopFriendsDialog> {
public:
    // Stores a level for createAndShow() and restartLevel(). `level` is a record {id, top}: the number of the level, and the
    // friends' scores on this level.
    static void setLevelData(const rt::Value& level);
    static void createAndShow(); // opens the dialog for the stored level
    static void restartLevel();  // starts the stored level again; must be called while the loading screen is visible

    void showLevelInfo(const rt::Value& level);
    void show() override;
    void hide() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "LevelInfoDialogMobileINT"; }
    void onCreated() override;
    void fillLayout() override;
    void onHideCompleteHandler() override;
    TopFriendsData topFriendsData() const override { return {shownLevelNumber()}; }
    void onConnected() override { hide(); }

private:
    int shownLevelNumber() const { return shownLevel_["id"].integer(); }
    void fillGoalTexts(const std::string& type);
    void fillStars();
    void onPlay();
    void onInvite();
    void startLevel();

    rt::Value shownLevel_; // the level that this dialog shows
    bool wasStartPressed_ = false;
};

} // namespace hollyfen
