#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// A pack of gold in the bank's list: a row in portrait orientation, a card in landscape orientation.
class SeedPackItem : public Container {
public:
    SeedPackItem(rt::Value pack, std::function<void()> onChosen) : pack_(std::move(pack)), onChosen_(std::move(onChosen)) {}

protected:
    std::string parseUIClass() const override { return byOrientation("SeedPackRow", "SeedPackCard"); }
    void created() override;

private:
    void showSale();

    const rt::Value pack_;
    const std::function<void()> onChosen_;
    int gold_ = 0; // the amount of gold that is shown, including the bonus of a sale
};

} // namespace hollyfen
