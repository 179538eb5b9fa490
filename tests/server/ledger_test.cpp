#include "server/AccountTest.h"

#include "Project.h"
#include "assets/ServerConfig.h"
#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "data/Actions.h"
#include "notices/SyncDialog.h"
#include "play/Progress.h"
#include "runtime/data/Random.h"
#include "runtime/store/DataStores.h"
#include "server/MobileDevicePropertiesUtil.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "server/TemporarySave.h"
#include "shop/PurchaseProofPopUp.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "shop/billing/Product.h"
#include "shop/wheel/WheelDialog.h"
#include "shop/wheel/WheelOfFortunePopup.h"
#include "toolkit/UIParser.h"
#include "toolkit/windows/Dialog.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "world/Modules.h"
#include "world/SaveServer.h"
#include "world/Shop.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <set>
#include <sstream>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

// This test plays at random on several accounts and two devices. It keeps a record ("the books") of what each account should
// have.
//
// Each object `GameProcess` is one process of the game on one device. The process ends without warning, as if the game were
// killed.
using namespace hollyfen;
using rt::Value;

namespace {

using Networking = MobileNetworkingManager;
using Condition = world::Condition;
using SaveChange = std::function<void(Value state)>; // changes a player's save, or another record with the same members

constexpr int processesPerRun = 4, actionsPerProcess = 10, startGold = 5000, pickId = ShopListItems::BOOST_PICK;
// The devices that are checked at the end of a run. Device 0 is checked twice, because it must also receive the changes of
// device 1.
constexpr int checkedDevices[] = {0, 1, 0};
// The duration of a sale. It must be longer than the delay of a response, because the game's clock may be behind the server's
// clock by this delay.
constexpr int saleSeconds = 10;
// The item and the pack of gold that each device buys. If the response to a purchase is lost, the game compares the account's
// gold and items with the expected result of this purchase. So no other change in this test may have the same result, not even a
// purchase on the other device. Otherwise, the game could mistake that change for the purchase.
constexpr struct Goods {
    int item, gold;
    const char* goldPack;
} goodsByDevice[] = {{ShopListItems::BOOST_PLUS_1, 100, "coins_pack_100"}, {ShopListItems::BOOST_CAT, 240, "coins_pack_240"}};
// Each device has two guests, who play without a login to a social network. These are the ids of the guests' accounts at the
// device's game services (achievements and leaderboards).
const std::string guestIds[][2] = {{"g1", "g2"}, {"g3", "g4"}};
const world::Player players[] = {
    {"fbm", "1", 1, startGold, 0, 0}, {"fbm", "2", 1, startGold, 0, 0}, {"vkm", "1", 1, startGold, 0, 0}};

void addLives(const Value& state, int count) {
    state["user"].set("life", std::clamp(state["user"]["life"].integer() + count, 0, 5));
}

SaveChange goldAndItemsChange(int coins, int count = 0, int item = pickId) {
    return [=](Value state) {
        world::addAmount(state["user"], "coins", coins);
        Value entry = world::getOrCreateItem(state, item);
        entry.set("count", std::max(0, entry["count"].integer() + count));
    };
}

SaveChange passedLevelChange(int level) {
    return [level](Value state) {
        addLives(state, 1);
        if (int(state["levels"].size()) < level) state["levels"].push(Value::record({{"level_id", level}, {"score", 120}}));
        if (state["user"]["level"].integer() != level) return;
        state["user"].set("level", level + 1);
        world::giveUnlockedBooster(state, level + 1);
    };
}

// Returns the gold, the level, the number of passed levels and the number of each item. Lives are left out, because they refill
// by themselves.
std::map<int, int> countPossessions(const Value& state) {
    const Value user = state["user"], boosters = state["user_boosters"];
    std::map<int, int> all{{-1, user["coins"].integer()}, {-2, user["level"].integer()}, {-3, int(state["levels"].size())}};
    for (const Value& item : boosters.items())
        if (item["count"].integer() != 0) all[item["booster_id"].integer()] += item["count"].integer();
    return all;
}

bool hasAtLeast(const Value& save, const Value& state) {
    std::map<int, int> his = countPossessions(save);
    return std::ranges::all_of(countPossessions(state), [&his](const auto& each) { return his[each.first] >= each.second; });
}

class GameProcess {
public:
    GameProcess(const std::string& folder, int device, const Value& left, std::uint64_t seed)
        : folder_(folder), device_(device), hasSaveServer_(seed / 10 % 3 != 0), world_(left["world"]),
          accountBooks_(left["books"].isRecord() ? left["books"] : Value::record()), random_(seed),
          actionLog_(left["story"].text() + fmt::format("\nlife {} on device {}: ", seed, device)) {
        Log::writesToTerminal = false;
        driver_.options.renderMode = rt::Renderer::RenderMode::None;
        driver_.options.storageFolder = folder + "/" + std::to_string(device);
        const bool isNew = !std::filesystem::exists(driver_.options.storageFolder);
        driver_.options.width = 270; // a small window, because drawing takes most of the start time
        driver_.options.height = 480;
        driver_.addGame = [] { rt::stage().overlay().add(rt::make<PrePreloaderMobile>()); };
        world::connectModules(world_, driver_.fakeDevice);
        if (!hasSaveServer_) world_.serverSettings().set("mobile", "");
        std::string guest = guestIds[device][!isNew && random_.chance(0.3)];
        // If one of the two guests has received a reward since the last check, or has logged in to an account, the test must
        // continue with that guest.
        for (const std::string& each : guestIds[device])
            if (accountBooks_["no/" + each]["due"].boolean() || world_.serverData("offered").has(each)) guest = each;
        driver_.preparations.push_back([this, left, isNew, guest] {
            ServerConfig::useSettings(world_.serverSettings());
            if (left.exists()) rt::setWallClock(left["clock"].number() + 5);
            if (!isNew) return;
            rt::dataStores().open(SharedManager::KEY_UINFO).set("advid", "device-" + std::to_string(device_));
            storeGuestProgress(random_.chance(0.5) ? 1 : 6, startGold);
            setExpectedSave("no/" + guest, Connection::load());
        });
        if (!isNew) changeServerConditions();
        if (!isNew && random_.chance(0.2)) driver_.network = rt::NetworkAccess::Off;
        world_.serverData("game services").set("player", guest);
        copyOrders("orders of " + std::to_string(device), "orders"); // each device has its own list of purchases
        driver_.start();
        for (int second = 0; second < 30 && !GameTest::isReady(); ++second) driver_.run(1);
        finishAction("start", 6);
    }

