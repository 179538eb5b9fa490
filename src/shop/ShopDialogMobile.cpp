#include "shop/ShopDialogMobile.h"

#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "map/MainPanelMobile.h"
#include "runtime/anim/Timers.h"
#include "shop/ShopDialog.h"

#include <algorithm>
#include <tuple>

namespace hollyfen {
namespace {

constexpr int tickSeconds = 60;

rt::Value entries = rt::Value::list();
rt::TimerId countdown = 0;

bool hasEnded(const rt::Value& entry) { return entry["date_to"].exists() && entry["date_to"].number() <= 0; }

bool isMalformed(const rt::Value& entry) { return entry["booster_id"].integer() <= 0 || entry["new_price"].integer(-1) < 0; }

// A type is a number or a word.
auto rankOf(const rt::Value& entry) {
    return std::tuple(entry["type"].number(), entry["type"].text(), entry["new_price"].number());
}

void tellChange() {
    if (entries.empty()) rt::timers().cancel(countdown);
    if (auto* const panel = dynamic_cast<MainPanelMobile*>(MainPanel::instance)) panel->updateActionLabels();
    if (ShopDialog::isOpen()) ShopDialog::existing()->refresh();
}

void tick() {
    for (rt::Value& entry : entries.items())
        if (entry["date_to"].exists()) entry.set("date_to", entry["date_to"].number() - tickSeconds);
    if (std::erase_if(entries.items(), hasEnded) > 0) tellChange();
}

bool isUsable(const Booster& item) {
    if (!ShopListItems::getInstance().isBoosterUnlocked(item.id) || item.type() == Booster::TYPE_PURCHASE) return false;
    return item.type() == Booster::TYPE_BOOSTER || !UserBoosters::hasAmulet(item.id);
}

} // namespace

rt::Value ShopDialogMobile::stock() { return entries; }

void ShopDialogMobile::setStock(const rt::Value& list) {
    entries = list.copy();
    std::erase_if(entries.items(), [](const rt::Value& entry) { return isMalformed(entry) || hasEnded(entry); });
    std::ranges::stable_sort(entries.items(), std::greater(), rankOf);
    rt::timers().cancel(countdown);
    countdown = rt::timers().every(tickSeconds * 1000, rt::forever(), tick);
    tellChange();
}

rt::Value ShopDialogMobile::entryFor(const std::string& id) {
    rt::Value last;
    for (const rt::Value& entry : entries.items())
        if (entry["booster_id"].text() == id) last = entry;
    return last;
}

int ShopDialogMobile::tryGetStockPriceFor(const std::string& id, int price) {
    const int reduced = entryFor(id)["new_price"].integer();
    return reduced != 0 ? reduced : price;
}

std::vector<std::shared_ptr<Booster>> ShopDialogMobile::itemsOnSale() {
    std::vector<std::shared_ptr<Booster>> items;
    for (const rt::Value& entry : entries.items()) {
        const auto item = ShopListItems::getInstance().getBoosterById(entry["booster_id"].text());
        if (item && entry.same(entryFor(item->id)) && entry["new_price"].integer() > 0 && isUsable(*item)) items.push_back(item);
    }
    return items;
}

} // namespace hollyfen
