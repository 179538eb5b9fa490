#pragma once

#include "toolkit/containers/Container.h"

// Functions that are used by several windows in which the player can buy something.
namespace hollyfen {

class Booster;

// Shows `texture` in the part of the layout with the name `placeholder`. The picture is centred and scaled to fit.
void showPictureIn(const Container& layout, std::string_view placeholder, rt::TexturePtr texture);
rt::TexturePtr textureOfPack(const rt::Value& pack);

// Shows the amount of gold in the part "coinsBalance" of the window's layout.
void showGold(const Container& window, int gold);
// Shows the old price of an item, crossed out, in the part "old_price" of the layout. If `price` is empty, hides this part.
void showOldPrice(const Container& layout, const std::string& price);
// Shows a discount in the part "discount" of the layout. If `percent` is 0, hides this part.
void showDiscount(const Container& layout, int percent);

// Shows the player's gold in the part "coinsBalance", and updates it while the window is open.
void keepGoldUpdated(const Container& window);
// Shows the item's price on the button, and updates it when a sale begins or ends.
void keepPriceUpdated(const Container& layout, std::string_view button, const std::shared_ptr<Booster>& item);

// Returns how much the player gets, for example "x3" or "7 days". Empty: the item's name already says what the player gets.
std::string amountText(const Booster& item, int count);
void showFailureMessage(const char* textKey);

} // namespace hollyfen
