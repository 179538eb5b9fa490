#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// The packs of gold that the player can buy with real money. Each pack is a record from coin_packs.json.
class SeedPacksList {
public:
    static constexpr int TWO_DAYS = 2;
    static constexpr int FOURTEEN_DAYS = 14;
    static constexpr int SEVENTEEN_DAYS = 17;
    static constexpr int TWENTY_DAYS = 20;

    SeedPacksList() = delete;

    static void initList(const rt::Value& data); // only the first call has an effect
    // Changes the amount of gold in the packs. `list` contains records {id, count} with the amounts for the player's country.
    static void updateList(const rt::Value& list);
    static rt::Value getList();                            // returns the packs that the bank window shows
    static rt::Value getActionsList();                     // returns all special offers
    static rt::Value getSeedPackById(std::string_view id); // returns an absent value if there is no such pack
    static rt::Value getActionPackByDay();                 // returns the special offer that the player gets today

    // The next two functions return true if the player has not bought a special offer yet, and:
    static bool needActionPack();          // the device is online
    static bool needActionFirstPurchase(); // there are cheaper packs for the first purchase; getList() returns these packs
    // The next two functions check how long ago the player has registered.
    static bool delayBeforeShow(); // returns true if the player has registered at least two days ago
    static bool timeToShow();      // returns false if the player has registered more than 17 and up to 20 days ago

    static void checkAction(); // starts the countdown for today's special offer and shows the sale buttons on the map
    static void updateActionTimer(const rt::Value& offer); // restarts the countdown until the offer ends
    static int getActionTime(const rt::Value& offer);      // returns the number of seconds until the offer ends
    static void removeTimer();
};

} // namespace hollyfen
