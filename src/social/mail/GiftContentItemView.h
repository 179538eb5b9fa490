#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

class Booster;

// One thing in a gift, with its amount: gold ("seeds", also with an ending), a booster ("booster_2") or lives ("life").
class GiftContentItemView : public Container {
public:
    static constexpr double WIDTH = 280, HEIGHT = 300;
    static bool isKnown(const std::string& name) { return iconOf(name) != nullptr; }
    static rt::TexturePtr iconOf(const std::string& name);
    static std::shared_ptr<Booster> itemOf(const std::string& name); // none for gold and lives

    GiftContentItemView(std::string name, int amount) : item_(std::move(name)), amount_(amount) {}

protected:
    std::string parseUIClass() const override { return "GiftContentItem"; }
    void created() override;

private:
    const std::string item_;
    const int amount_;
};

} // namespace hollyfen
