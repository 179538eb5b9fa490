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

// Key of a setting that contains the last argument of updateList(): the amounts of gold in the packs for the player's country.
constexpr const char* goldAmountsKey = "locPrice";
constexpr const char* salePackTemplateId = "100"; // id of the pack that contains as much gold as the sale pack "sell_out"

rt::Value normalGoldPacks;    // the normal packs, which the bank window shows
rt::Value firstPurchasePacks; // the cheaper ones of the normal packs, for players who have never bought a special offer
rt::Value dayOffers;          // special offers, each of which begins a certain number of days after the player's registration
int offerSecondsLeft = 0;
rt::TimerId offerTimer = 0;

// Sorts all packs of gold into three lists. `data` begins with the smallest pack.
void groupGoldPacks(const rt::Value& data) {
    rt::Value::Items offers;       // special offers, each of which begins on a certain day after the player's registration
    rt::Value::Items normalPacks;  // all other packs
    rt::Value::Items cheaperPacks; // the cheaper ones of the normal packs; for players who have never bought a special offer
    for (const auto& [key, pack] : data.members()) {
        const bool isSpecialOffer = pack["day"].exists();
        const bool isCheaper = pack["action"].integer() == 1;
        if (isSpecialOffer) offers.push_back(pack);
        if (!isSpecialOffer) normalPacks.push_back(pack);
        if (!isSpecialOffer && isCheaper) cheaperPacks.push_back(pack);
    }
    std::ranges::stable_sort(offers, {}, [](const rt::Value& offer) { return offer["day"].number(); });
    std::ranges::reverse(normalPacks); // the bank window shows the largest pack first

    normalGoldPacks = rt::Value::list(normalPacks);
    firstPurchasePacks = rt::Value::list(cheaperPacks);
    dayOffers = rt::Value::list(offers);
}

// Some special offers for gold end at a certain time, and the offer's window shows a countdown. This function waits one second
// and then counts down. It calls itself again until the offer has ended.
void scheduleOfferTick(const rt::Value& offer) {
    // After one second:
    offerTimer = rt::timers().afterMilliseconds(1000, rt::permanentCallbackOwner(), [offer] {
        // Calculate how many seconds are left. Timers are late if the device sleeps, so use the real time. But count down at
        // least one second, so that the player never sees the same number twice.
        const int realSecondsLeft = SeedPacksList::getActionTime(offer);
        offerSecondsLeft = std::max(0, std::min(realSecondsLeft, offerSecondsLeft - 1));

        // If there is time left, start the timer for the next second. It does not run before this function has ended.
        if (offerSecondsLeft > 0) scheduleOfferTick(offer);

        // Show the new number in the offer's window, even if it is 0.
        Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent::COINS_ACTION_TICK, offerSecondsLeft);

        // If no time is left, the offer has ended. This event closes its window, and updates the button that opens the window.
        if (offerSecondsLeft <= 0) {
            Log::i("onTick complete");
            Connection::GLOBAL_DISPATCHER().dispatch(BodyEvent::COINS_ACTION_COMPLETE);
        }
    });
}

// Sets the amount of gold in the sale pack, which is not in any list.
void setGoldInSalePack(int gold) { Connection::ACTION_COINS_COUNT = gold; }

// Returns an absent value if there is no such pack.
rt::Value packWithId(const rt::Value& list, std::string_view id) {
    for (const rt::Value& pack : list.items())
        if (pack["id"].text() == id) return pack;
    return {};
}

// Returns true if the servers have marked this pack as a sale.
bool isSale(const rt::Value& pack) { return pack["period"].integer() == 1 && pack["booster"].exists(); }

void updateSaleButtonOnMap(const rt::Value& sale) {
    Log::i("startActionSeeds");
    const bool hasEnded = sale["end_date"].number() <= Timestamp::serverTime();
    if (!hasEnded && MainPanel::instance) MainPanel::instance->updateButtons();
}

} // namespace

// Called when the game starts. `data` contains all packs of gold that the player can buy with real money.
void SeedPacksList::initList(const rt::Value& data) {
    if (normalGoldPacks.exists()) return; // the packs are already in their lists
    Log::i("initList", rt::json::write(data));
    groupGoldPacks(data);

    // The amount of gold in a pack depends on the player's country. If the server has sent these amounts in an earlier run of the
    // game, write them into the packs.
    const rt::Value savedAmounts = SharedManager::getSetting(SharedManager::KEY_COOKIES, goldAmountsKey);
    if (savedAmounts.exists()) updateList(savedAmounts);

    // Start today's special offer.
    SeedsSaleDialog::need_to_show = false; // the offer's window does not open by itself; the player opens it with a button
    checkAction();                         // finds today's offer, and starts its countdown if it ends at a certain time
}