    void doRandomAction() {
        const int kind = random_.integerBelow(18);
        if (kind == 0) return changeServerConditions();
        if (kind == 1) return setOnline(random_.chance(0.6));
        if (kind == 2) return logIn(players[random_.integerBelow(int(std::size(players)))]);
        const std::string owner = currentSaveOwner();
        const bool leaves = kind == 3;
        // If the account may still get the guest's progress, complete this transfer before the logout. After the logout, the
        // player continues as the guest, and the guest's progress can change.
        if (leaves && Connection::mayAccountGetGuestProgress()) uploadAndCheckSave();
        if (kind == 4 || kind == 5)
            buyInWindow();
        else if (kind == 6 || kind == 7)
            spinWheel();
        else if (kind == 8)
            resolveSaveConflict();
        else if (kind == 9)
            playOnOtherDevice();
        else if (kind == 10 || kind == 11)
            acceptGift();
        else if (kind == 12 || kind == 13)
            uploadAndCheckSave();
        else
            startRandomAction();
        if (leaves)
            recordLostAnswer(owner), Networking::connectTo("no"); // the logout cancels all commands that wait for a response
        if (random_.chance(0.1)) letDeviceSleep();
        finishAction(leaves ? "and logs out" : "", leaves ? 4 : 1.5, owner);
    }

    [[noreturn]] void failAndExit(const std::string& why) {
        ADD_FAILURE() << why << "\n" << driver_.visibleTexts() << actionLog_;
        saveAndExit();
    }

    // Ends the process without warning, as if the system had killed the game. In most cases, the function first starts an action,
    // and ends the process in the middle of it. The game must then have saved the action completely or not at all.
    [[noreturn]] void killGame() {
        recordLostAnswer(currentSaveOwner());
        if (random_.chance(0.7)) {
            const std::string owner = currentSaveOwner();
            const bool hasWon = random_.chance(0.3);
            hasWon ? winWithoutSeeingResults() : startRandomAction();
            const std::vector<SaveChange> begun = expectedChanges_;
            for (int frames = random_.integerBelow(4); frames > 0; --frames) {
                std::this_thread::sleep_for(std::chrono::milliseconds(2));
                rt::app().step();
            }
            for (std::size_t i = 0; i < begun.size(); ++i) {
                // The game stores a win before it shows the results, so the win must not be lost.
                const bool isSure = hasWon && i + 1 == begun.size();
                isSure ? recordChange(owner, begun[i]) : recordUncertainChange(owner, begun[i]);
            }
            // The server may still execute the pending commands after the game has ended. `markAsShared` makes the test accept
            // that the account then contains more than expected.
            if (rt::http().hasPendingRequests()) markAsShared(owner);
        }
        saveAndExit();
    }

