#pragma once

#include "runtime/data/CallbackOwner.h"
#include "runtime/data/Value.h"

#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

// Stores the server's data about the wheel of fortune, and decides when to offer the super wheel. The code calls the super wheel
// "action". The server sends a record "wheel_prizes" with these members:
// - `prizes`: list of records {name, value}. `name` is for example "seeds_50" or "booster_5", and `value` is the amount.
// - `free_tries`: number of free spins that the player has.
// - `price`: price of a spin in gold.
// - `prize`: index of the prize that the player has won. Only in the response to a spin.
// - `action`: record {prizes, min_level, fails} about the super wheel. Only during a special offer.
//   `min_level`: first level on which the super wheel is offered. `fails`: the super wheel opens after this many losses of a
//   level.
class WheelOfFortuneManager : public rt::CallbackOwner {
public:
    static constexpr const char* WHEEL_PROMO_SHOW = "wheel_promo_show";
    static constexpr const char* WHEEL_PROMO_BUY = "wheel_promo_buy";
    static constexpr const char* WHEEL_PROMO_COINS = "wheel_promo_coins";
    static constexpr const char* WHEEL_PROMO_VIP = "wheel_promo_vip";
    static constexpr const char* WHEEL_PROMO_BOOSTER = "wheel_promo_booster";

    struct Prize {
        int index = 0; // position in the server's list of prizes
        std::string name;
        int amount = 0;
        bool isGold() const { return name.starts_with("seeds"); }
        bool operator==(const Prize&) const = default;
    };
    using Prizes = std::vector<Prize>;
    enum class Spin { Free, ForGold, Paid }; // Paid: bought at the store for real money
    enum class Wheel { Normal, Super };

    static WheelOfFortuneManager& instance();
    static bool canShow();
    // Returns true if the player has an unused spin from the store. If the server does not respond to a spin, the spin stays
    // unused.
    static bool haveFailedTry();
    static double getLastTurnTime();  // returns the time of the last free spin in ms, or the current time if there was none
    static double nextFreeSpinTime(); // returns the time of the next free spin in seconds, see rt::wallClock()

    void setData(const rt::Value& news);
    Prizes prizes(Wheel wheel) const; // without prizes that this version of the game does not know
    int freeSpins() const { return currentWheelData()["free_tries"].integer(); }
    int spinPrice() const { return currentWheelData()["price"].integer(); }

    // Must be called when the player has won a prize. Uses up the spin and applies the server's response.
    void useUpSpinAndApplyAnswer(Spin spin, const rt::Value& answer);
    // Must be called when the server has refused to give a prize for a spin. Applies the server's response. Also uses up the
    // spin, unless the offer of the super wheel has ended.
    void onSpinRefused(Spin spin, Wheel wheel, const rt::Value& answer);
    static void onSpinFailed();

    // Must be called when the player has won a level. If the server offers the super wheel at the moment, opens the super wheel,
    // but not a second time during the same offer.
    void checkWinLevel();
    // Must be called after each lost level. Opens the super wheel after several losses of the same level in a row. `isRetry`: the
    // player immediately plays the level again, so the loss only counts, and the wheel does not open.
    void checkFailLevel(int level, bool isRetry = false);

private:
    rt::Value currentWheelData() const; // returns the record "wheel_prizes", or an absent value if it belongs to another player
    void useUp(Spin spin);
    void callWhenWheelDataIsLoaded(std::function<void()> check);
    bool isLevelForSuperWheel() const;
    bool canOfferSuperWheel() const;

    rt::Value wheelData_;
    std::string wheelDataOwner_;
    int failedLevel_ = 0, failureCount_ = 0;
};

} // namespace hollyfen
