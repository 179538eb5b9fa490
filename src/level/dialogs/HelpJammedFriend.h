#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class Game;

// A dialog that gives the player the extra moves or seconds that a friend has sent. The player also gets them by pressing the
// close button.
class HelpJammedFriend : public SingletonDialog<HelpJammedFriend> {
public:
    void showHelp(const std::string& levelType, const std::string& friendId); // must be called while the level is running

protected:
    std::string parseUIClass() const override { return "Help_Jammed_Friend"; }
    void fillLayout() override;
    void onCloseTriggeredHandler() override { acceptHelp(); }
    void onHideCompleteHandler() override;

private:
    const char* iconName() const { return isTimed_ ? "time_icon" : "moves_icon"; }
    void acceptHelp();
    void addMovesOrTime();

    std::weak_ptr<Game> game_;
    std::string friendId_;
    bool isTimed_ = false, isHelpAccepted_ = false;
};

} // namespace hollyfen
