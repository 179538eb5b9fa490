#include "server/Connection.h"

#include "app/Main.h"
#include "base/lang/LangManager.h"
#include "data/Booster.h"
#include "data/ShopListItems.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/NotificationToaster.h"

namespace hollyfen {

bool Connection::addCoins(int amount) {
    if (!Main::player.canAddCoins(amount)) return false;
    Main::player.setCoins(Main::player.coins() + amount);
    const rt::Value save = load();
    for (const char* const member : {"coins", "seeds"}) save["user"].set(member, Main::player.coins());
    Connection::save(save);
    if (PellSocApi::isNO()) sendSaveToMobServer();
    GLOBAL_DISPATCHER().dispatch(NetworkEvent::UPDATE_USER);
    return true;
}

// Not built yet.
void Connection::sendSeeds(int count, OwnedCall<> callback, const std::string&) {
    addCoins(count);
    callback();
}

// Not built yet: only lives are sold, and a player who lacks gold cannot buy any.
bool Connection::buyBoosterForSeeds(const std::shared_ptr<Booster>& booster, OwnedCall<> callback, OwnedCall<> failed) {
    const OneSave together;
    const bool sold = booster && booster->id == std::to_string(ShopListItems::LIFE);
    if (!sold || !addCoins(-booster->getPrice())) {
        if (sold)
            NotificationToaster::getInstance().show(LangManager::get("not_enough_gold"), NotificationToaster::CROSS_MARK, true,
                                                    "not_enough_gold");
        failed();
        return false;
    }
    const rt::Value save = load();
    rt::Value user = save["user"];
    user.set("life", user["max_life"]);
    Connection::save(save);
    answerLocally(PellSocApi::network(), rt::Value::record({{"user", rt::Value::record({{"life", user["life"]}})}}));
    callback();
    return true;
}

// Not built yet.
bool Connection::buyLevelBooster(const std::shared_ptr<Booster>&, OwnedCall<>, OwnedCall<> failed) {
    failed();
    return false;
}

void Connection::emulateBuy(int, OwnedCall<>, bool, int, bool) {}                       // Not built yet.
void Connection::getSeedPackCallback(const std::string&) {}                             // Not built yet.
void Connection::buyCoinsPack(const rt::Value&, OwnedCall<>, OwnedCall<>) {}            // Not built yet.
void Connection::buySaleActionPack(const rt::Value&, OwnedCall<>, OwnedCall<>) {}       // Not built yet.
void Connection::onOrderSeedsComplete(const rt::Value&, bool, const std::string&) {}    // Not built yet.
void Connection::wheel(const rt::Value&, OwnedCall<>, OwnedCall<const std::string&>) {} // Not built yet.
void Connection::getWheelData(OwnedCall<const std::string&>) {}                         // Not built yet.
void Connection::updateWheelData(OwnedCall<>) {}                                        // Not built yet.

} // namespace hollyfen
