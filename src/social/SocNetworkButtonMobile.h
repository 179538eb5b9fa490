#pragma once

#include "toolkit/containers/Container.h"

#include <functional>

namespace hollyfen {

// The connect button, which a guest taps to log in to Facebook. The connect button can replace another button that works only
// after a login. A tap closes the current window and starts the login. The connect button is disposed when it is removed from its
// parent.
class SocNetworkButtonMobile : public Container {
public:
    static constexpr const char* CONNECTED_EVENT = "ConnectedEvent"; // event: the player's profile and friends have loaded

    // Adds the connect button to `parent` and hides `target` until the player has logged in. Does nothing if the player is
    // already logged in or if no login is possible.
    void init(rt::Sprite& parent, rt::DisplayObject* target = nullptr, std::function<void()> onConnected = {});
    void show() {}
    void setVisible(bool on) override;

protected:
    std::string parseUIClass() const override { return "btnFbConnect"; }

private:
    void onTap();
    void onConnected();

    rt::Weak<rt::DisplayObject> target_;
    std::function<void()> onConnected_;
};

} // namespace hollyfen
