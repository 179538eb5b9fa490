#include "data/SeedPacksList.h"

#include "app/Main.h"
#include "base/BodyEvent.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "map/MainPanel.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "server/NetworkChecker.h"
#include "shop/SeedsSaleDialog.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr const char* goldAmountsKey = "locPrice";
constexpr const char* packIdForSellOutAmount = "100"; // the sale pack "sell_out" contains as much gold as the pack with this id

rt::Value bankPacks, firstPurchasePacks, dayOffers; // three lists of packs, which initList() fills
int offerSecondsLeft = 0;
rt::TimerId offerTimer = 0;

// Counts down the seconds until the end of the offer. Uses the wall clock, because timers are late if the device sleeps.
void scheduleOfferTick(const rt::Value& offer) {
    offerTimer = rt::timers().afterMilliseconds(1000, rt::permanentOwner(), [offer] {
        // Count down at least one second, so that the player never sees the same number twice.
        offerSecondsLeft = std::clamp(SeedPacksList::getActionTime(offer), 0, offerSecondsLeft - 1);
        if (offerSecondsLeft > 0) scheduleOfferTick(offer);
        Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent::COINS_ACTION_TICK, offerSecondsLeft);
        if (offerSecondsLeft > 0) return;
        Log::i("onTick complete");
        Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent::COINS_ACTION_COMPLETE);
    });
}

rt::Value packWithId(const rt::Value& list, std::string_view id) {
    for (const rt::Value& pack : list.items())
        if (pack["id"].text() == id) return pack;
    return {};
}

} // namespace

void SeedPacksList::initList(const rt::Value& data) {
    if (bankPacks.exists()) return;
    Log::i("initList", rt::json::write(data));
    rt::Value::Items bank, first, offers;
    for (const auto& [key, pack] : data.members()) {
        if (pack["day"].exists()) {
            offers.push_back(pack);
            continue;
        }
        bank.push_back(pack);
        if (pack["action"].integer() == 1) first.push_back(pack);
    }
    std::ranges::stable_sort(offers, {}, [](const rt::Value& offer) { return offer["day"].number(); });
    std::ranges::reverse(bank);
    bankPacks = rt::Value::list(bank);
    firstPurchasePacks = rt::Value::list(first);
    dayOffers = rt::Value::list(offers);
    SeedsSaleDialog::need_to_show = false;
    checkAction();
    if (const rt::Value counts = SharedManager::getSetting(SharedManager::KEY_COOKIES, goldAmountsKey); counts.exists())
        updateList(counts);
}

void SeedPacksList::updateList(const rt::Value& list) {
    SharedManager::setSetting(SharedManager::KEY_COOKIES, goldAmountsKey, list);
    if (!bankPacks.exists()) return;
    for (const rt::Value& entry : list.items()) {
        const std::string id = entry["id"].text();
        for (rt::Value& pack : bankPacks.items())
            if (pack["id"].text() == id) pack.set("count", entry["count"]);
        if (id == packIdForSellOutAmount) Connection::ACTION_COINS_COUNT = entry["count"].integer();
    }
}

rt::Value SeedPacksList::getList() { return needActionFirstPurchase() ? firstPurchasePacks : bankPacks; }

rt::Value SeedPacksList::getActionsList() { return dayOffers; }

rt::Value SeedPacksList::getSeedPackById(std::string_view id) {
    for (const rt::Value& list : {needActionFirstPurchase() ? firstPurchasePacks : rt::Value(), bankPacks, dayOffers})
        if (const rt::Value pack = packWithId(list, id); pack.exists()) return pack;
    return {};
}

rt::Value SeedPacksList::getActionPackByDay() {
    const int age = int(Main::player.dayAfterRegister());
    rt::Value current = dayOffers[0];
    for (const rt::Value& offer : dayOffers.items())
        if (offer["day"].number() <= age) current = offer;
    return current;
}

bool SeedPacksList::needActionPack() { return Main::player.canBuyActionCoinsPack() && NetworkChecker::isOnline(); }

bool SeedPacksList::needActionFirstPurchase() { return Main::player.canBuyActionCoinsPack() && firstPurchasePacks.size() > 1; }

bool SeedPacksList::delayBeforeShow() { return Main::player.dayAfterRegister() >= TWO_DAYS; }

bool SeedPacksList::timeToShow() {
    const double age = Main::player.dayAfterRegister();
    return age <= SEVENTEEN_DAYS || age > TWENTY_DAYS;
}

void SeedPacksList::checkAction() {
    if (!dayOffers.empty()) updateActionTimer(getActionPackByDay());
    for (const rt::Value& pack : bankPacks.items()) {
        if (pack["period"].integer() != 1 || !pack["booster"].exists()) continue;
        Log::i("startActionSeeds");
        if (pack["end_date"].number() > Timestamp::serverTime() && MainPanel::instance) MainPanel::instance->updateButtons();
    }
}

void SeedPacksList::updateActionTimer(const rt::Value& offer) {
    const bool ends = offer["offer_end_day"].exists();
    Log::i("updateActionTimer, the offer has an end date:", ends);
    removeTimer(); // the old timer may belong to an offer for a different player
    if (!ends) return;
    offerSecondsLeft = getActionTime(offer);
    if (offerSecondsLeft > 0) scheduleOfferTick(offer);
}

int SeedPacksList::getActionTime(const rt::Value& offer) {
    return int(offer["offer_end_day"].number() * Timestamp::DAY - double(Main::player.secondsSinceRegistration()));
}

void SeedPacksList::removeTimer() { rt::timers().cancel(offerTimer); }

} // namespace hollyfen
