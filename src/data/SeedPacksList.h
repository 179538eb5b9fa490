#pragma once

#include "runtime/data/Value.h"

#include <string_view>

namespace hollyfen {

// Packs of gold sold for real money: those of the bank, those of the first purchase, and the offer that belongs to the days since
// the player registered. Packs are the records of the data file.
class SeedPacksList {
public:
    static constexpr int TWO_DAYS = 2;
    static constexpr int FOURTEEN_DAYS = 14;
    static constexpr int SEVENTEEN_DAYS = 17;
    static constexpr int TWENTY_DAYS = 20;

    SeedPacksList() = delete;

    static void initList(const rt::Value& data);           // once
    static void updateList(const rt::Value& list);         // coins by country: list of {id, count}
    static rt::Value getList();                            // what the bank lists
    static rt::Value getActionsList();                     // day offers
    static rt::Value getSeedPackById(std::string_view id); // absent when no list has it
    static rt::Value getActionPackByDay();

    static bool needActionPack();
    static bool needActionFirstPurchase();
    static bool delayBeforeShow();
    static bool timeToShow();

    static void checkAction();
    static void updateActionTimer(const rt::Value& offer);
    static int getActionTime(const rt::Value& offer); // seconds until it ends
    static void removeTimer();
};

} // namespace hollyfen
