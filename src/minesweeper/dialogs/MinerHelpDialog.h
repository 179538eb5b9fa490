#pragma once

#include "base/OwnedCallback.h"
#include "social/SocApiUser.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Offers to ask a friend for help when the player touches the first mine of a game. Only Facebook users see this window.
class MinerHelpDialog : public SingletonDialog<MinerHelpDialog> {
public:
    // `onContinue` is called when the request to the friend was sent. `onEnd` is called if the player closes the window or the
    // request fails.
    static void showLastChance(OwnedCallback<> onContinue, OwnedCallback<> onEnd);

protected:
    std::string parseUIClass() const override { return byOrientation("MinesHelpDialog", "MinesHelpDialogLand"); }
    void fillLayout() override;
    void onShow() override;
    void onCloseTriggeredHandler() override { hideAndCall(loseGameCallback_); }

private:
    void pickFriend();
    void showFriendToAsk();
    void onAsk();
    void disableAskButton();
    void offerOtherFriend();
    void hideAndCall(const OwnedCallback<>& callback);

    OwnedCallback<> continueGameCallback_, loseGameCallback_;
    SocApiUserPtr friend_;
    bool isAskingFriend_ = false;
};

} // namespace hollyfen
