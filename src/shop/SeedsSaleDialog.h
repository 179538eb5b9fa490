#pragma once

#include "shop/billing/StorePrice.h"
#include "toolkit/windows/SingletonDialog.h"

namespace hollyfen {

// Offers a pack of gold at a reduced price. Each player can buy only one such pack. The offer depends on the days since the
// player's registration.
class SeedsSaleDialog : public SingletonDialog<SeedsSaleDialog> {
public:
    // True if the window must open by itself when the map appears. At present, the game never sets this variable to true.
    static inline bool need_to_show = false;

    // Shows the window, or destroys it if the player cannot buy the offered pack now, for example without an internet connection.
    void show() override;

protected:
    std::string parseUIClass() const override { return "SeedsSaleDialog"; }
    void fillLayout() override;

private:
    void openNextWindowInstead();
    bool selectOffer();
    void closeWhenOfferEnds();
    bool isOver() const;
    void hideIfOver();
    bool hasCountdown() const;
    void showTimeLeft(int seconds);
    void buy();

    rt::Value offer_;
    StorePrice price_;
};

} // namespace hollyfen
