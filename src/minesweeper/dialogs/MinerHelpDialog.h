#pragma once

#include "base/OwnedCall.h"
#include "social/SocApiUser.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// After a game's first mine: a request to one friend lets the game go on, any other way out loses it. It takes exactly one way.
class MinerHelpDialog : public SingleDialog<MinerHelpDialog> {
public:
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
