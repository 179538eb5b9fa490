#pragma once

#include "data/ShopListItems.h"

namespace hollyfen {

// The boosters of the minesweeper mini-game as the player knows them. Some of the constants in ShopListItems have older names.
constexpr int magicWandBooster = ShopListItems::BOOST_PICK, locustBooster = ShopListItems::BOOST_LOCUST,
              catBooster = ShopListItems::BOOST_CAT, tambourineBooster = ShopListItems::BOOST_PLUS_1;

} // namespace hollyfen
