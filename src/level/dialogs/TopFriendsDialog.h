#pragma once

#include "level/dialogs/ITopPanel.h"
#include "toolkit/windows/Dialog.h"

namespace hollyfen {

class TopFriendsPanel;

// Base class of dialogs that also list the scores of the player and their friends on a level. Without an internet connection, the
// list is missing.
class TopFriendsDialog : public Dialog, public ITopPanel {
public:
    void refreshTopPanel() override;
    void hide() override;
    rt::Rect dialogBounds() const override;

protected:
    struct TopFriendsData {
        int level;                // number of the level whose scores are listed
        std::optional<int> score; // the player's new score, if the player has just won this level
    };
    virtual TopFriendsData topFriendsData() const = 0;
    // Returns the delay between the opening of the dialog and the appearance of the list of scores, in frames of 1/30 s.
    virtual int framesUntilTopFriendsPanel() const { return 0; }
    virtual void onConnected() {} // called when a guest has logged in with the connect button in the list of scores

    void setStartDefaultPosAndTween() override;
    void onShowCompleteHandler() override;
    void onResize() override;

private:
    enum class Entrance { SlideIn, Immediate };
    void decideWhetherToShowTopFriends();
    void addTopFriendsPanel(Entrance appearance);
    void removeTopFriendsPanel();

    bool hasTopFriendsPanel_ = false; // true if the dialog shows the list of scores or reserves space for the list
    rt::Weak<TopFriendsPanel> topFriendsPanel_;
};

} // namespace hollyfen