    // Checks that the save of every account agrees with the server's data, and that the player has received everything that was
    // paid for.
    [[noreturn]] void checkAllAccounts(bool isLast) {
        world_.setServerCondition({Condition::Up});
        setOnline(true);
        for (const world::Player& player : players) {
            Networking::connectTo("no");
            finishAction("logs out", 4);
            if (!accountBooks_.has(player.network + "/" + player.id)) continue;
            logIn(player);
            if (PellSocApi::isNO()) continue; // `logIn` has skipped this account
            EXPECT_EQ(currentSaveOwner(), player.network + "/" + player.id) << actionLog_;
            uploadAndCheckSave();
        }
        Networking::connectTo("no");
        finishAction("logs out", 4);
        uploadAndCheckSave();
        driver_.sendToBackground();
        driver_.bringToForeground();
        finishAction("comes back", 4);
        for (const Value orders = world_.serverData("orders"); const auto& [id, order] : orders.members())
            EXPECT_TRUE(order["finished"].boolean()) << order["buyer"].text() << " must receive the order " << id << "\n"
                                                     << actionLog_;
        for (const world::Player& player : players) {
            Value account = world::account(world_, player.network, player.id);
            if (Connection::findAccountSave(player.network, player.id)["have_failed_try"].boolean()) account.remove("paid_spins");
            EXPECT_TRUE(!isLast || account["paid_spins"].integer() == 0)
                << "player " << player.id << " must get the wheel spins that were paid for\n"
                << actionLog_;
        }
        saveAndExit();
    }

private:
    static std::string currentSaveOwner() { return PellSocApi::network() + "/" + Connection::ownerIdOfSave(); }
    static Value accountOnServer(world::World& world) {
        const std::string player = PellSocApi::isNO() ? MobileDevicePropertiesUtil::getSomeID() : Connection::ownerIdOfSave();
        return world::account(world, PellSocApi::network(), player);
    }

    // -- the books: what each account should contain
    //
    // For each account, the books contain a record with these members:
    // - `states`: a list of possible contents of the account; the account must be equal to one of them
    // - `open`: the devices that may not have uploaded all their changes of this account yet
    // - `by`: the device that has made the last change
    // - `lost`: true if a response was lost
    // - `shared`: true if more than one device, or the server itself, has changed the account
    // - `awaits`: only if the account should still receive a guest's progress; the device on which this guest plays
    // - `due`: only for guests; true if the guest has received a reward from the server since the last check
    //
    // If `lost` and `shared` are both true, the account may also contain more gold, items or levels than the test expects.

    void setExpectedSave(const std::string& owner, const Value& save) {
        const Value state = PlayerSave::selectMembers(save, {"user", "user_boosters", "levels"}).copy();
        accountBooks_.set(owner, Value::record({{"states", Value::list({state})}, {"open", Value::record()}}));
    }
    void recordChange(const std::string& owner, const SaveChange& change) {
        const Value states = accountBooks_[owner]["states"];
        for (const Value& state : states.items()) change(state);
        accountBooks_[owner]["open"].set(std::to_string(device_), true);
        if (accountBooks_[owner]["by"].integer(device_) != device_) markAsShared(owner);
        accountBooks_[owner].set("by", device_);
        if (!owner.starts_with("no/")) return;
        // An account may still receive this guest's progress, which now includes this change. `markAsShared` makes the test
        // accept the change in that account, too.
        for (const auto& [account, book] : accountBooks_.members())
            if (book["awaits"].integer(-1) == device_) markAsShared(account);
    }
    // Records a change that may not reach the account. From now on, the test accepts the account with and without this change.
    void recordUncertainChange(const std::string& owner, const SaveChange& change) {
        const Value before = accountBooks_[owner]["states"].copy();
        recordChange(owner, change);
        for (const Value& state : before.items()) accountBooks_[owner]["states"].push(state);
    }
    void recordLostAnswer(const std::string& owner) {
        if (accountBooks_.has(owner)) accountBooks_[owner].set("lost", true);
    }
    void markAsShared(const std::string& owner) { accountBooks_[owner].set("shared", true); }
    // Returns true if responses can get lost. In this case, the game does not know which commands the server has carried out.
    bool canLoseAnswers() const {
        return std::ranges::any_of(std::array{"game", "save"}, [this](const char* peer) {
            const Condition present = world_.serverCondition(peer);
            return present.kind != Condition::Up && (present.kind != Condition::Late || present.seconds > 7);
        });
    }
    void copyOrders(const std::string& from, const std::string& to) {
        const Value kept = world_.serverData(from).copy();
        Value orders = world_.serverData(to);
        orders.clear();
        for (const auto& [id, order] : kept.members()) orders.set(id, order);
    }
    // Adds the gold of each finished order to `accountBooks_`, so that the test expects this gold in the account that has paid.
    // Counts each order only once.
    void recordFinishedOrders(const std::string& payer) {
        const Value orders = world_.serverData("orders");
        for (auto [id, order] : orders.members()) {
            if (!order.has("buyer")) order.set("buyer", payer);
            accountBooks_[order["buyer"].text()]["open"].set(std::to_string(device_), true);
            if (!order["finished"].boolean() || order["counted"].boolean()) continue;
            order.set("counted", true);
            if (order["product_id"].text().ends_with(goods_.goldPack))
                recordChange(order["buyer"].text(), goldAndItemsChange(goods_.gold));
        }
    }

