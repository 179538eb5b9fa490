#pragma once

#include "level/dialogs/LastChanceDialog.h"
#include "social/SocApiUser.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// More moves or time for a lost level: from the player's items, for gold, or from a friend.
class LevelFailedLastChanceDialog : public SingleDialog<LevelFailedLastChanceDialog, LastChanceDialog> {
public:
    static constexpr int MOVES_ON_ASK = 3, TIME_ON_ASK = 15; // a friend's help

    void showResults(int endCode, const std::shared_ptr<Game>& record);
    rt::Rect dialogBounds() const override;

protected:
    std::string parseUIClass() const override {
        return byOrientation("NoMoreMoviesDialogMobilePort", "NoMoreMoviesDialogMobile");
    }
    void fill() override;
    void onBusy(bool on) override;
    void onItemTaken() override;
    void onNotBought() override;

private:
    void fillFriendPanel();
    void showSidePanel(bool asksPermission);
    SocApiUserPtr chooseFriend() const;
    void enableAsk(bool on);
    void onAsk();
    void onAsked(const std::string& friendId);
    void onHelped();
    void onAllow();
    void onPublishGranted();
    void onPermissionsChanged();

    SocApiUserPtr friend_;   // who can be asked
    std::size_t cursor_ = 0; // where the search for him begins
    double nextAsk_ = 0;
    int help_ = 0; // of the friend, in moves or seconds
};

} // namespace hollyfen
