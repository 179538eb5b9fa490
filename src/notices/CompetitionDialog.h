#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Invites the player to a competition in the game's group on the social network. The invitations come from the game server. Each
// invitation is shown only once, through StartWindowsManager.
class CompetitionDialog : public SingleDialog<CompetitionDialog> {
public:
    // Shows a new invitation as soon as possible. `invitation`: a record with `text` and `time`. An invitation with the same
    // `time` as the last one that was shown is ignored.
    static void setParam(const rt::Value& invitation);
    void show() override; // disposes the window instead if the address of the game's group is unknown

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
