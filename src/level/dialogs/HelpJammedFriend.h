#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Game;

// A dialog that gives the player the extra moves or seconds that a friend has sent. The player also gets them by pressing the
// close button.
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
