#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// The badge on the avatar of a player who has a subscription. The badge ignores touches, so that the avatar behind it receives
// them.
class VipSticker : public Container {
public:
    void fitWidth(double side) { setScale(side / localBounds().width); }

protected:
    std::string parseUIClass() const override { return "assets.mobile_ui::VipSticker"; }
    void onCreated() override {
        Container::onCreated();
        if (rt::DisplayObject* const icon = findChild("icon")) icon->setScale(0.5);
        setTouchable(false);
        for (const auto& [name, child] : children) child->setTouchable(false);
    }
};

} // namespace hollyfen
