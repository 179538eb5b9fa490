#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Shows the targets of a level and starts it. The class remembers the level for another attempt.
class LevelInfoDialog : public SingleDialog<LevelInfoDialog, TopPanelDialog> {
public:
    static void setLevelData(const rt::Value& level); // the "new_game" record: `id`, `top`
    static void createAndShow();
    static void restartLevel(); // call it while the loading screen is visible

    void showLevelInfo(const rt::Value& level = {}); // without an argument: the remembered level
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

    rt::Value level_; // the level that this dialog shows
    bool starts_ = false;
};

} // namespace hollyfen
