#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Invites the player to a competition in the game's group on the social network. The invitations come from the game server. Each
// invitation is shown only once.
class CompetitionDialog : public SingletonDialog<CompetitionDialog> {
public:
    // Queues the window if the invitation has not been shown yet. `invitation`: a record with `text` and `time`.
    static void setParam(const rt::Value& invitation);
    // Shows the window only if the invitation is new, and if the address of the game's group on the social network is known.
    // Otherwise disposes the window.
    void show() override;

protected:
    std::string parseUIClass() const override { return "CompetitionDialog"; }
    void fillLayout() override;
    void onShow() override;

private:
    static bool isNew(const rt::Value& invitation);
    static inline rt::Value latestInvitation_;
    const rt::Value invitation_ = latestInvitation_;
};

} // namespace hollyfen
