#pragma once

#include "level/dialogs/LastChanceDialog.h"
#include "social/SocApiUser.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Offers extra moves or time when the player has lost a level. The player can use an item, buy an item or ask a friend for help.
class LevelFailedLastChanceDialog : public SingletonDialog<LevelFailedLastChanceDialog, LastChanceDialog> {
public:
    static constexpr int MOVES_ON_ASK = 3, TIME_ON_ASK = 15; // extra moves or seconds after a friend was asked for help

    void showResults(int endCode, const std::shared_ptr<Game>& record);
    rt::Rect dialogBounds() const override;

protected:
    std::string parseUIClass() const override {
        return byOrientation("NoMoreMoviesDialogMobilePort", "NoMoreMoviesDialogMobile");
    }
    void fillLayout() override;
    void updateBuyButton() override;
    void onItemTaken() override;
    void onPurchaseFailed() override;

private:
    // The panel beside the dialog asks for Facebook permissions, or shows a friend whom the player can ask for help.
    enum class SidePanel { FacebookPermission, AskFriend };

    std::string headerText() const;
    std::string offeredAmountText() const;
    void fillFriendPanel();
    void fillFacebookPanel();
    void showSidePanel(SidePanel kind);
    SocApiUserPtr chooseFriend() const;
    void enableAskButton(bool on);
    void onAskFriend();
    void onRequestSent(const std::string& friendId);
    void onRequestCancelled();
    void onRequestFailed();
    void addMovesOrTime();
    void requestFacebookPermissions();
    void onPublishPermissionGranted();
    void showFriendPanelIfAllowed();

    SocApiUserPtr friendToAsk_;       // the friend whom the player can ask for help; null: none
    std::size_t nextFriendIndex_ = 0; // chooseFriend() starts its search at this index in the list of friends
    double askButtonReadyTime_ = 0;   // time from which the player can ask again, in milliseconds
    int extraMovesOrSeconds_ = 0;     // extra moves or seconds that the player gets after asking a friend for help
};

} // namespace hollyfen
