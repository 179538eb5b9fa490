#pragma once

#include "toolkit/containers/Container.h"

// What the windows of the shop have in common.
namespace hollyfen {

class Booster;

// The whole picture, in the middle of a placeholder and in place of what was there.
void showPictureIn(const Container& layout, std::string_view placeholder, rt::TexturePtr texture);
rt::TexturePtr packPicture(const rt::Value& pack);

void showGold(const Container& window, int gold);                     // on its plate "coinsBalance"
void showOldPrice(const Container& layout, const std::string& price); // its part "old_price", struck out; empty: none
void showDiscount(const Container& layout, int percent);              // its sticker "discount"; 0: none

// What holds now, for as long as the window stays open: the player's gold, and what an item costs, on a button.
void followGold(const Container& window);
void followPrice(const Container& layout, std::string_view button, const std::shared_ptr<Booster>& item);

std::string amountOf(const Booster& item, int count); // "x3", or for how long it lasts
void tellFailure(const char* textKey);

} // namespace hollyfen