    void changeServerConditions() {
        // `Refusal` must stay at the end of this list, because the server "verify" never gets the last condition.
        constexpr Condition kinds[] = {{Condition::Up},          {Condition::Up},          {Condition::Up},
                                       {Condition::Down},        {Condition::Truncated},   {Condition::InvalidResponse},
                                       {Condition::ServerError}, {Condition::WrongStatus}, {Condition::Late, 3},
                                       {Condition::Late, 9},     {Condition::Refusal}};
        for (const char* const peer : {"game", "save", "verify"}) {
            world_.setServerCondition(kinds[random_.integerBelow(int(std::size(kinds)) - (peer == std::string("verify")))], peer);
            actionLog_ += fmt::format("the server {} gets the condition {}; ", peer, int(world_.serverCondition(peer).kind));
        }
    }
    void setOnline(bool on) {
        driver_.setNetwork(on ? rt::NetworkAccess::Loopback : rt::NetworkAccess::Off);
        finishAction(on ? "online" : "offline", 10);
    }

    void logIn(const world::Player& player) {
        if (PellSocApi::network() == player.network || !NetworkChecker::isOnline()) return;
        const std::string owner = player.network + "/" + player.id;
        // If a guest has logged in to this account on the other device, the account may not have received the guest's progress
        // yet. So do not log in to the account on this device.
        if (accountBooks_[owner]["awaits"].integer(device_) != device_) return;
        if (Connection::mayAccountGetGuestProgress()) uploadAndCheckSave();
        world::addPlayer(world_, player);
        // Only the first account to which a guest logs in can receive the guest's progress.
        const std::string known = Networking::gameService ? Networking::gameService->playerId : "";
        const std::string guest = known.empty() ? Connection::ownerIdOfSave("no") : known;
        const Value progress = Connection::findAccountSave("no", guest);
        const bool isFirst = !world_.serverData("offered").has(guest),
                   takesOver = isFirst && progress["user"]["level"].integer() > 1;
        if (takesOver && accountBooks_.has(owner)) return;
        // The login does not transfer the guest's unconfirmed changes and pending gifts to the account. So let the servers
        // process them before the login.
        if (isFirst) {
            uploadAndCheckSave();
            changeServerConditions();
            for (const Value orders = world_.serverData("orders"); auto [id, order] : orders.members())
                if (order["buyer"].text() == "no/" + guest && !order["finished"].boolean()) order.set("buyer", owner);
        }
        const Value his = Connection::findAccountSave("no", guest);
        if (!accountBooks_.has(owner))
            setExpectedSave(owner, takesOver ? his : world::account(world_, player.network, player.id));
        // The save server replaces the account's progress with the guest's progress. If the save server fails, the game adds the
        // guest's gold to the account's gold.
        if (takesOver) {
            const auto coinsOf = [](const Value& save) { return save["user"]["coins"].integer(); };
            recordUncertainChange(owner,
                                  goldAndItemsChange(startGold - std::min(coinsOf(Connection::createNewSave()), coinsOf(his))));
            accountBooks_[owner]["open"].set(std::to_string(device_), true);
            accountBooks_[owner].set("awaits", device_);
        }
        // The save server decides at this login whether the account gets the guest's progress. If the server's response is lost,
        // the game decides this later. By then, the guest may have made more progress. `markAsShared` makes the test accept this
        // additional progress.
        if (isFirst && !takesOver) markAsShared(owner);
        world_.serverData("offered").set(guest, true);
        Networking::connectTo(player.network);
        finishAction("logs in as " + owner, 4);
    }

    // Lets the device sleep. The game gets the responses to its pending commands after the device has woken up.
    void letDeviceSleep() {
        // Sleep for less than a day, because the test does not expect the free boosters that the player gets on the next day.
        const int seconds = 11 + random_.integerBelow(7200);
        actionLog_ += fmt::format("the device sleeps for {} s; ", seconds);
        rt::app().step(rt::ticks(seconds));
    }

