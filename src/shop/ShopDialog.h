#pragma once

#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

class Booster;

// The shop: boosters, amulets and the subscription, for gold. It needs neither a network nor a login.
class ShopDialog : public SingleDialog<ShopDialog> {
public:
    void show() override;
    void refresh() override; // the prices may have changed

protected:
    std::string parseUIClass() const override { return byOrientation("ShopDialogPort", "ShopDialogLand"); }
    void created() override;
    void fill() override;

private:
    rt::Weak<rt::Sprite> cards_;
    std::vector<std::shared_ptr<Booster>> offers_; // of sale actions
};

} // namespace hollyfen
