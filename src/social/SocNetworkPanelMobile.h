#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// The Facebook button. A guest uses it to log in. For a player who is logged in, the button is dimmed and logs out. The menu and
// the map share one instance. The button stays hidden if no login is possible.
class SocNetworkPanelMobile : public Container {
public:
    Button* mainButton = nullptr;

    void updateBtnsFrames(); // updates the button's look for the current network
    void setVisible(bool on) override;

protected:
    void created() override;
    std::string parseUIClass() const override { return "SocNetworkPanel"; }

private:
    void onTap();
    void logIn();
    void logOut();

    bool wanted_ = true; // true if the current screen wants to show the button
    bool deaf_ = false;  // true for a moment after a logout: taps are ignored
};

} // namespace hollyfen