    // Starts a random action and stores the expected changes of the account in `expectedChanges_`.
    void startRandomAction() {
        const auto own = AccountTest::shopItem(goods_.item);
        const int kind = Main::player.life < 2 ? 0 : random_.integerBelow(8), level = Main::player.level();
        const OwnedCallback<> refused(&listener_, [this] { expectedChanges_.clear(); });
        actionLog_ += fmt::format("{} does action {} ", currentSaveOwner(), kind);
        const SaveChange start = [](Value state) { addLives(state, -1); };
        switch (kind) {
        case 0:
            expectedChanges_ = {[](Value state) { goldAndItemsChange(-29)(state), addLives(state, 5); }};
            return void(Connection::buyBoosterForSeeds(AccountTest::shopItem(ShopListItems::LIFE), {}, refused));
        case 1:
            expectedChanges_ = {goldAndItemsChange(-Connection::priceOf(*own), 3, own->numericId())};
            return void(Connection::buyBoosterForSeeds(own, {}, refused));
        case 2:
            expectedChanges_ = {goldAndItemsChange(-Connection::priceOf(*own, true), 1, own->numericId())};
            return void(Connection::buyLevelBooster(
                own, {&listener_, [this, bought = expectedChanges_] { expectedChanges_ = bought; }}, refused));
        case 3:
            if (isLastBooster(goods_.item)) return;
            expectedChanges_ = {goldAndItemsChange(0, -1, goods_.item)};
            return Connection::updateBooster(goods_.item);
        case 4: expectedChanges_ = {goldAndItemsChange(15)}; return Connection::sendSeeds(15);
        case 5: return orderGold();
        default:
            expectedChanges_ = {start};
            if (kind == 6) expectedChanges_.push_back(prepareWinChange(level));
            Connection::startLevel(Value::record());
            return Connection::endGame(level, 120, kind == 6 ? 0 : 1);
        }
    }

    // Returns the changes that the account gets if the player wins this level.
    SaveChange prepareWinChange(int level) {
        const SaveChange again = [level](Value state) {
            if (state["user"]["level"].integer() > level) world::giveUnlockedBooster(state, level + 1);
        };
        // Until the server has sent the account's data, the player can win old levels again, and may get the free boosters of
        // these levels twice.
        if (TemporarySave::isTemporary(Connection::load())) recordUncertainChange(currentSaveOwner(), again);
        return passedLevelChange(level);
    }

    void orderGold() {
        InAppPurchaseManger::buy(
            Value::record({{"itemName", goods_.goldPack}}), [](const std::string&) {}, [](const std::string&) {});
    }

    // Buys an item in the purchase window, and keeps tapping the button while the purchase is pending. Sometimes the item's sale
    // ends between two taps.
    void buyInWindow() {
        const auto sale = startSale();
        const auto item = sale.empty() ? AccountTest::shopItem(goods_.item) : sale.front();
        changeServerConditions();
        SaveChange bought;
        PurchaseProofPopUp::getInstance().askToBuy(*item, {&listener_, [&] { expectedChanges_ = {bought}; }});
        driver_.run(random_.chance(0.5) ? 2 : 2 * saleSeconds);
        const rt::Point button = driver_.touchPoint("buy_button");
        for (int taps = 0; taps < 6 && PurchaseProofPopUp::isOpen(); ++taps) {
            if (!LevelLoadingPanel::isSpinnerKeptVisible())
                bought = goldAndItemsChange(-Connection::priceOf(*item), item->getCount(), item->numericId());
            driver_.tap(button);
            if (LevelLoadingPanel::isSpinnerKeptVisible()) driver_.pressKey("back");
            driver_.run(random_.integerBelow(4));
        }
        actionLog_ += fmt::format("{} buys {} in a window ", currentSaveOwner(), item->id);
        while (LevelLoadingPanel::isSpinnerKeptVisible()) driver_.run(1);
        Actions::setActions(Value::list());
        world_.serverData("stock").remove("actions");
        PurchaseProofPopUp::hideIfOpen();
    }

    void pressWhenPossible(const std::string& name) {
        for (int tenth = 0; tenth < 300; ++tenth) {
            try {
                return driver_.press(name);
            } catch (const drive::ActionError&) {
                driver_.run(0.1);
            }
        }
        driver_.press(name);
    }

    // Returns true if the player may have only one booster of this kind left. The test must not use the last booster, because the
    // server could then send an empty list of boosters. Other devices ignore an empty list, so they would still show the used
    // booster.
    bool isLastBooster(int id) {
        const auto left = [id](const Value& save) {
            return PlayerSave::boosterEntry(save["user_boosters"], id)["count"].integer();
        };
        return !PellSocApi::isNO() && std::min(left(Connection::load()), left(accountOnServer(world_))) < 2;
    }

    // Starts a sale at the server. Returns the items on sale, or an empty list if the game has not received the sale.
    std::vector<std::shared_ptr<Booster>> startSale() {
        Value item = Value::record({{"id", std::to_string(goods_.item)}, {"discount_price", 50}});
        if (random_.chance(0.5)) item.set("discount_count", 5);
        world_.setServerCondition({Condition::Up}, "game");
        world_.serverData("stock").set(
            "actions",
            Value::list({Value::record({{"end_date", world::World::now() + saleSeconds}, {"boosters", Value::list({item})}})}));
        Connection::syncPlayerData();
        driver_.run(1);
        const auto sale = Actions::getActionsGoods();
        if (sale.empty()) world_.serverData("stock").remove("actions");
        return sale;
    }

