#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Invites the player to a competition in the game's group on the social network. The invitations come from the game server. Each
// invitation is shown only once.
class CompetitionDialog : public SingleDialog<CompetitionDialog> {
public:
    // Adds the window for a new invitation to the queue of StartWindowsManager. `invitation`: a record with `text` and `time`. If
    // `time` is the same as in the invitation that was shown last, the new invitation is ignored.
    static void setParam(const rt::Value& invitation);
    // If the invitation was already shown, or if the address of the game's group is unknown, disposes the window without showing
    // it.
    void show() override;

protected:
    std::string parseUIClass() const override { return "CompetitionDialog"; }
    void fill() override;
    void onShow() override;

private:
    static bool isNew(const rt::Value& invitation);
    static inline rt::Value latest_;
    const rt::Value invitation_ = latest_;
};

} // namespace hollyfen
