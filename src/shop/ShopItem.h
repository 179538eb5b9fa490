#pragma once

#include "base/OwnedCall.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

class Booster;

// The card of one item, in the shop and in the carousel. It follows what the player owns by itself.
class ShopItem : public Container {
public:
    // The order for which the gold did not suffice. It is never carried out: with his new gold the player decides again.
    static void setLastOrder(std::shared_ptr<Booster> item, OwnedCall<> bought) {
        lastOrder_ = {std::move(item), std::move(bought)};
    }
    static void clearLastOrder() { lastOrder_ = {}; }

    explicit ShopItem(std::shared_ptr<Booster> item) : item_(std::move(item)) {}
    void update();

protected:
    std::string parseUIClass() const override { return "ShopItem"; }
    void created() override;

private:
    void showPrice(bool forSale);
    void showState(const char* part, bool on, const std::string& text) const;
    void onBuy();

    static inline std::pair<std::shared_ptr<Booster>, OwnedCall<>> lastOrder_;
    const std::shared_ptr<Booster> item_;
};

} // namespace hollyfen