    // Spins the wheel of fortune. The spin is free, or costs gold or money.
    void spinWheel() {
        if (PellSocApi::isNO()) return;
        const std::string owner = currentSaveOwner();
        const int way = random_.integerBelow(3), next = random_.integerBelow(3), price = way == 1 ? 25 : 0;
        const SaveChange prizes[] = {goldAndItemsChange(10), goldAndItemsChange(0, 1), [](Value state) { addLives(state, 2); }};
        world::account(world_, PellSocApi::network(), PellSocApi::network_user_id())
            .set("last_turn", way == 0 ? 0 : world::World::now());
        Value wheel = world_.serverData("wheel");
        wheel.set("price", price);
        wheel.set("next", next);
        const int before = wheel["spins"].integer();
        Connection::updateWheelData();
        driver_.run(2);
        WheelDialog::getInstance().showNow();
        driver_.run(2);
        for (const char* const button : {"btnSpin", "btnGold", "btnStore"})
            if (const auto* const offered = driver_.find(button); offered && offered->isVisible()) {
                driver_.press(button);
                break;
            }
        driver_.run(3);
        while (WheelDialog::isRoll || InAppPurchaseManger::isPurchaseRunning()) driver_.run(1);
        driver_.run(1);
        const bool drawn = wheel["spins"].integer() > before, seen = WheelOfFortunePopup::isOpen();
        const bool paysGold =
            drawn && world_.lastRequest("wheel").commandParameters["w_data"].text().find("buy") != std::string::npos;
        actionLog_ +=
            fmt::format("{} spins the wheel (payment {}, prize {}, drawn: {}, seen: {}) ", owner, way, next, drawn, seen);
        const SaveChange won = [=](Value state) { goldAndItemsChange(paysGold ? -price : 0)(state), prizes[next](state); };
        if (seen)
            expectedChanges_ = {won};
        else if (drawn)
            recordUncertainChange(owner, won),
                markAsShared(owner); // the server has given the prize, but the game may not know this yet
        WheelOfFortunePopup::hideIfOpen();
        driver_.run(1);
        WheelDialog::hideIfOpen();
    }

    // Uploads a save from another device. The player must then choose between this save and the save on the device. If bought
    // gold arrives while the player is choosing, the game adds the gold to both saves.
    void resolveSaveConflict() {
        if (!PellSocApi::isNO() || !hasSaveServer_ || !NetworkChecker::isOnline()) return;
        const std::string owner = currentSaveOwner();
        world_.setServerCondition({Condition::Down}, "verify");
        if (random_.chance(0.7)) orderGold(), finishAction("orders", 2, owner);
        for (const char* const peer : {"game", "save"}) world_.setServerCondition({Condition::Up}, peer);
        world_.setServerCondition({random_.chance(0.5) ? Condition::Up : Condition::Late, 3}, "verify");

        Value other = Connection::createNewSave();
        world::giveUnlockedBooster(other, 3);
        for (int level = 1; level < 3; ++level) other["levels"].push(Value::record({{"level_id", level}, {"score", 100}}));
        for (const auto& [name, value] : {std::pair{"level", 3}, {"coins", 700}}) other["user"].set(name, value);
        other["user"].set("uid", Connection::load()["user"]["uid"]);
        other.set("awaited_win", Value::record({{"level", 3}, {"score", 120}})); // a win whose results were never shown
        world::uploadFromOtherDevice(world_, other);
        Connection::sendSaveToMobServer();
        for (int frame = 0; frame < 1200 && !SyncDialog::hasInstance(); ++frame) driver_.run(1.0 / 60);
        recordFinishedOrders(owner);
        driver_.sendToBackground();
        driver_.bringToForeground();
        driver_.run(random_.integerBelow(5));
        // If an account may still get this guest's progress, the player must choose the save on this device. The test expects the
        // account to get the progress in this save.
        const bool isAwaited = Connection::load()["open_offer"].exists();
        const bool takesOther = random_.chance(0.5) && !isAwaited;
        pressWhenPossible(takesOther ? "device2" : "device1");
        pressWhenPossible("btnSelect");
        if (takesOther) passedLevelChange(3)(other), setExpectedSave(owner, other);
        actionLog_ += fmt::format("{} chooses the save of {} ", owner, takesOther ? "the other device" : "this device");
    }

    // The player wins a level, but the game is closed before it shows the results.
    void winWithoutSeeingResults() {
        const int level = Main::player.level();
        expectedChanges_ = {[](Value state) { addLives(state, -1); }, prepareWinChange(level)};
        Connection::startLevel(Value::record());
        Connection::saveWin(level, 120);
    }

