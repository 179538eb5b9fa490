#pragma once

#include "shop/billing/StorePrice.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Offers a pack of gold at a reduced price, once per player.
class SeedsSaleDialog : public SingleDialog<SeedsSaleDialog> {
public:
    // The game never sets this variable to true.
    static inline bool need_to_show = false;

    // Shows the window, or destroys it if the player cannot buy the pack now.
    void show() override;

protected:
    std::string parseUIClass() const override { return "SeedsSaleDialog"; }
    void fill() override;

private:
    bool takeOffer();
    bool isOver() const;
    void leaveWhenOver();
    bool hasCountdown() const;
    void showTimeLeft(int seconds);
    void buy();

    rt::Value offer_;
    StorePrice price_;
};

} // namespace hollyfen
