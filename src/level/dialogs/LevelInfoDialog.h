#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// What a level asks for, and the way into it. The class keeps its level for another try.
class LevelInfoDialog : public SingleDialog<LevelInfoDialog, TopPanelDialog> {
public:
    static void setLevelData(const rt::Value& level); // the "new_game" record: `id`, `top`
    static void createAndShow();
    static void restartLevel(); // behind the loading screen

    void showLevelInfo(const rt::Value& level = {}); // absent: the one that is kept
    void show() override;
    void hide() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "LevelInfoDialogMobileINT"; }
    void created() override;
    void fill() override;
    void onHideCompleteHandler() override;
    Ranked ranked() const override { return {number()}; }
    void onConnected() override { hide(); }

private:
    int number() const { return level_["id"].integer(); }
    void fillGoals(const std::string& type);
    void fillStars();
    void onPlay();
    void onInvite();
    void startLevel();

    rt::Value level_; // as it was kept when the window was asked for
    bool starts_ = false;
};

} // namespace hollyfen