    // Changes the account from another device. The server receives these changes immediately.
    void playOnOtherDevice() {
        if (PellSocApi::isNO() || rt::http().hasPendingRequests() || Connection::mayAccountGetGuestProgress()) return;
        const int level = accountOnServer(world_)["user"]["level"].integer();
        const SaveChange changes[] = {goldAndItemsChange(300), goldAndItemsChange(-69, 3), goldAndItemsChange(0, -1),
                                      passedLevelChange(level)};
        const int which = random_.integerBelow(int(std::size(changes)));
        if (which == 2 && isLastBooster(pickId)) return;
        if (which == 1 && accountOnServer(world_)["user"]["coins"].integer() < 69) return;
        const bool wasOpen = accountBooks_[currentSaveOwner()]["open"][std::to_string(device_)].boolean();
        changes[which](accountOnServer(world_));
        recordChange(currentSaveOwner(), changes[which]);
        accountBooks_[currentSaveOwner()]["open"].set(std::to_string(device_), wasOpen);
        markAsShared(currentSaveOwner());
        actionLog_ += fmt::format("another device makes change {} to {}; ", which, currentSaveOwner());
    }

    // Accepts a gift, a friend's booster or a tournament prize. Only the server knows the contents.
    void acceptGift() {
        const std::string owner = currentSaveOwner();
        const int kind = PellSocApi::isNO() ? 2 : random_.integerBelow(3);
        Value account = accountOnServer(world_);
        const std::string id = Connection::ownerIdOfSave();
        const auto isTaken = [&] {
            if (kind == 0) return account["gifts"].empty();
            if (kind == 1) return account["mail_in"].empty();
            return account["miner"]["stars"].integer() == 0;
        };
        if (kind == 0) {
            account.set("gifts", Value::list());
            world::sendGift(world_, PellSocApi::network(), "0", id, Value::record({{"seeds", 20}, {"booster_2", 1}}));
            Connection::openGift(account["gifts"][0]["r_id"].integer());
        } else if (kind == 1) {
            account.set("mail_in", Value::list());
            world::sendMail(world_, PellSocApi::network(), "7", id, Connection::FRIEND_REQUEST_SEND, pickId);
            Connection::acceptRequest(account["mail_in"][0]);
        } else {
            account.set("miner", Value::record({{"stars", 99999}, {"round_ends", 1}}));
            Connection::getTopMinerGame();
        }
        driver_.run(2);
        for (int late = 0; late < 60 && rt::http().hasPendingRequests(); ++late) driver_.run(1);
        const SaveChange given[] = {goldAndItemsChange(20, 1), goldAndItemsChange(0, 1), goldAndItemsChange(500)};
        if (isTaken()) recordChange(owner, given[kind]), markAsShared(owner);
        if (isTaken() && PellSocApi::isNO()) accountBooks_[owner].set("due", true);
        actionLog_ += fmt::format("{} takes a present of kind {} (received: {}); ", owner, kind, isTaken());
        if (kind == 2) account.remove("miner");
        Dialog::hideAll();
        driver_.run(1);
    }

    // Uploads the save. Then checks that the save is equal to the server's copy and to one of the states that the test expects.
    void uploadAndCheckSave() {
        const std::string owner = currentSaveOwner();
        world_.setServerCondition({Condition::Up});
        // Remove the guest's save from the server. Otherwise, the player may have to choose between this save and the save on the
        // device.
        for (const char* const choice : {"save", "guest"}) world_.serverData("guest copy").remove(choice);
        setOnline(true);
        for (int twice = 0; twice < 2; ++twice) {
            PellSocApi::isNO() ? Connection::sendSaveToMobServer() : Connection::syncPlayerData();
            finishAction("agrees", 2);
        }
        if (currentSaveOwner() != owner || !accountBooks_.has(owner)) return;
        EXPECT_FALSE(TemporarySave::isTemporary(Connection::load())) << actionLog_;
        if (hasSaveServer_ || !PellSocApi::isNO()) { // without a save server, the guest's save is only on this device
            EXPECT_EQ(possessionsText(accountOnServer(world_)), AccountTest::myPossessions())
                << owner << "\n"
                << actionLog_ << "\nrequests: " << world_.requestNames("game,save");
        }
        Value book = accountBooks_[owner], open_ = book["open"];
        open_.remove(std::to_string(device_));
        const Value has = Connection::load();
        if (open_.empty()) {
            checkSave(owner, has);
            setExpectedSave(owner, has);
        }
        if (testing::Test::HasFailure()) saveAndExit();
    }

