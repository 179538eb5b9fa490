#pragma once

#include "base/OwnedCall.h"
#include "social/SocApiUser.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Offers to ask a friend for help after the first mine. Only for Facebook users.
class MinerHelpDialog : public SingleDialog<MinerHelpDialog> {
public:
    // `onContinue`: the request to the friend was sent. `onEnd`: no request was sent
    static void showLastChance(OwnedCall<> onContinue, OwnedCall<> onEnd);

protected:
    std::string parseUIClass() const override { return byOrientation("MinesHelpDialog", "MinesHelpDialogLand"); }
    void fill() override;
    void onShow() override;
    void onCloseTriggeredHandler() override { leaveBy(onEnd_); }

private:
    void pickFriend();
    void showFriend();
    void onAsk();
    void leaveBy(const OwnedCall<>& way);

    OwnedCall<> onContinue_, onEnd_;
    SocApiUserPtr friend_;
    bool asking_ = false;
};

} // namespace hollyfen
