#include "monkey/LossDetector.h"

#include "app/Display.h"
#include "app/Main.h"
#include "data/SeedPacksList.h"
#include "data/ShopListItems.h"
#include "monkey/Sight.h"
#include "notices/SyncDialog.h"
#include "play/PlayedLevel.h"
#include "runtime/data/Mailbox.h"
#include "runtime/store/DataStores.h"
#include "server/Connection.h"
#include "server/PlayerSave.h"
#include "server/TemporarySave.h"
#include "social/PellSocApi.h"
#include "toolkit/windows/LevelLoadingPanel.h"

#include <algorithm>

namespace monkey {
namespace {

using namespace hollyfen;
using rt::Value;

constexpr double maxDelaySeconds = 60, toleranceSeconds = 5;

// Windows in which the player can spend gold with a single tap. All other windows first open PurchaseProofPopUp, which asks the
// player for confirmation.
constexpr std::string_view purchaseWindows[] = {"PurchaseProofPopUp",
                                                "NoMoreLivesDialog",
                                                "LevelFailedLastChanceDialog",
                                                "BossLevelFailedLastChanceDialog",
                                                "PackLevelFailedLastChanceDialog",
                                                "WheelDialog",
                                                "MinerDialog",
                                                "MinerRules",
                                                "mini-game"};

// Returns everything that the player owns, as a record of numbers. A number must not decrease without a valid reason, see
// mayDecrease().
Value possessions(const Value& save) {
    const Value user = save["user"];
    // Until the game server has sent the account's data, the save contains the gold, lives and boosters of a new player. Do not
    // count these, because the account's data will replace them.
    const Value lent = TemporarySave::isTemporary(save) ? Connection::createNewSave() : Value();
    for (int level = 2; lent.exists() && level <= user["level"].integer(); ++level) PlayerSave::giveFreeBooster(lent, level);
    Value owned = Value::record({{"level", user["level"].integer()},
                                 {"gold", user["coins"].integer() - lent["user"]["coins"].integer()},
                                 {"lives", user["life"].integer() - lent["user"]["life"].integer()},
                                 {"most lives", user["max_life"].integer()}});
    for (const Value levels = save["levels"]; const Value& level : levels.items())
        owned.set("score " + level["level_id"].text(), level["score"].integer());
    for (const Value quests = save["questsData"]["passedQuests"]; const Value& quest : quests.items())
        owned.set("quest " + quest.text(), 1);
    for (const Value items = save["user_boosters"]; const Value& item : items.items()) {
        const Value id = item["booster_id"];
        if (!ShopListItems::isBoosterIsAmuletWithTime(id.integer()))
            owned.set("item " + id.text(),
                      item["count"].integer() - PlayerSave::boosterEntry(lent["user_boosters"], id.integer())["count"].integer());
        else if (item["count"].integer() > 0)
            // For an amulet, store the time when it expires.
            owned.set("amulet " + id.text(), item["buyTime"].integer() + item["expiresDefault"].integer());
    }
    return owned;
}

// Returns how much gold the player gets for this product, without the bonus of a sale. Returns 0 for a spin of the wheel of
// fortune.
int goldOf(const std::string& product) {
    return product.ends_with("wheel") ? 0
                                      : SeedPacksList::getSeedPackById(product.substr(product.rfind('_') + 1))["count"].integer();
}

bool isLevelWon() { return LevelPlayer::hasLevel() && LevelPlayer().level().outcome() == BubbleMain::END_GAME_WIN; }

} // namespace

void LossDetector::LossReason::update(bool seen, double now, bool worldLags) {
    if (seen || (isValid_ && worldLags)) lastSeen_ = now;
    // If the player owns less now, the loss may have happened right after the previous call of update(). So a reason that existed
    // then can still explain this loss.
    const double previousCall = std::exchange(lastCall_, now);
    isValid_ = previousCall - lastSeen_ < toleranceSeconds;
}

// Counts how often a level starts. A level starts when its loading screen appears. The loading screen is shown for several
// frames, but only the first of these frames counts.
void LossDetector::countLevelStarts() {
    const bool starting = Connection::startLevelBeenCalled && LevelLoadingPanel::onScreen;
    if (std::exchange(wasStarting_, starting) || !starting || isLevelWon()) return;
    ++livesDue_;
    networkAtLevelStart_ = PellSocApi::network();
}

void LossDetector::checkForLosses(double now) {
    now_ = now;
    if (sight::isLoading()) return void(lastMapOkTime_ = lastWinOkTime_ = lastOrderOkTime_ = now_);
    countLevelStarts();
    updateLossReasons();
    checkOrders();
    saveChoiceReason_ ? memory_["owned"].clear() : checkPossessions();
    checkWin();
}

void LossDetector::updateLossReasons() {
    const std::vector<std::string> windows = sight::windowNames();
    paymentReason_.update(std::ranges::find_first_of(windows, purchaseWindows) != windows.end(), now_, environment_.isLagging());
    boosterUseReason_.update(Display::isGame() || Display::isMinesweeperGame(), now_, environment_.isLagging());
    saveChoiceReason_.update(SyncDialog::isSync, now_, environment_.isLagging());
    levelStartReason_.update(Connection::startLevelBeenCalled, now_, environment_.isLagging());
    if (!levelStartReason_) livesDue_ = 0;
}

// Checks that the game soon finishes each order that the player has paid for in this run or an earlier run.
void LossDetector::checkOrders() {
    const auto locked = environment_.world.lock();
    Value buyers = memory_["orders"];
    std::string waiting;
    for (const Value orders = environment_.world.serverData("orders"); const auto& [id, order] : orders.members()) {
        if (!buyers.has(id)) buyers.set(id, PellSocApi::network());
        if (!order["finished"].boolean()) {
            waiting = id;
        } else if (buyers[id].isText()) {
            if (Value owned = memory_["owned"][buyers[id].text()]; owned.has("gold"))
                owned.set("gold", owned["gold"].integer() + goldOf(order["product_id"].text()));
            buyers.set(id, true); // the gold of this order has been added
        }
    }
    if (waiting.empty() || environment_.wereServersBroken() || !Display::isMap()) lastOrderOkTime_ = now_;
    if (now_ - lastOrderOkTime_ > maxDelaySeconds)
        throw FoundBug("the player has paid for the order " + waiting + ", but has not received the gold");
}

void LossDetector::checkPossessions() {
    const std::string who = PellSocApi::network();
    const Value before = memory_["owned"][who], save = rt::dataStores().open("as/" + who), owned = possessions(save);
    for (const auto& [what, had] : before.members())
        if (const int has = owned[what].integer(); has < had.integer() && !mayDecrease(what, had.integer(), has))
            throw FoundBug(
                fmt::format("lost progress on the network \"{}\": {} should be {}, but is {}", who, what, had.integer(), has));
    memory_["owned"].set(who, owned);

    const Value user = save["user"];
    if (!TemporarySave::isTemporary(save)) environment_.noteSavedLives(who, user["life"].integer());
    const bool shown = user["level"].integer() == Main::player.level() && user["coins"].integer() == Main::player.coins();
    if (shown || !Display::isMap()) lastMapOkTime_ = now_;
    if (now_ - lastMapOkTime_ > maxDelaySeconds)
        throw FoundBug(fmt::format("the map does not show the saved progress: level {}, gold {}", user["level"].text(),
                                   user["coins"].text()));
}

// Returns true if there is a valid reason why the value `what` has decreased. The player's level, scores, passed quests and
// maximum number of lives must never decrease.
bool LossDetector::mayDecrease(const std::string& what, int from, int to) {
    if (what == "gold") return bool(paymentReason_);
    if (what.starts_with("item")) return bool(boosterUseReason_);
    if (what.starts_with("amulet")) return from <= rt::wallClock() + toleranceSeconds;
    if (what != "lives") return false;
    if (environment_.hasLostLivesElsewhere(PellSocApi::network())) return true;
    livesDue_ -= from - to;
    return livesDue_ >= 0;
}

// Checks that each won level is saved for the player who has started it, even after a logout or a killed game.
void LossDetector::checkWin() {
    const std::string who = PellSocApi::network();
    if (isLevelWon()) memory_["wins"].set(networkAtLevelStart_, LevelPlayer().level().gameState->level);
    if (SyncDialog::isSync) memory_["wins"].clear();
    const Value won = memory_["wins"][who];
    if (!won.exists() || environment_.isLagging() || memory_["owned"][who].has("score " + won.text())) lastWinOkTime_ = now_;
    if (now_ - lastWinOkTime_ > maxDelaySeconds)
        throw FoundBug(fmt::format("lost progress on the network \"{}\": the won level {} is not saved", who, won.text()));
}

// If a response of the server is still missing, this response may later reduce the player's gold or other amounts. So this
// function removes these amounts from `memory_`. Otherwise, the next run would report them as lost.
void LossDetector::finishRun() {
    if (!environment_.isLagging() && !rt::mailbox::hasPendingMessages()) return;
    Value owned = memory_["owned"][PellSocApi::network()];
    for (const Value all = owned.copy(); const auto& [what, count] : all.members())
        if (mayDecrease(what, count.integer(), count.integer() - 1)) owned.remove(what);
}

} // namespace monkey
