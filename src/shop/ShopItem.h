#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class Booster;

// A card with one item that the player can buy for gold. It updates itself when the prices or the player's items change.
class ShopItem : public Container {
public:
    explicit ShopItem(std::shared_ptr<Booster> item) : item_(std::move(item)) {}
    void update();

protected:
    std::string parseUIClass() const override { return "ShopItem"; }
    void onCreated() override;

private:
    void showPrice(bool canBuy);
    void showBadge(const char* part, bool isVisible, const std::string& text) const;
    void onBuy();

    const std::shared_ptr<Booster> item_;
};

} // namespace hollyfen
