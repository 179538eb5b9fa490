#include "shop/ShopParts.h"

#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "assets/Textures.h"
#include "base/Dispatchers.h"
#include "base/GuiEvent.h"
#include "base/lang/LangManager.h"
#include "data/ShopListItems.h"
#include "runtime/display/MinSizeSprite.h"
#include "runtime/display/Text.h"
#include "server/Connection.h"
#include "toolkit/buttons/ButtonWithPrice.h"
#include "toolkit/windows/NotificationToaster.h"

#include <algorithm>

namespace hollyfen {

void showPictureIn(const Container& layout, std::string_view placeholder, rt::TexturePtr texture) {
    auto& holder = layout.getChild<rt::MinSizeSprite>(placeholder);
    holder.disposeChildren();
    if (!texture) return;
    const auto picture = holder.add(rt::make<rt::Picture>(std::move(texture)));
    picture->setScale(std::min(holder.boxWidth() / picture->width(), holder.boxHeight() / picture->height()));
    picture->setPosition((holder.boxWidth() - picture->width()) / 2, (holder.boxHeight() - picture->height()) / 2);
}

rt::TexturePtr textureOfPack(const rt::Value& pack) {
    return textureOf(Root3dAsset::POPUP_BACK, "packs/" + pack["icon_name"].text());
}

// Shows the player's gold in a window, for example "You have 120". `gold`: the amount to show.
void showGold(const Container& window, int gold) {
    // Find the two texts in the window's layout.
    auto& line = window.getChild<Container>("coinsBalance").getChild<Container>("line");
    auto& label = line.getChild<rt::Text>("tfCoinsAvailableLabel");
    auto& amount = line.getChild<rt::Text>("tfCoinsAvailable");

    // Write the label and the amount.
    label.setText(LangManager::get("available_text"));
    amount.setText(std::to_string(gold));

    // Centre both texts together: the middle between the left edge of the label and the right edge of the amount must have the x
    // coordinate 0. For example, if the texts reach from -100 to 60, their middle is at -20. So move them to the right by 20.
    line.setX(-(label.x() + label.textBounds().left() + amount.x() + amount.textBounds().right()) / 2);
}

void keepGoldUpdated(const Container& window) {
    const auto show = [&window] { showGold(window, Main::player.coins()); };
    Dispatchers::gui().on(GuiEvent::UI_UPDATE_USER, &window.getChild<Container>("coinsBalance"), show);
    show();
}

void keepPriceUpdated(const Container& layout, std::string_view button, const std::shared_ptr<Booster>& item) {
    if (!item) return;
    auto& sells = layout.getChild<ButtonWithPrice>(button);
    const auto show = [&sells, item] { sells.setPrice(std::to_string(Connection::priceOf(*item))); };
    Dispatchers::network().on(NetworkEvent::UPDATE_SALES, &sells, show);
    show();
}

// Called for an item on sale. Shows the item's normal price, crossed out. If `price` is empty, the item is not on sale, and the
// old price is hidden.
void showOldPrice(const Container& layout, const std::string& price) {
    constexpr double overhang = 8; // the line is longer than the text by this length at each end

    // Show or hide the part of the layout that contains the old price.
    auto& part = layout.getChild<Container>("old_price");
    part.setVisible(!price.empty());
    if (price.empty()) return;

    // Write the price.
    auto& text = part.getChild<rt::Text>("txt");
    text.setText(price);

    // Adapt the line that crosses out the price to the width of the text.
    rt::DisplayObject& line = part.getChild("line");
    line.setWidth(text.textBounds().width + 2 * overhang);
    line.setX(text.x() + text.textBounds().x - overhang);
}

void showDiscount(const Container& layout, int percent) {
    auto& sticker = layout.getChild<Container>("discount");
    sticker.setVisible(percent > 0);
    sticker.setTextOf("txt", "-" + std::to_string(percent) + "%");
}

// Returns how much the player gets when they buy an item, for example "x3" or "7 days". Returns an empty text if the item's name
// already says this.
std::string amountText(const Booster& item, int count) {
    // One amulet never expires.
    const bool lastsForever = item.numericId() == ShopListItems::AMULET_OF_LIFE;
    if (lastsForever) return LangManager::get("best_offer_text3"); // "For ever!"

    // Other amulets and the subscriptions expire. Return how long the item lasts, for example "7 days".
    if (const int seconds = ShopListItems::getInstance().getBoosterTimeById(item.id); seconds > 0)
        return LangManager::getDate(seconds);

    // Boosters are sold in different quantities, so return the quantity.
    return item.type() == Booster::TYPE_BOOSTER ? "x" + std::to_string(count) : std::string();
}

void showFailureMessage(const char* textKey) {
    NotificationToaster::getInstance().show(LangManager::get(textKey), NotificationToaster::CROSS_MARK,
                                            NotificationToaster::IfBusy::Replace, textKey);
}

} // namespace hollyfen
