#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// The packs of gold that are sold for real money: the bank's packs, the packs for a first purchase, and offers that depend on the
// days since registration. Each pack is a record of coin_packs.json.
class SeedPacksList {
public:
    static constexpr int TWO_DAYS = 2;
    static constexpr int FOURTEEN_DAYS = 14;
    static constexpr int SEVENTEEN_DAYS = 17;
    static constexpr int TWENTY_DAYS = 20;

    SeedPacksList() = delete;

    static void initList(const rt::Value& data);           // only the first call has an effect
    static void updateList(const rt::Value& list);         // amounts of gold for the player's country: list of {id, count}
    static rt::Value getList();                            // the packs that the bank shows
    static rt::Value getActionsList();                     // the offers by days since registration
    static rt::Value getSeedPackById(std::string_view id); // absent if there is no such pack
    static rt::Value getActionPackByDay();

    static bool needActionPack();
    static bool needActionFirstPurchase();
    static bool delayBeforeShow();
    static bool timeToShow();

    static void checkAction();
    static void updateActionTimer(const rt::Value& offer);
    static int getActionTime(const rt::Value& offer); // seconds until the offer ends
    static void removeTimer();
};

} // namespace hollyfen
