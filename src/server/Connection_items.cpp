#include "server/Connection.h"

#include "analytics/PellStatistics.h"
#include "app/Display.h"
#include "app/Main.h"
#include "quests/QuestEvent.h"
#include "quests/QuestManager.h"
#include "runtime/data/Json.h"
#include "server/LocalAnswer.h"
#include "server/NetworkChecker.h"
#include "social/PellSocApi.h"

#include <utility>

namespace hollyfen {

void Connection::updateBooster(int idBooster, OwnedCall<bool> callback) {
    updBoosterAfterBuy_ = {};
    updBoosterIsProcessing_ = true;
    const OneSave together;
    const rt::Value save = load(), boosters = save["user_boosters"];
    for (rt::Value entry : boosters.items())
        if (entry["booster_id"].integer() == idBooster && entry["count"].integer() > 0)
            entry.set("count", entry["count"].integer() - 1);
    Connection::save(save);
    parseResponse(rt::json::write(rt::Value::record({{"user_boosters", boosters}})));

    const auto finish = [callback](bool accepted) {
        callback(accepted);
        updBoosterIsProcessing_ = false;
        std::exchange(updBoosterAfterBuy_, {})();
    };
    const LocalAnswer local([finish, network = PellSocApi::network()] {
        checkSocNetLost(network);
        finish(true);
    });
    const auto ask = [idBooster, finish, local](bool available) {
        if (!available) return local();
        const auto answered = [finish, local](const std::string& text) {
            local.drop();
            parseResponse(text);
            finish(text != "error");
        };
        sendCommand(COMMAND_UPDATE_BOOSTER, answered, rt::Value::record({{"booster_id", idBooster}}), local);
    };
    if (PellSocApi::isNO())
        local();
    else
        NetworkChecker::getInstance().checkNetwork({rt::forever(), ask}, false, true);

    if (Display::isGame()) PellStatistics::trackUseBooster(idBooster, Main::player.currentLevel());
    QuestManager::instance().trackProgress(QuestEvent::USE_BOOSTER, 1, idBooster);
}

void Connection::updateAmulet() {}                       // Not built yet.
void Connection::updateNewYearAmulet() {}                // Not built yet.
void Connection::openLocation() {}                       // Not built yet.
void Connection::up() {}                                 // Not built yet.
void Connection::trackEvent(const std::string&) {}       // Not built yet.
void Connection::questsAll(const rt::Value&) {}          // Not built yet.
void Connection::sendPermissionData(const rt::Value&) {} // Not built yet.
void Connection::packs(const rt::Value&) {}              // Not built yet.
void Connection::enableEasement() {}                     // Not built yet.

} // namespace hollyfen
