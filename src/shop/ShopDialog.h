#pragma once

#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

class Booster;

// The shop, which sells boosters, amulets and the VIP subscription for gold. It works without an internet connection and without
// a login.
class ShopDialog : public SingletonDialog<ShopDialog> {
public:
    void show() override;
    void refresh() override; // updates all items, for example their prices

protected:
    std::string parseUIClass() const override { return byOrientation("ShopDialogPort", "ShopDialogLand"); }
    void onCreated() override;
    void fillLayout() override;

private:
    rt::Weak<rt::Sprite> cards_;
    std::vector<std::shared_ptr<Booster>> offers_; // items from special offers
};

} // namespace hollyfen
