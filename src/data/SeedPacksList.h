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

    static bool needActionPack();
    static bool needActionFirstPurchase();
    static bool delayBeforeShow();
    static bool timeToShow();

    static void checkAction();
    static void updateActionTimer(const rt::Value& offer);
    static int getActionTime(const rt::Value& offer); // returns the number of seconds until the offer ends
    static void removeTimer();
};

} // namespace hollyfen
