#pragma once

#include "toolkit/containers/Container.h"

// Functions that several windows of the shop use.
namespace hollyfen {

class Booster;

// Replaces the placeholder's content with the texture, centred and scaled to fit.
void showPictureIn(const Container& layout, std::string_view placeholder, rt::TexturePtr texture);
rt::TexturePtr packPicture(const rt::Value& pack);

void showGold(const Container& window, int gold); // writes the amount into the part "coinsBalance"
// Shows the price crossed out in the part "old_price"; empty: hides this part.
void showOldPrice(const Container& layout, const std::string& price);
// Shows the percentage in the part "discount"; 0: hides this part.
void showDiscount(const Container& layout, int percent);

// The next two functions keep a value up to date while the window is open: the player's gold, and the item's price on the button.
void followGold(const Container& window);
void followPrice(const Container& layout, std::string_view button, const std::shared_ptr<Booster>& item);

std::string amountOf(const Booster& item, int count); // "x3", or how long the item's effect lasts
void tellFailure(const char* textKey);

} // namespace hollyfen
