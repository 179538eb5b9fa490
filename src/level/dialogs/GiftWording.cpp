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
    const bool isKnown = !name.starts_with('{'); // LangManager::get() returns "{key}" if there is no text for the key
    return gift["type"].text() == "booster" && isKnown ? name : std::string();
}

// Returns for example "Magic wand x2", or "Amulet of Movement – 3 days" for a gift that expires.
std::string nameAndCountOf(const rt::Value& gift) {
    const std::string name = nameOf(gift), id = idOf(gift);
    if (name.empty()) return {};
    const int item = isGold(gift) ? 0 : gift["id"].integer();
    const auto timeLeft = [&id] {
        return fmt::format("{} {}", UserBoosters::getAmuletTime(id), UserBoosters::getAmuletTimeDimensions(id));
    };
    // Stands between the gift's name and the time. In Russian, it is "на срок" ("for a period of"), and can be shortened to "на"
    // ("for"). In all other languages, it is only a dash and a space, so shortening changes nothing.
    const std::string forPeriod = rt::utf8::lower(LangManager::get("time_passed"));
    if (item == ShopListItems::VIP_SUBSCRIPTION) {
        if (!gift.has("days")) return name;
        const bool isShort = gift["days"].integer() <= 1;
        return fmt::format("{} {} {}", name, isShort ? rt::utf8::substring(forPeriod, 0, 2) : forPeriod, timeLeft());
    }
    const bool expires = ShopListItems::isBoosterIsAmuletWithTime(item) && ShopListItems::getInstance().getBoosterById(item);
    if (expires) return name + " " + rt::utf8::substring(forPeriod, 0, 3) + timeLeft(); // also takes the space after "на"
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
    // If there are several gifts, show a general picture, and list the gifts in the description.
    GiftWording words{.name = LangManager::get("text_prize"), .count = countText(int(all.size())), .picture = "gift_06"};
    for (const rt::Value& gift : all)
        if (const std::string entry = nameAndCountOf(gift); !entry.empty())
            words.description += (words.description.empty() ? "" : ", ") + entry;
    return words;
}

} // namespace hollyfen
