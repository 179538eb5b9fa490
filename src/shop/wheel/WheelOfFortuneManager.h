#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"

#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

// What the server has told of the wheel of fortune, and when its action wheel is offered. The server draws every prize and grants
// it. Its record "wheel_prizes" holds `prizes` ({name, value}, named like the things in a gift), `free_tries`, `price` in gold,
// after a spin `prize`, the index of what was won, and during an action `action`: {prizes, min_level, fails}.
class WheelOfFortuneManager : public rt::Owner {
public:
    static constexpr const char* WHEEL_PROMO_SHOW = "wheel_promo_show";
    static constexpr const char* WHEEL_PROMO_BUY = "wheel_promo_buy";
    static constexpr const char* WHEEL_PROMO_COINS = "wheel_promo_coins";
    static constexpr const char* WHEEL_PROMO_VIP = "wheel_promo_vip";
    static constexpr const char* WHEEL_PROMO_BOOSTER = "wheel_promo_booster";

    struct Prize {
        int index = 0; // in the server's list
        std::string name;
        int value = 0;
        bool isGold() const { return name.starts_with("seeds"); }
        bool operator==(const Prize&) const = default;
    };
    using Prizes = std::vector<Prize>;
    enum class Spin { Free, ForGold, Paid }; // Paid: at the store

    static WheelOfFortuneManager& instance();
    static bool canShow();
    static bool haveFailedTry();     // a spin was paid at the store and is not played yet; it stands in the save
    static double getLastTurnTime(); // of the last free one, in milliseconds; now, before the first
    static double nextFreeTurn();    // seconds of the wall clock

    void setData(const rt::Value& data);
    Prizes prizes(bool ofAction) const; // without those that this version cannot show
    int freeTries() const { return data()["free_tries"].integer(); }
    int price() const { return data()["price"].integer(); }

    void onWon(Spin spin, const rt::Value& answer); // applies it, and uses up the try
    // The same without a prize. But an action that has ended by then leaves a paid spin to the usual wheel.
    void onRefused(Spin spin, bool ofAction, const rt::Value& answer);
    static void onSpinFailed();

    void checkWinLevel();
    void checkFailLevel(int level, bool isRetry = false);

private:
    rt::Value data() const; // absent while it is another player's
    void useUp(Spin spin);
    void withData(std::function<void()> check);
    bool isOfActionLevel() const;
    bool canOfferAction() const;

    rt::Value data_;
    std::string player_;
    int failedLevel_ = 0, failures_ = 0;
};

} // namespace hollyfen
