#pragma once

#include "shop/billing/StorePrice.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Offers a pack of gold at a reduced price. Each player can buy only one such pack. Which pack is offered depends on the number
// of days since the player's registration.
class SeedsSaleDialog : public SingleDialog<SeedsSaleDialog> {
public:
    // True: the dialog opens by itself when the map appears. Nothing sets this at present, so the dialog only opens from the
    // map's sale button.
    static inline bool need_to_show = false;

    // Opens only if the map is shown, nothing is loading, and the store has reported a price for the offered pack.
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
