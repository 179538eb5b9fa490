#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// The server's invitation to a competition in the game's group at the social network. Each is shown once, as a start window.
class CompetitionDialog : public SingleDialog<CompetitionDialog> {
public:
    static void setParam(const rt::Value& invitation); // `time`, which tells one from the next, and `text`
    void show() override;                              // not without the group's address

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
