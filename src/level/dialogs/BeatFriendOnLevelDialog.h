#pragma once

#include "level/dialogs/TopFriendsDialog.h"
#include "social/FriendData.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class Game;

// Tells the player that their new score on a level is higher than the best score of their friends.
class BeatFriendOnLevelDialog : public SingletonDialog<BeatFriendOnLevelDialog, TopFriendsDialog> {
public:
    // Does nothing on levels 1 to 10, or if no friend has met at least 10 % of this level's targets.
    static void showBeat(const std::shared_ptr<Game>& record);

protected:
    std::string parseUIClass() const override { return "BeatFriendOnLevelMobile"; }
    void fillLayout() override;
    void beforeShow() override;
    void onShowCompleteHandler() override;
    TopFriendsData topFriendsData() const override { return {level_, score_}; }

private:
    int playersBestScore() const;
    void onShare();

    int level_ = 0, score_ = 0;
    FriendData beatenFriend_, runnerUp_;
};

} // namespace hollyfen
