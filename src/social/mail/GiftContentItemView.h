#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class Booster;

// Shows one item of a gift and its amount. Names of items: "booster_2" for the booster
// with id 2, "life" for lives, "seeds" for gold
class GiftContentItemView : public Container {
public:
    static constexpr double WIDTH = 280, HEIGHT = 300;
    static bool isKnownItem(const std::string& name) { return iconTextureOf(name) != nullptr; }
    static rt::TexturePtr iconTextureOf(const std::string& name);
    static std::shared_ptr<Booster> findBooster(const std::string& name); // returns null for gold and for lives

    GiftContentItemView(std::string name, int amount) : itemName_(std::move(name)), amount_(amount) {}

protected:
    std::string parseUIClass() const override { return "GiftContentItem"; }
    void onCreated() override;

private:
    const std::string itemName_;
    const int amount_;
};

} // namespace hollyfen
