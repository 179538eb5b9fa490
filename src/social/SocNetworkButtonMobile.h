#pragma once

#include "toolkit/containers/Container.h"

#include <functional>

namespace hollyfen {

// Stands in a window in place of a button that a guest cannot use yet; a tap closes the level's windows and starts the login. It
// belongs to its parent and ends when it leaves that.
class SocNetworkButtonMobile : public Container {
public:
    static constexpr const char* CONNECTED_EVENT = "ConnectedEvent"; // the social network is ready

    // Nothing happens, and the target stays as it is, for a player who is logged in and for a guest who cannot.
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
