#pragma once

#include "runtime/data/Owner.h"
#include "runtime/data/Value.h"

#include <functional>
#include <string>
#include <vector>

namespace hollyfen {

// Stores the server's data about the wheel of fortune, and decides when to offer the super wheel to the player. In names in the
// code, "action" stands for the super wheel. The server chooses each prize at random and credits it to the player. The server
// describes the wheel in the record "wheel_prizes", which has these members:
// - `prizes`: the list of prizes. Each prize is a record with `name`, for example "seeds_50" or "booster_5", and `value`, the
//   amount.
// - `free_tries`: number of free spins that the player has.
// - `price`: price of a spin in gold.
// - `prize`: index of the prize that the player has won. Only the response to a spin has this member.
// - `action`: record about the super wheel with the members `prizes`, `min_level` and `fails`. It exists only during a special
//   offer. The super wheel is offered to players who have reached the level `min_level`: after a won level, or when the player
//   has lost the same level `fails` times in a row.
class WheelOfFortuneManager : public rt::Owner {
public:
    static constexpr const char* WHEEL_PROMO_SHOW = "wheel_promo_show";
    static constexpr const char* WHEEL_PROMO_BUY = "wheel_promo_buy";
    static constexpr const char* WHEEL_PROMO_COINS = "wheel_promo_coins";
    static constexpr const char* WHEEL_PROMO_VIP = "wheel_promo_vip";
    static constexpr const char* WHEEL_PROMO_BOOSTER = "wheel_promo_booster";

    struct Prize {
        int index = 0; // position in the server's list of prizes
        std::string name;
        int value = 0;
        bool isGold() const { return name.starts_with("seeds"); }
        bool operator==(const Prize&) const = default;
    };
    using Prizes = std::vector<Prize>;
    enum class Spin { Free, ForGold, Paid }; // Paid: bought at the store for real money

    static WheelOfFortuneManager& instance();
    static bool canShow();
    // Returns true if the player has bought a spin at the store and has not used it yet. If such a spin fails, the player keeps
    // it and can try again. This information is stored in the save.
    static bool haveFailedTry();
    static double getLastTurnTime(); // returns the time of the last free spin in ms, or the current time if there was none
    static double nextFreeTurn();    // returns the time of the next free spin in seconds, see rt::wallClock()

    void setData(const rt::Value& data);
    // Returns the prizes of the super wheel if `ofAction` is true, otherwise the prizes of the normal wheel. Leaves out prizes
    // that this version of the game does not know.
    Prizes prizes(bool ofAction) const;
    int freeTries() const { return data()["free_tries"].integer(); }
    int price() const { return data()["price"].integer(); }

    // Must be called when the player has won a prize. Applies the server's response and uses up the spin.
    void onWon(Spin spin, const rt::Value& answer);
    // Must be called when the server has responded to a spin, but the player has not won a prize. Applies the response and uses
    // up the spin. Exception: if the spin was for the super wheel and the super wheel's offer has ended, the player can still use
    // the spin at the normal wheel.
    void onRefused(Spin spin, bool ofAction, const rt::Value& answer);
    static void onSpinFailed();

    // Must be called when the player has won a level. Opens the super wheel if it is available, but only once during each special
    // offer.
    void checkWinLevel();
    // Must be called when the player has lost a level. Opens the super wheel if it is available and the player has lost this
    // level several times in a row. If `isRetry` is true, only counts the loss, because the player is already starting the level
    // again.
    void checkFailLevel(int level, bool isRetry = false);

private:
    rt::Value data() const; // returns the record "wheel_prizes", or an absent value if it belongs to another player
    void useUp(Spin spin);
    void withData(std::function<void()> check);
    bool isOfActionLevel() const;
    bool canOfferAction() const;

    rt::Value data_;
    std::string player_;
    int failedLevel_ = 0, failures_ = 0;
};

} // namespace hollyfen
