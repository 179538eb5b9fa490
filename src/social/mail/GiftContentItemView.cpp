#include "social/mail/GiftContentItemView.h"

#include "assets/Root3dAsset.h"
#include "data/ShopListItems.h"

namespace hollyfen {
namespace {

constexpr int oldPickBoosterId = 6; // the game server still sends this id for the pick booster

rt::TexturePtr findIconTexture(std::string_view name) {
    const rt::AtlasPtr icons = Root3dAsset::getAtlas(Root3dAsset::ATLAS_ICONS);
    return icons ? icons->find(name) : nullptr;
}

} // namespace

rt::TexturePtr GiftContentItemView::iconTextureOf(const std::string& name) {
    if (name.starts_with("seeds")) return findIconTexture("gold"); // the game server calls the gold "seeds"
    if (name == "life") return findIconTexture("icon_addLife");
    const auto item = boosterOf(name);
    return item ? item->iconTexture() : nullptr;
}

std::shared_ptr<Booster> GiftContentItemView::boosterOf(const std::string& name) {
    if (!name.starts_with("booster_")) return nullptr;
    const int id = rt::Value(name.substr(name.find('_') + 1)).integer();
    return ShopListItems::getInstance().getBoosterById(id == oldPickBoosterId ? ShopListItems::BOOST_PICK : id);
}

void GiftContentItemView::onCreated() {
    Container::onCreated();
    setTextOf("count", "x" + std::to_string(amount_));
    const rt::TexturePtr texture = iconTextureOf(itemName_);
    if (!texture) return;
    rt::DisplayObject& placeholder = getChild("icon"); // an invisible rectangle
    const rt::Rect place = placeholder.bounds();
    const auto picture = rt::make<rt::Picture>(texture);
    picture->setWidth(place.width);
    picture->setHeight(place.height);
    picture->setPosition(place.x, place.y);
    addAt(picture, indexOf(placeholder)); // behind the text "count"
}

} // namespace hollyfen
