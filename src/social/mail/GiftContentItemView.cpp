#include "social/mail/GiftContentItemView.h"

#include "assets/Root3dAsset.h"
#include "data/ShopListItems.h"

namespace hollyfen {
namespace {

constexpr int oldPick = 6; // former id of the pick booster; the game server still sends this id

rt::TexturePtr icon(std::string_view name) {
    const rt::AtlasPtr icons = Root3dAsset::getAtlas(Root3dAsset::ATLAS_ICONS);
    return icons ? icons->find(name) : nullptr;
}

} // namespace

rt::TexturePtr GiftContentItemView::iconOf(const std::string& name) {
    if (name.starts_with("seeds")) return icon("gold");
    if (name == "life") return icon("icon_addLife");
    const auto item = itemOf(name);
    return item ? item->iconTexture() : nullptr;
}

std::shared_ptr<Booster> GiftContentItemView::itemOf(const std::string& name) {
    if (!name.starts_with("booster_")) return nullptr;
    const int id = rt::Value(name.substr(name.find('_') + 1)).integer();
    return ShopListItems::getInstance().getBoosterById(id == oldPick ? ShopListItems::BOOST_PICK : id);
}

void GiftContentItemView::created() {
    Container::created();
    setTextOf("count", "x" + std::to_string(amount_));
    const rt::TexturePtr texture = iconOf(item_);
    if (!texture) return;
    const rt::Rect place = getChild("icon").bounds();
    const auto picture = rt::make<rt::Picture>(texture);
    picture->setWidth(place.width);
    picture->setHeight(place.height);
    picture->setPosition(place.x, place.y);
    addAt(picture, indexOf(getChild("icon")));
}

} // namespace hollyfen
