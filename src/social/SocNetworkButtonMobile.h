#pragma once

#include "toolkit/containers/Container.h"

#include <functional>

namespace hollyfen {

// The connect button, which a guest taps to log in to Facebook. The button is disposed when it is removed from its parent.
class SocNetworkButtonMobile : public Container {
public:
    static constexpr const char* CONNECTED_EVENT = "ConnectedEvent"; // event: the player's profile and friends have loaded

    // Adds the connect button to `parent`, and hides `target` until the player has logged in.
    // Does nothing if no login is needed or possible.
    void init(rt::Sprite& parent, rt::DisplayObject* target = nullptr, std::function<void()> onConnected = {});
    void show() {}
    void setVisible(bool on) override;

protected:
    std::string parseUIClass() const override { return "btnFbConnect"; }

private:
    void onTap();
    void onConnected();

    rt::Weak<rt::DisplayObject> hiddenUntilLogin_;
    std::function<void()> connectedCallback_;
};

} // namespace hollyfen
