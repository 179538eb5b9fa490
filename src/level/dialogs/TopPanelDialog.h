#pragma once

#include "level/dialogs/ITopPanel.h"
#include "toolkit/windows/Dialog.h"

namespace hollyfen {

class TopFriendsPanel;

// A window with the friends' top list of a level, in its child `top_holder`: the list slides in when the window has come to rest,
// and fades when it leaves. It has another form on an upright screen than on a wide one, so a turn replaces it. A window that
// comes without a network has neither list nor room for it, and so has that of a guest who cannot log in.
class TopPanelDialog : public Dialog, public ITopPanel {
public:
    void refreshTopPanel() override;
    void hide() override;
    rt::Rect dialogBounds() const override;

protected:
    struct Ranked {
        int level;
        std::optional<int> score; // of the game that has just been won: it goes into the player's row
    };
    virtual Ranked ranked() const = 0;
    virtual int framesUntilTopPanel() const { return 0; }
    virtual void onConnected() {} // by the list's button for guests

    void setStartDefaultPosAndTween() override;
    void onShowCompleteHandler() override;
    void onResize() override;

private:
    void askForTopPanel();
    void addTopPanel(bool slides);
    void removeTopPanel();

    bool hasTopPanel_ = false; // or one is still to come
    rt::Weak<TopFriendsPanel> topPanel_;
};

} // namespace hollyfen
