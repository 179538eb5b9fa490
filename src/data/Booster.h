#pragma once

#include "runtime/data/Value.h"
#include "runtime/gpu/Texture.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace hollyfen {

// An item that the player can buy with gold. It comes from the catalogue or from a sale that the server announces.
class Booster : public std::enable_shared_from_this<Booster> {
public:
    static constexpr const char* TYPE_BOOSTER = "booster";
    static constexpr const char* TYPE_AMULET = "amulet";
    static constexpr const char* TYPE_PURCHASE = "purchase";
    static constexpr const char* TYPE_VIP = "vip";

    struct FirstBuy {
        int price = 0;
        int expires = 0; // how long the item lasts, in seconds
    };
    // What a last-chance pack adds to the level: seconds or moves, and moves for the cherry bombs.
    struct PackData {
        int time = 0, move = 0, cherry = 0;
    };

    explicit Booster(const rt::Value& record);

    static double atlasScale(int id); // scale of the item's picture on the field
    static bool severalStepBoosters(int id);

    std::string id;
    int number() const;          // `id` as a number; 0 if it is not numeric
    std::string atlasName;       // file name without a path; empty if the record's name is invalid
    std::uint32_t time = 0;      // hours until a player who never had this item gets one for free; 0: never
    bool isLevelBooster = false; // true while the player buys a single unit during a level

    rt::TexturePtr iconTexture() const; // a red square if the icon is missing
    const std::string& name() const { return name_; }
    const std::string& type() const { return type_; }
    const std::string& image() const { return image_; }
    int need() const { return need_; } // player level that unlocks it
    int expires() const { return expires_; }
    bool outOfDate() const { return outOfDate_; }
    bool is_new() const { return isNew_; }
    const std::string& shopDepartment() const { return shopDepartment_; }
    int discount() const { return discount_; }
    int discount_count() const { return discountCount_; }
    int discount_price() const { return discountPrice_; }
    int stock_id() const { return stockId_; }
    const std::optional<PackData>& pack_data() const { return packData_; }

    int getPrice() const; // the current price, with any discount
    int getOld() const { return price_; }
    int getLevelPrice() const { return levelPrice_; }
    int getCount() const { return isAction() && discountCount_ > 0 ? discountCount_ : count_; }
    bool isOver() const; // true if the item's sale has ended
    bool isAction() const { return discountPrice_ > 0 && !isOver(); }

    // Offer for the first purchase. It ends when the player's `first_vip_duration` has run out.
    const std::optional<FirstBuy>& firstBuy() const { return firstBuy_; }
    static bool useFirst();
    bool isVipBeenUsed() const;
    bool isFirstBuyAndUseAndNotVipBeenUsed() const { return firstBuy_ && useFirst() && !isVipBeenUsed(); }

private:
    std::string name_, type_, image_, shopDepartment_;
    int price_, levelPrice_, need_, count_, expires_;
    int discountPrice_, discountCount_, discount_, stockId_;
    double actionEnd_; // end of the sale on the game clock, in seconds; 0: no end
    bool outOfDate_, isNew_;
    std::optional<FirstBuy> firstBuy_;
    std::optional<PackData> packData_;
    mutable rt::TexturePtr icon_; // loaded on first use
};

} // namespace hollyfen
