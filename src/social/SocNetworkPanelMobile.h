#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// The button by which a guest logs in with Facebook; dimmed, it lets a player log out. There is one, which the menu and the map
// show in turn. Where nobody can log in it stays hidden, whatever they ask.
class SocNetworkPanelMobile : public Container {
public:
    Button* mainButton = nullptr;

    void updateBtnsFrames(); // its look, by the network
    void setVisible(bool on) override;

protected:
    void created() override;
    std::string parseUIClass() const override { return "SocNetworkPanel"; }

private:
    void onTap();
    void logIn();
    void logOut();

    bool wanted_ = true; // by the screen that shows it
    bool deaf_ = false;  // just after a logout
};

} // namespace hollyfen
