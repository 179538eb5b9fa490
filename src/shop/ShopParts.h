#pragma once

#include "toolkit/containers/Container.h"

// Functions that are used by several windows in which the player can buy something.
namespace hollyfen {

class Booster;

// Centres `texture` in the layout's part `placeholder` and scales it to fit.
void showPictureIn(const Container& layout, std::string_view placeholder, rt::TexturePtr texture);
rt::TexturePtr packPicture(const rt::Value& pack);

// Shows the amount of gold in the part "coinsBalance" of the window's layout.
void showGold(const Container& window, int gold);
// Shows the crossed-out old price. An empty `price` hides this part of the layout.
void showOldPrice(const Container& layout, const std::string& price);
// Shows a discount in the part "discount" of the layout. If `percent` is 0, hides this part.
void showDiscount(const Container& layout, int percent);

// Shows the player's gold in the part "coinsBalance", and updates it while the window is open.
void followGold(const Container& window);
// Shows the item's price on the button, and updates it when a sale begins or ends.
void followPrice(const Container& layout, std::string_view button, const std::shared_ptr<Booster>& item);

// Returns for example "x3" or "7 days". Empty: the item's name says enough
std::string amountOf(const Booster& item, int count);
void tellFailure(const char* textKey); // shows the player a short message about a failure

} // namespace hollyfen
