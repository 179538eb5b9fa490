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
    const auto item = findBooster(name);
    return item ? item->iconTexture() : nullptr;
}

std::shared_ptr<Booster> GiftContentItemView::findBooster(const std::string& name) {
    if (!name.starts_with("booster_")) return nullptr;
    const int id = rt::Value(name.substr(name.find('_') + 1)).integer();
    return ShopListItems::getInstance().getBoosterById(id == oldPickBoosterId ? ShopListItems::BOOST_PICK : id);
}

// Called once, when this object was created. It shows one item of a gift, for example three boosters. Writes the amount and shows
// the item's picture.
void GiftContentItemView::onCreated() {
    Container::onCreated(); // creates the parts of the layout, such as "count" and "icon"
    setTextOf("count", "x" + std::to_string(amount_));
    const rt::TexturePtr texture = iconTextureOf(itemName_);
    if (!texture) return;

    // The layout contains an invisible rectangle. The picture gets the same place and size.
    rt::DisplayObject& placeholder = getChild("icon");
    const rt::Rect place = placeholder.bounds();
    const auto picture = rt::make<rt::Picture>(texture);
    picture->setWidth(place.width);
    picture->setHeight(place.height);
    picture->setPosition(place.x, place.y);
    addAt(picture, indexOf(placeholder)); // behind the text "count"
}

} // namespace hollyfen
