#pragma once

#include "level/dialogs/TopFriendsDialog.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Replaces LevelInfoDialog for boss levels. When the player presses "Start", the dialog SelectBossDamage opens.
class BossIntroDialog : public SingletonDialog<BossIntroDialog, TopFriendsDialog> {
public:
    void startNewGame(const rt::Value& level); // `level`: record with the number of the boss level as `id`
    void hide() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "BossLevelInfoDialogMobile"; }
    void fillLayout() override;
    void onHideCompleteHandler() override;
    TopFriendsData topFriendsData() const override { return {level_}; }

private:
    int level_ = 0;
    bool wasStartPressed_ = false;
};

} // namespace hollyfen
