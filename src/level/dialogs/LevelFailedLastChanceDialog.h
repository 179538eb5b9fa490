#pragma once

#include "level/dialogs/LastChanceDialog.h"
#include "social/SocApiUser.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Offers more moves or time for a lost level: from the player's items, for gold, or from a friend.
class LevelFailedLastChanceDialog : public SingleDialog<LevelFailedLastChanceDialog, LastChanceDialog> {
public:
    static constexpr int MOVES_ON_ASK = 3, TIME_ON_ASK = 15; // moves or seconds from a friend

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

    SocApiUserPtr friend_;   // the friend who can be asked; null: none
    std::size_t cursor_ = 0; // index at which the search for a friend starts
    double nextAsk_ = 0;
    int help_ = 0; // moves or seconds that the friend has given
};

} // namespace hollyfen