// The player can buy packs of gold with real money. How much gold a pack contains depends on the player's country. Called with
// the amounts that the server has sent. `list` contains the id of each pack and its amount of gold ("count").
void SeedPacksList::updateList(const rt::Value& list) {
    // Save the amounts, so that they are known when the game starts again. KEY_COOKIES is the name of the game's general
    // settings.
    SharedManager::setSetting(SharedManager::KEY_COOKIES, goldAmountsKey, list);

    // If the packs are not loaded yet, initList() will use the saved amounts.
    if (!normalGoldPacks.exists()) return;

    for (const rt::Value& entry : list.items()) {
        // Store the new amount in the pack with this id.
        const std::string id = entry["id"].text();
        const rt::Value gold = entry["count"];
        for (rt::Value& pack : normalGoldPacks.items())
            if (pack["id"].text() == id) pack.set("count", gold);

        // There is one more pack, the sale pack. The server does not send its amount, because it always contains as much gold as
        // this normal pack.
        if (id == salePackTemplateId) setGoldInSalePack(gold.integer());
    }
}

// Returns the packs that the bank window shows.
rt::Value SeedPacksList::getList() {
    const bool canBuyCheaperPacks = needActionFirstPurchase();
    return canBuyCheaperPacks ? firstPurchasePacks : normalGoldPacks;
}

rt::Value SeedPacksList::getActionsList() { return dayOffers; }

// Called when the player buys a pack of gold. Returns the pack with this id, or an absent value if there is no such pack.
rt::Value SeedPacksList::getSeedPackById(std::string_view id) {
    // For their first purchase, some players get cheaper packs. Search these packs first.
    const bool canBuyCheaperPacks = needActionFirstPurchase();
    rt::Value pack;
    if (canBuyCheaperPacks) pack = packWithId(firstPurchasePacks, id);

    // Then search the normal packs, and at last the special offers.
    if (!pack.exists()) pack = packWithId(normalGoldPacks, id);
    if (!pack.exists()) pack = packWithId(dayOffers, id);
    return pack;
}

rt::Value SeedPacksList::getActionPackByDay() {
    const int daysSinceRegistration = int(Main::player.dayAfterRegister());
    rt::Value latestOffer = dayOffers[0];
    for (const rt::Value& offer : dayOffers.items()) // sorted by day
        if (offer["day"].number() <= daysSinceRegistration) latestOffer = offer;
    return latestOffer;
}

// Returns true if the player can buy a special offer. Each player can buy only one special offer.
bool SeedPacksList::needActionPack() { return Main::player.canBuyActionCoinsPack() && NetworkChecker::isOnline(); }

// Returns true if the bank window shows the cheaper packs for the first purchase. It only shows them if there are several.
bool SeedPacksList::needActionFirstPurchase() {
    const bool hasBoughtSpecialOffer = !Main::player.canBuyActionCoinsPack();
    return !hasBoughtSpecialOffer && firstPurchasePacks.size() > 1;
}

// Returns true when the delay is over: new players see no special offers in the first two days.
bool SeedPacksList::delayBeforeShow() { return Main::player.dayAfterRegister() >= TWO_DAYS; }

// Returns true if the sale window may show a countdown. The special offer with a countdown ends 17 days after the player's
// registration, and the next offer begins on day 20. In the time between them, there is nothing to count down.
bool SeedPacksList::timeToShow() {
    const double daysSinceRegistration = Main::player.dayAfterRegister();
    return daysSinceRegistration <= SEVENTEEN_DAYS || daysSinceRegistration > TWENTY_DAYS;
}

// There are two kinds of offers. Special offers depend on the number of days since the player's registration. The servers can
// also mark any pack in the bank window as a sale.
void SeedPacksList::checkAction() {
    if (!dayOffers.empty()) updateActionTimer(getActionPackByDay()); // starts the countdown for today's special offer
    for (const rt::Value& pack : normalGoldPacks.items())
        if (isSale(pack)) updateSaleButtonOnMap(pack);
}

void SeedPacksList::updateActionTimer(const rt::Value& offer) {
    const bool hasEndDate = offer["offer_end_day"].exists();
    Log::i("updateActionTimer, the offer has an end date:", hasEndDate);
    removeTimer(); // the old timer may belong to an offer for a different player
    if (!hasEndDate) return;
    offerSecondsLeft = getActionTime(offer);
    if (offerSecondsLeft > 0) scheduleOfferTick(offer);
}

int SeedPacksList::getActionTime(const rt::Value& offer) {
    const double endSeconds = offer["offer_end_day"].number() * Timestamp::DAY; // after the player's registration
    return int(endSeconds - double(Main::player.secondsSinceRegistration()));
}

void SeedPacksList::removeTimer() { rt::timers().cancel(offerTimer); }

} // namespace hollyfen
