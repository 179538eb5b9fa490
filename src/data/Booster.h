#pragma once

#include "runtime/data/Value.h"
#include "runtime/gpu/Texture.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace hollyfen {

// One thing the player can buy with gold: an item of the catalogue, or of a sale action of the server.
class Booster : public std::enable_shared_from_this<Booster> {
public:
    static constexpr const char* TYPE_BOOSTER = "booster";
    static constexpr const char* TYPE_AMULET = "amulet";
    static constexpr const char* TYPE_PURCHASE = "purchase";
    static constexpr const char* TYPE_VIP = "vip";

    struct FirstBuy {
        int price = 0;
        int expires = 0; // seconds
    };
    // What a last-chance pack adds.
    struct PackData {
        int time = 0, move = 0, cherry = 0;
    };

    explicit Booster(const rt::Value& record);

    static double atlasScale(int id); // of the item's picture on the field
    static bool severalStepBoosters(int id);

    std::string id;
    int number() const;          // the same; 0 when it is none
    std::string atlasName;       // a plain name, empty when the record's was none
    std::uint32_t time = 0;      // hours in which a free unit comes to a player who has none; 0: never
    bool isLevelBooster = false; // bought as one unit inside a level

    rt::TexturePtr iconTexture() const; // a red square when the icon atlas has no such picture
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

    int getPrice() const; // to pay now
    int getOld() const { return price_; }
    int getLevelPrice() const { return levelPrice_; }
    int getCount() const { return isAction() && discountCount_ > 0 ? discountCount_ : count_; }
    bool isOver() const; // the sale action that it is of has ended
    bool isAction() const { return discountPrice_ > 0 && !isOver(); }

    // The first-purchase offer; it runs out with the player's `first_vip_duration`.
    const std::optional<FirstBuy>& firstBuy() const { return firstBuy_; }
    static bool useFirst();
    bool isVipBeenUsed() const;
    bool isFirstBuyAndUseAndNotVipBeenUsed() const { return firstBuy_ && useFirst() && !isVipBeenUsed(); }

private:
    std::string name_, type_, image_, shopDepartment_;
    int price_, levelPrice_, need_, count_, expires_;
    int discountPrice_, discountCount_, discount_, stockId_;
    double actionEnd_; // seconds of the game's clock; 0: never
    bool outOfDate_, isNew_;
    std::optional<FirstBuy> firstBuy_;
    std::optional<PackData> packData_;
    mutable rt::TexturePtr icon_; // fetched when it is first shown
};

} // namespace hollyfen
