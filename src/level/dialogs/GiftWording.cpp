#include "level/dialogs/GiftWording.h"

#include "base/lang/LangManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "runtime/data/Utf8.h"

#include <fmt/format.h>

namespace hollyfen {
namespace {

bool isGold(const rt::Value& gift) { return gift["type"].text() == "coins"; }
std::string idOf(const rt::Value& gift) { return std::to_string(gift["id"].integer()); }
std::string countText(int count) { return "x" + std::to_string(count); }

std::string nameOf(const rt::Value& gift) {
    if (isGold(gift)) return LangManager::get("seeds");
    const std::string name = LangManager::get("booster_name_" + idOf(gift));
    return gift["type"].text() == "booster" && !name.starts_with('{') ? name : std::string();
}

std::string nameAndCountOf(const rt::Value& gift) {
    const std::string name = nameOf(gift), id = idOf(gift);
    if (name.empty()) return {};
    const int item = isGold(gift) ? 0 : gift["id"].integer();
    const std::string word = rt::utf8::lower(LangManager::get("time_passed"));
    const auto timeLeft = [&id] {
        return fmt::format("{} {}", UserBoosters::getAmuletTime(id), UserBoosters::getAmuletTimeDimensions(id));
    };
    if (item == ShopListItems::VIP_SUBSCRIPTION) {
        if (!gift.has("days")) return name;
        return fmt::format("{} {} {}", name, gift["days"].integer() > 1 ? word : rt::utf8::substring(word, 0, 2), timeLeft());
    }
    if (ShopListItems::isBoosterIsAmuletWithTime(item) && ShopListItems::getInstance().getBoosterById(item))
        return name + " " + rt::utf8::substring(word, 0, 3) + timeLeft();
    return name + " " + countText(gift["count"].integer());
}

GiftWording wordingOfGift(const rt::Value& gift) {
    GiftWording words{.name = nameOf(gift)};
    if (words.name.empty()) return words;
    if (const int count = gift["count"].integer(); count > 1) words.count = countText(count);
    words.picture = isGold(gift) ? "chest" : gift["image"].text();
    if (!isGold(gift)) words.description = LangManager::get("booster_description_" + idOf(gift));
    return words;
}

} // namespace

GiftWording GiftWording::of(const rt::Value& gifts) {
    const auto& all = gifts.items();
    if (all.size() == 1) return wordingOfGift(all.front());
    GiftWording words{.name = LangManager::get("text_prize"), .count = countText(int(all.size())), .picture = "gift_06"};
    for (const rt::Value& gift : all)
        if (const std::string entry = nameAndCountOf(gift); !entry.empty())
            words.description += (words.description.empty() ? "" : ", ") + entry;
    return words;
}

} // namespace hollyfen
