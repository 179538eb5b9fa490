#pragma once

#include "runtime/data/Value.h"
#include "runtime/gpu/Texture.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace hollyfen {

// An item that the player can buy with gold: a booster, an amulet or a subscription.
class Booster : public std::enable_shared_from_this<Booster> {
public:
    static constexpr const char* TYPE_BOOSTER = "booster";
    static constexpr const char* TYPE_AMULET = "amulet";
    static constexpr const char* TYPE_PURCHASE = "purchase";
    static constexpr const char* TYPE_VIP = "vip";

    struct FirstPurchaseOffer {
        int price = 0;
        int expiresAfterSeconds = 0; // seconds after the purchase
    };
    // What the player gets to continue a lost level: more seconds, more moves, and more moves until the cherry bombs explode.
    struct PackContents {
        int extraSeconds = 0, extraMoves = 0, extraCherryBombCountdown = 0;
    };

    explicit Booster(const rt::Value& record); // `record` comes from the catalogue or from a sale

    static double atlasScale(int id); // returns the size of the booster's pictures in their atlas, compared with other boosters
    static bool severalStepBoosters(int id);

    std::string id;
    int numericId() const; // returns `id` as a number, or 0 if `id` is not a number
    std::string atlasName; // name of the atlas with the booster's pictures; empty: the item's record has no valid atlas name
    // A player who has never had this item gets one for free after this many hours. The waiting time begins when the game first
    // loads the player's data. 0: the player gets no free item.
    std::uint32_t hoursUntilFreeItem = 0;
    // True while the player is buying the booster during a level or the mini-game. They get one unit and pay `getLevelPrice()`.
    bool isLevelBooster = false;

    rt::TexturePtr iconTexture() const; // returns a red square if the icon is missing
    const std::string& name() const { return name_; }
    const std::string& type() const { return type_; }
    const std::string& image() const { return image_; }
    int requiredLevel() const { return requiredLevel_; } // the player unlocks the item at this level
    int expiresAfterSeconds() const { return expiresAfterSeconds_; }
    bool outOfDate() const { return outOfDate_; }
    bool is_new() const { return isNew_; }
    const std::string& shopDepartment() const { return shopDepartment_; }
    int discountPercent() const { return discountPercent_; }
    int discount_count() const { return countDuringSale_; }
    int discount_price() const { return discountPrice_; }
    int stock_id() const { return saleId_; }
    const std::optional<PackContents>& pack_data() const { return packContents_; }

    int getPrice() const; // returns the price that the player has to pay now, which may be a special price
    int getOld() const { return normalPrice_; }
    int getLevelPrice() const { return priceDuringLevel_; }
    int getCount() const { return isAction() && countDuringSale_ > 0 ? countDuringSale_ : count_; }
    bool isOver() const; // returns true if the sale of the item has ended
    bool isAction() const { return discountPrice_ > 0 && !isOver(); }

    // Returns the special offer for the player's first purchase of this item. The offer is valid while the player's
    // `first_vip_duration` is above 0.
    const std::optional<FirstPurchaseOffer>& firstBuy() const { return firstBuy_; }
    static bool useFirst();     // returns true while the player can use special offers for the first purchase
    bool isVipBeenUsed() const; // returns true if this is the VIP subscription and the player has already used its special offer
    // Returns true if the player can buy this item at the special price for the first purchase.
    bool isFirstBuyAndUseAndNotVipBeenUsed() const { return firstBuy_ && useFirst() && !isVipBeenUsed(); }

private:
    std::string name_, type_, image_, shopDepartment_;
    int normalPrice_, priceDuringLevel_, requiredLevel_, count_, expiresAfterSeconds_;
    int discountPrice_, countDuringSale_, discountPercent_, saleId_;
    double saleEnd_; // see Timestamp::serverTime(); 0: the sale does not end
    bool outOfDate_, isNew_;
    std::optional<FirstPurchaseOffer> firstBuy_;
    std::optional<PackContents> packContents_;
    mutable rt::TexturePtr icon_; // loaded on first use
};

} // namespace hollyfen
