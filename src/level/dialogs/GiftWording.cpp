#include "level/dialogs/GiftWording.h"

#include "base/lang/LangManager.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "runtime/data/Utf8.h"

#include <fmt/format.h>

namespace hollyfen {
namespace {

bool isGold(const rt::Value& gift) { return gift["type"].text() == "coins"; } // the server calls the player's gold "coins"
std::string idOf(const rt::Value& gift) { return std::to_string(gift["id"].integer()); }
std::string countText(int count) { return "x" + std::to_string(count); }

// Returns the name of a gift from the server, for example "Gold" or "Magic wand". Returns an empty text if the game does not know
// the gift.
std::string nameOf(const rt::Value& gift) {
    if (isGold(gift)) return LangManager::get("seeds"); // this text is "Gold"

    // All other gifts are boosters. LangManager::get() returns "{key}" if there is no text for the key.
    const std::string name = LangManager::get("booster_name_" + idOf(gift));
    const bool isKnown = !name.starts_with('{');
    return gift["type"].text() == "booster" && isKnown ? name : std::string();
}

// Returns for example "3 days".
std::string timeLeftText(const rt::Value& gift) {
    const std::string id = idOf(gift);
    return fmt::format("{} {}", UserBoosters::getAmuletTime(id), UserBoosters::getAmuletTimeDimensions(id));
}

// Returns for example "– 3 days" or, in Russian, "на 3 дня" ("for 3 days").
std::string amuletDurationText(const rt::Value& gift) {
    const std::string dash = rt::utf8::lower(LangManager::get("time_passed")); // in Russian, "на срок" ("for a period of")
    return rt::utf8::substring(dash, 0, 3) + timeLeftText(gift);               // takes only "на " from the Russian text
}

// Returns for example "– 30 days". In Russian, a subscription for one day is "на 1 день" ("for 1 day"), but a longer subscription
// is "на срок 30 дней" ("for a period of 30 days").
std::string subscriptionDurationText(const rt::Value& gift) {
    const std::string dash = rt::utf8::lower(LangManager::get("time_passed")); // in Russian, "на срок"
    const bool isShort = gift["days"].integer() <= 1;
    return (isShort ? rt::utf8::substring(dash, 0, 2) : dash) + " " + timeLeftText(gift);
}

// Returns for example "Magic wand x2", or "Amulet of Movement – 3 days" for a gift that expires.
std::string nameAndCountOf(const rt::Value& gift) {
    const std::string name = nameOf(gift);
    if (name.empty()) return {};
    const int item = isGold(gift) ? 0 : gift["id"].integer();
    if (item == ShopListItems::VIP_SUBSCRIPTION) return gift.has("days") ? name + " " + subscriptionDurationText(gift) : name;
    const bool expires = ShopListItems::isBoosterIsAmuletWithTime(item) && ShopListItems::getInstance().getBoosterById(item);
    return name + " " + (expires ? amuletDurationText(gift) : countText(gift["count"].integer()));
}

GiftWording wordingOfGift(const rt::Value& gift) {
    GiftWording words{.name = nameOf(gift)};
    if (words.name.empty()) return words;
    if (const int count = gift["count"].integer(); count > 1) words.count = countText(count);
    words.pictureName = isGold(gift) ? "chest" : gift["image"].text();
    if (!isGold(gift)) words.description = LangManager::get("booster_description_" + idOf(gift));
    return words;
}

} // namespace

// Returns the texts and the picture for a dialog that shows gifts from the server.
GiftWording GiftWording::of(const rt::Value& gifts) {
    // A single gift has its own name, description and picture.
    const auto& all = gifts.items();
    if (all.size() == 1) return wordingOfGift(all.front());

    // Several gifts have a common name and picture. The description lists them, for example "Gold x50, Magic wand x2".
    GiftWording words{.name = LangManager::get("text_prize"), .count = countText(int(all.size())), .pictureName = "gift_06"};
    for (const rt::Value& gift : all)
        if (const std::string entry = nameAndCountOf(gift); !entry.empty())
            words.description += (words.description.empty() ? "" : ", ") + entry;
    return words;
}

} // namespace hollyfen
