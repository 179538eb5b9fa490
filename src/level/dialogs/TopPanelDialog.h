#pragma once

#include "level/dialogs/ITopPanel.h"
#include "toolkit/windows/Dialog.h"

namespace hollyfen {

class TopFriendsPanel;

// A window with the friends' top list of a level, in its child `top_holder`. The list has another form on an upright screen than
// on a wide one, so a turn replaces it. A window can do without: there is none without a network.
class TopPanelDialog : public Dialog, public ITopPanel {
public:
    void refreshTopPanel() override;

protected:
    virtual std::shared_ptr<TopFriendsPanel> makeTopPanel() const = 0; // or none
    rt::Rect boundsWithTopPanel() const;                               // by which most of these windows are centred
    void showTopPanel();                                               // it slides in
    void fadeTopPanel();
    void onResize() override;

private:
    void addTopPanel(bool slides);
    void removeTopPanel();

    std::shared_ptr<TopFriendsPanel> topPanel_;
    bool topPanelIsUpright_ = false;
};

} // namespace hollyfen
