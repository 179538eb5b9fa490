#include "data/Booster.h"

#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"

namespace hollyfen {

namespace {

constexpr double missingIconSize = 10;

// Returns an empty text if the name could lead to a file in another folder.
std::string sanitizedAtlasName(const std::string& name) {
    const bool isPath = name.find_first_of("/\\") != std::string::npos || name.find("..") != std::string::npos;
    if (!isPath) return name;
    Log::w("[Booster] texture_atlas must not be a path:", name);
    return {};
}

} // namespace

// `expires` is too large for an `int` if it means decades, as for the amulet of life. The conversion of longInteger() cuts off
// the upper bits. integer() would return the largest `int` instead.
Booster::Booster(const rt::Value& record)
    : id(record["id"].text()), atlasName(sanitizedAtlasName(record["texture_atlas"].text())),
      hoursUntilFreeItem(std::uint32_t(std::max(0, record["time"].integer()))), name_(record["name"].text()),
      type_(record["type"].text()), image_(record["image"].text()), shopDepartment_(record["shop_department"].text()),
      normalPrice_(record["price"].integer()), priceDuringLevel_(record["price_level"].integer()),
      requiredLevel_(record["need"].integer()), count_(record["count"].integer()),
      expiresAfterSeconds_(int(record["expires"].longInteger())), discountPrice_(record["discount_price"].integer(-1)),
      countDuringSale_(record["discount_count"].integer(-1)), discountPercent_(record["discount"].integer(-1)),
      saleId_(record["stock_id"].integer(-1)), saleEnd_(record["end_date"].number()), outOfDate_(record["outOfDate"].boolean()),
      isNew_(record["is_new"].boolean()) {
    if (const rt::Value offer = record["first_buy"]; offer.isRecord())
        firstBuy_ = FirstPurchaseOffer{offer["price"].integer(), int(offer["expires"].longInteger())};
    if (const rt::Value pack = record["pack_data"]; pack.isRecord())
        packContents_ = PackContents{pack["time"].integer(), pack["move"].integer(), pack["cherry"].integer()};
}

rt::TexturePtr Booster::iconTexture() const {
    if (icon_) return icon_;
    const rt::AtlasPtr icons = Root3dAsset::getAtlas(Root3dAsset::ATLAS_ICONS);
    if (icons) icon_ = icons->find("icon_" + name_);
    return icon_ ? icon_ : rt::Texture::fromColor(missingIconSize, missingIconSize, 0xFF0000);
}

int Booster::numericId() const { return rt::Value(id).integer(); }

// The pictures of some boosters are stored at a smaller size than the others. Returns this size; 1 is the normal size. The cursor
// that shows the selected booster divides its scale by this number, so that all boosters look equally large.
double Booster::atlasScale(int id) {
    switch (id) {
    case ShopListItems::BOOST_CAT: return 0.8333;
    case ShopListItems::BOOST_PICK: return 0.88;
    case ShopListItems::BOOST_HAND: return 0.95;
    default: return 1;
    }
}

bool Booster::severalStepBoosters(int id) { return id == ShopListItems::BOOST_HAND; }

bool Booster::isOver() const { return saleEnd_ != 0 && saleEnd_ <= Timestamp::serverTime(); }

int Booster::getPrice() const {
    if (isAction()) return discountPrice_;
    return isFirstBuyAndUseAndNotVipBeenUsed() ? firstBuy_->price : normalPrice_;
}

bool Booster::useFirst() { return Main::player.first_vip_duration > 0; }

bool Booster::isVipBeenUsed() const {
    return id == std::to_string(ShopListItems::VIP_SUBSCRIPTION) && Main::player.first_vip != 0;
}

} // namespace hollyfen