    void finishAction(const std::string& what, double seconds, std::string owner = {}) {
        if (canLoseAnswers()) recordLostAnswer(currentSaveOwner());
        driver_.run(seconds);
        for (int late = 0; late < 60 && (rt::http().hasPendingRequests() || InAppPurchaseManger::isPurchaseRunning()); ++late)
            driver_.run(1);
        actionLog_ += what + "; ";
        for (const SaveChange& step : std::exchange(expectedChanges_, {})) recordChange(owner, step);
        recordFinishedOrders(owner.empty() ? currentSaveOwner() : owner);
        if (!accountBooks_.has(currentSaveOwner()) && PellSocApi::isNO())
            setExpectedSave(currentSaveOwner(), Connection::createNewSave()); // a new guest
        if (canLoseAnswers()) recordLostAnswer(currentSaveOwner());
        // The game must show the values in the save. Only the number of lives may differ: the save may already contain a refilled
        // life that the game does not show yet.
        const Value saved = Connection::load()["user"];
        EXPECT_EQ(Main::player.level(), saved["level"].integer()) << actionLog_;
        EXPECT_EQ(Main::player.coins(), saved["coins"].integer()) << actionLog_;
        EXPECT_LE(Main::player.life, saved["life"].integer()) << actionLog_;
        if (testing::Test::HasFailure()) saveAndExit();
    }

    void checkSave(const std::string& owner, const Value& save) {
        const Value states = accountBooks_[owner]["states"];
        const bool hasMore = accountBooks_[owner]["lost"].boolean() && accountBooks_[owner]["shared"].boolean();
        const auto isRight = [&](const Value& state) {
            return hasMore ? hasAtLeast(save, state) : countPossessions(save) == countPossessions(state);
        };
        std::string possible;
        for (const Value& state : states.items()) possible += "\n  " + possessionsText(state);
        EXPECT_TRUE(std::ranges::any_of(states.items(), isRight))
            << owner << " has " << possessionsText(save) << ", but must have " << (hasMore ? "at least" : "exactly")
            << " what one of these states contains:" << possible << "\n"
            << actionLog_;
    }

    [[noreturn]] void saveAndExit() {
        recordFinishedOrders(currentSaveOwner());
        const auto locked = world_.lock();
        copyOrders("orders", "orders of " + std::to_string(device_));
        std::ofstream(folder_ + "/left.json") << rt::json::write(Value::record(
            {{"world", world_.savedData()}, {"books", accountBooks_}, {"clock", rt::wallClock()}, {"story", actionLog_}}));
        std::fflush(nullptr);
        std::_Exit(testing::Test::HasFailure());
    }

    const std::string folder_;
    const int device_;
    const bool hasSaveServer_; // false in every third run
    const Goods& goods_ = goodsByDevice[device_];
    world::World world_;
    drive::Driver driver_;
    Value accountBooks_; // for each account, a record of what the account should contain
    rt::Random random_;
    rt::CallbackOwner listener_;
    std::vector<SaveChange> expectedChanges_;
    std::string actionLog_;
};

} // namespace

TEST(RandomPlayOnTwoDevices, NoProgressIsLostOrCountedTwice) {
    if (!rt::programFiles().exists("host/config_prod.json")) GTEST_SKIP() << "the target \"assets\" is not built";
    const auto setting = [](const char* name) { return std::getenv(name) ? std::atoi(std::getenv(name)) : 1; };
    // The number of the first run, and the number of runs.
    const int first = setting("HOLLYFEN_LEDGER_FIRST"), runs = setting("HOLLYFEN_LEDGER_RUNS");
    const std::filesystem::path folder = scratchPath("ledger");
    // The child processes inherit this parsed layout. Parsing it again would take a third of the time of each start.
    UIParser::loadLayoutRecord("PreloaderMobInt");
    // Describes the runs that have failed. The test reports them only at the end. Otherwise, all later child processes would
    // inherit the reported failure, and would fail too.
    std::string failed;
    for (int run = first; run < first + runs; ++run) {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
        for (int number = 0; number < processesPerRun + int(std::size(checkedDevices)); ++number) {
            std::fflush(nullptr);
            const pid_t child = fork();
            if (child == 0) {
                const std::string left = (std::stringstream() << std::ifstream(folder / "left.json").rdbuf()).str();
                const bool isAudit = number >= processesPerRun;
                const int device = isAudit ? checkedDevices[number - processesPerRun]
                                           : rt::Random(std::uint64_t(run * 10 + number)).integerBelow(2);
                GameProcess life(folder, device, rt::json::parse(left).value_or(Value()), std::uint64_t(run * 10 + number));
                if (isAudit) life.checkAllAccounts(number + 1 == processesPerRun + int(std::size(checkedDevices)));
                try {
                    for (int action = 0; action < actionsPerProcess; ++action) life.doRandomAction();
                } catch (const drive::ActionError& refusal) {
                    life.failAndExit(refusal.what());
                }
                life.killGame();
            }
            int status = -1;
            waitpid(child, &status, 0);
            if (status == 0) continue;
            failed += fmt::format("run {}, life {}, status {}; ", run, number, status);
            break;
        }
    }
    std::filesystem::remove_all(folder);
    EXPECT_EQ(failed, "");
}
