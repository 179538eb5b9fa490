#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Game;

// Gives the player extra moves or seconds from a friend, however the dialog is closed.
class HelpJammedFriend : public SingleDialog<HelpJammedFriend> {
public:
    void showHelp(const std::string& levelType, const std::string& friendId); // must be called while the level is running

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
