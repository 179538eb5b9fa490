#pragma once

#include "shop/billing/StorePrice.h"
#include "toolkit/windows/SingleDialog.h"

namespace hollyfen {

// Offers a pack of gold at a reduced price. Each player can buy only one pack at a reduced price. The number of days since the
// player's registration determines which pack the window offers.
class SeedsSaleDialog : public SingleDialog<SeedsSaleDialog> {
public:
    // True if the window must open by itself when the map appears. At present, the game never sets this variable to true, so the
    // window opens only when the player presses the map's sale button.
    static inline bool need_to_show = false;

    // Shows the window if the player can buy the offered pack now. Otherwise destroys the window, for example if the map is not
    // on the screen, if there is no internet connection, or if the store has not reported a price for the pack.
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
