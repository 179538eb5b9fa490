#pragma once

#include "shop/billing/StorePrice.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// The pack of gold that a player is offered once at a lower price; which one, goes by the days since he came.
class SeedsSaleDialog : public SingleDialog<SeedsSaleDialog> {
public:
    static inline bool need_to_show = false; // as a start window; nothing sets it, so only the map's button opens the offer

    void show() override; // only on a map that waits for nothing, and with an offer that the store has a price for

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
