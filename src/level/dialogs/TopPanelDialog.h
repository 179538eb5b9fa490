#pragma once

#include "level/dialogs/ITopPanel.h"
#include "toolkit/windows/Dialog.h"

namespace hollyfen {

class TopFriendsPanel;

// A dialog with the friends' top list of a level in its child `top_holder`. The list slides in after the dialog has opened, and
// fades out when it closes. The list looks different in portrait and in landscape, so it is replaced when the screen is rotated.
// There is no list, and no space for it, if the dialog opens without a network or if the player is a guest who cannot log in.
class TopPanelDialog : public Dialog, public ITopPanel {
public:
    void refreshTopPanel() override;
    void hide() override;
    rt::Rect dialogBounds() const override;

protected:
    struct Ranked {
        int level;
        // The score of a level that has just been won. It is shown in the player's row.
        std::optional<int> score;
    };
    virtual Ranked ranked() const = 0;
    virtual int framesUntilTopPanel() const { return 0; }
    virtual void onConnected() {} // called when a guest has logged in with the list's connect button

    void setStartDefaultPosAndTween() override;
    void onShowCompleteHandler() override;
    void onResize() override;

private:
    void askForTopPanel();
    void addTopPanel(bool slides);
    void removeTopPanel();

    bool hasTopPanel_ = false; // also true if the list will be added later
    rt::Weak<TopFriendsPanel> topPanel_;
};

} // namespace hollyfen
