#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"

#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

// Stores the server's data about the wheel of fortune and decides when to offer the super wheel ("action" in names). The server
// chooses each prize at random and credits it. Its record "wheel_prizes" contains:
// - `prizes`: a list of records with `name` and `value`; the names are the same as in gifts
// - `free_tries`: the number of free spins
// - `price`: the price of a spin in gold
// - `prize`: the index of the prize that was won; only after a spin
// - `action`: only during a special offer; a record with the super wheel's `prizes` and two conditions for offering the super
//   wheel: `min_level`, the lowest player level, and `fails`, how often the player must have lost the same level
class WheelOfFortuneManager : public rt::Owner {
public:
    static constexpr const char* WHEEL_PROMO_SHOW = "wheel_promo_show";
    static constexpr const char* WHEEL_PROMO_BUY = "wheel_promo_buy";
    static constexpr const char* WHEEL_PROMO_COINS = "wheel_promo_coins";
    static constexpr const char* WHEEL_PROMO_VIP = "wheel_promo_vip";
    static constexpr const char* WHEEL_PROMO_BOOSTER = "wheel_promo_booster";

    struct Prize {
        int index = 0; // in the server's list of prizes
        std::string name;
        int value = 0;
        bool isGold() const { return name.starts_with("seeds"); }
        bool operator==(const Prize&) const = default;
    };
    using Prizes = std::vector<Prize>;
    enum class Spin { Free, ForGold, Paid }; // Paid: bought at the store for real money

    static WheelOfFortuneManager& instance();
    static bool canShow();
    // True if the player has paid for a spin at the store and not used it yet; stored in the save.
    static bool haveFailedTry();
    static double getLastTurnTime(); // time of the last free spin in milliseconds; the current time if there was none
    static double nextFreeTurn();    // wall clock time in seconds

    void setData(const rt::Value& data);
    Prizes prizes(bool ofAction) const; // only prizes that this version of the game can show
    int freeTries() const { return data()["free_tries"].integer(); }
    int price() const { return data()["price"].integer(); }

    void onWon(Spin spin, const rt::Value& answer); // applies the server's response and uses up the spin
    // Applies a response that brings no prize, and uses up the spin. If the super wheel is no longer available, the player keeps
    // the spin for the normal wheel.
    void onRefused(Spin spin, bool ofAction, const rt::Value& answer);
    static void onSpinFailed();

    void checkWinLevel();
    void checkFailLevel(int level, bool isRetry = false);

private:
    rt::Value data() const; // absent if the stored data belongs to another player
    void useUp(Spin spin);
    void withData(std::function<void()> check);
    bool isOfActionLevel() const;
    bool canOfferAction() const;

    rt::Value data_;
    std::string player_;
    int failedLevel_ = 0, failures_ = 0;
};

} // namespace hollyfen
