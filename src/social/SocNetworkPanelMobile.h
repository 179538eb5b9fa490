#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// The Facebook button. A tap logs a guest in, or a logged-in player out. The menu and the map share one instance.
class SocNetworkPanelMobile : public Container {
public:
    Button* mainButton = nullptr;

    void updateBtnsFrames(); // updates the look of the button; must be called when the player has logged in or out
    void setVisible(bool on) override;

protected:
    void onCreated() override;
    std::string parseUIClass() const override { return "SocNetworkPanel"; }

private:
    void onTap();
    void logIn();
    void logOut();

    // The argument of the last setVisible() call. Even if `shouldBeVisible_` is true, the button is hidden while no login is
    // possible.
    bool shouldBeVisible_ = true;
    bool ignoresTaps_ = false; // true for a moment after a logout, so that a double tap does not start a new login
};

} // namespace hollyfen
