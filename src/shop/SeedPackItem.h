#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// Shows one pack of gold in the bank window: as a row in portrait orientation, and as a card in landscape orientation.
class SeedPackItem : public Container {
public:
    SeedPackItem(rt::Value pack, std::function<void()> onChosen) : pack_(std::move(pack)), onChosen_(std::move(onChosen)) {}

protected:
    std::string parseUIClass() const override { return byOrientation("SeedPackRow", "SeedPackCard"); }
    void onCreated() override;

private:
    void showSale();
    void showOfferText(int extraGold);

    const rt::Value pack_;
    const std::function<void()> onChosen_;
    int shownGold_ = 0; // amount of gold that the player sees, including the extra gold of a sale
};

} // namespace hollyfen
