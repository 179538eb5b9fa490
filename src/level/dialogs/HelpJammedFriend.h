#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Game;

// Gives the player the moves or seconds that a friend has sent because the player is stuck. The player receives them once,
// however the dialog is closed.
class HelpJammedFriend : public SingleDialog<HelpJammedFriend> {
public:
    void showHelp(const std::string& levelType, const std::string& friendId); // for the running level

protected:
    std::string parseUIClass() const override { return "Help_Jammed_Friend"; }
    void fill() override;
    void onCloseTriggeredHandler() override { take(); }
    void onHideCompleteHandler() override;

private:
    const char* icon() const { return timed_ ? "time_icon" : "moves_icon"; }
    void take();
    void give();

    std::weak_ptr<Game> record_;
    std::string friendId_;
    bool timed_ = false, taken_ = false;
};

} // namespace hollyfen
