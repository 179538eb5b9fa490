#pragma once

#include "level/dialogs/TopPanelDialog.h"
#include "social/FriendData.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Game;

// This game's score has beaten the best that a friend has on the level.
class BeatFriendOnLevelDialog : public SingleDialog<BeatFriendOnLevelDialog, TopPanelDialog> {
public:
    static void showBeat(const std::shared_ptr<Game>& record); // only where the level and the friend's score are worth it

protected:
    std::string parseUIClass() const override { return "BeatFriendOnLevelMobile"; }
    void fill() override;
    void beforeShow() override;
    void onShowCompleteHandler() override;
    Ranked ranked() const override { return {level_, score_}; }

private:
    int playersBest() const;
    void onShare();

    int level_ = 0, score_ = 0;
    FriendData best_, runnerUp_;
};

} // namespace hollyfen
