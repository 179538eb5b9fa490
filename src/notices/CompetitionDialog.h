#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// An invitation from the server to a competition in the game's group on the social network. Each invitation is shown once, as a
// start window.
class CompetitionDialog : public SingleDialog<CompetitionDialog> {
public:
    static void setParam(const rt::Value& invitation); // a record with a `text` and a `time`, which identifies the invitation
    void show() override;                              // closes at once if the group's address is unknown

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
