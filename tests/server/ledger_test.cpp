#include "server/AccountTest.h"

#include "Project.h"
#include "assets/Deployment.h"
#include "base/log/Log.h"
#include "data/Actions.h"
#include "notices/SyncDialog.h"
#include "play/Progress.h"
#include "runtime/data/Random.h"
#include "server/InterimSave.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "shop/PurchaseProofPopUp.h"
#include "shop/billing/InAppPurchaseManger.h"
#include "shop/billing/Product.h"
#include "shop/wheel/WheelDialog.h"
#include "shop/wheel/WheelOfFortunePopup.h"
#include "toolkit/UIParser.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "world/Modules.h"
#include "world/SaveServer.h"
#include "world/Shop.h"

#include <fstream>
#include <set>
#include <sstream>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

// Random play on several accounts, with books kept beside it. Each life of the game is a process of its own that is cut off
// without a word; the world and the books go on to the next one through a file. HOLLYFEN_LEDGER_RUNS says how many runs,
// HOLLYFEN_LEDGER_FIRST the number of the first.
using namespace hollyfen;
using rt::Value;

namespace {

using Networking = MobileNetworkingManager;
using Condition = world::Condition;
using Change = std::function<void(Value state)>; // of a record in the form of a save

constexpr int livesInARun = 3, actionsInALife = 12, gold = 5000, beginnersGold = 30, pick = ShopListItems::BOOST_PICK;
constexpr int saleSeconds = 10; // the game's clock may lie behind by as much as an answer takes
constexpr const char* coinsPack = "coins_pack_100";
const std::string guests[] = {"g1", "g2"}; // as the game services know them
const world::Player players[] = {{"fbm", "1", 1, gold, 0, 0}, {"fbm", "2", 1, gold, 0, 0}, {"vkm", "1", 1, gold, 0, 0}};

void addLife(const Value& state, int count) {
    state["user"].set("life", std::clamp(state["user"]["life"].integer() + count, 0, 5));
}

Change gain(int coins, int count = 0, int item = pick) {
    return [=](Value state) {
        world::add(state["user"], "coins", coins);
        Value entry = world::itemOf(state, item);
        entry.set("count", std::max(0, entry["count"].integer() + count));
    };
}

Change pass(int level) {
    return [level](Value state) {
        addLife(state, 1);
        if (int(state["levels"].size()) < level) state["levels"].push(level);
        if (state["user"]["level"].integer() != level) return;
        state["user"].set("level", level + 1);
        world::giveWhatOpens(state, level + 1);
    };
}

class Life {
public:
    Life(const std::string& folder, const Value& left, std::uint64_t seed)
        : folder_(folder), world_(left["world"]), books_(left["books"].isRecord() ? left["books"] : Value::record()),
          chance_(seed), story_(fmt::format("life {}: ", seed)) {
        Log::toTerminal = false;
        driver_.options.mode = rt::Renderer::Mode::None;
        driver_.options.storage = folder;
        driver_.options.width = 270; // most of a start is the drawing of its windows
        driver_.options.height = 480;
        driver_.game = [] { rt::stage().above().add(rt::make<PrePreloaderMobile>()); };
        world::connect(world_, driver_.devices);
        driver_.preparations.push_back([this, left] {
            Deployment::use(world_.servers());
            if (left.exists()) return rt::setWallClock(left["clock"].number() + 5);
            storeGuestProgress(chance_.chance(0.5) ? 1 : 6, gold);
            open("no/" + guests[0], Connection::load());
        });
        if (left.exists()) shakeServers();
        if (left.exists() && chance_.chance(0.2)) driver_.network = rt::Network::Off;
        world_.state("game services").set("player", guests[left.exists() && chance_.chance(0.3)]);
        driver_.start();
        for (int second = 0; second < 30 && !GameTest::isReady(); ++second) driver_.run(1);
        settle("start", 6);
    }

    void act() {
        const int kind = chance_.below(14);
        if (kind == 0) return shakeServers();
        if (kind == 1) return setOnline(chance_.chance(0.6));
        if (kind == 2) return logIn(players[chance_.below(int(std::size(players)))]);
        const std::string owner = present();
        const bool leaves = kind == 3;
        if (kind == 4 || kind == 5)
            buyInWindow();
        else if (kind == 6 || kind == 7)
            spin();
        else if (kind == 8)
            chooseDevice();
        else
            begin();
        if (leaves) Networking::connectTo("no");
        settle(leaves ? "and logs out" : "", leaves ? 4 : 1.5, owner);
    }

    [[noreturn]] void giveUp(const std::string& why) {
        ADD_FAILURE() << why << "\n" << driver_.texts() << story_;
        end();
    }

    // What he has begun last may count or not, but not by half.
    [[noreturn]] void kill() {
        if (chance_.chance(0.7)) {
            const std::string owner = present();
            const bool hasWon = chance_.chance(0.3);
            hasWon ? cutOffWin() : begin();
            const std::vector<Change> begun = steps_;
            for (int frames = chance_.below(4); frames > 0; --frames) {
                std::this_thread::sleep_for(std::chrono::milliseconds(2));
                rt::app().step();
            }
            for (std::size_t i = 0; i < begun.size(); ++i) {
                const bool isSure = hasWon && i + 1 == begun.size(); // the results are still to come, and the win counts
                isSure ? book(owner, begun[i]) : doubt(owner, begun[i]);
            }
        }
        end();
    }

    // With all servers well, every account must hold at the server what it holds here, and nothing that was paid for is open.
    [[noreturn]] void audit() {
        world_.set({Condition::Up});
        setOnline(true);
        for (const world::Player& player : players) {
            Networking::connectTo("no");
            settle("logs out", 4);
            if (!books_.has(player.network + "/" + player.id)) continue;
            logIn(player);
            if (PellSocApi::isNO()) continue; // he would take over what the guest has
            EXPECT_EQ(present(), player.network + "/" + player.id) << story_;
            EXPECT_EQ(holdings(world::account(world_, player.network, player.id)), AccountTest::mine()) << story_;
        }
        driver_.background();
        driver_.foreground();
        settle("comes back", 4);
        for (const Value orders = world_.state("orders"); const auto& [id, order] : orders.members())
            EXPECT_TRUE(order["finished"].boolean()) << id << " of " << order["buyer"].text() << "\n" << story_;
        for (const world::Player& player : players) {
            const Value save = Connection::saveOf(player.network, player.id);
            const int spins = world::account(world_, player.network, player.id)["paid_spins"].integer();
            EXPECT_TRUE(spins == 0 || save["have_failed_try"].boolean()) << player.id << "\n" << story_;
        }
        for (const std::string& guest : guests)
            if (books_.has("no/" + guest)) check("no/" + guest, Connection::saveOf("no", guest));
        end();
    }

private:
    static std::string present() { return PellSocApi::network() + "/" + Connection::ownerOf(); }
    void open(const std::string& owner, const Value& save) {
        books_.set(owner, Value::list({SaveRecord::some(save, {"user", "user_boosters", "levels"}).copy()}));
    }
    void book(const std::string& owner, const Change& change) {
        const Value states = books_[owner];
        for (const Value& state : states.items()) change(state);
    }
    void doubt(const std::string& owner, const Change& change) { // it may count or not
        const Value before = books_[owner].copy();
        book(owner, change);
        for (const Value& state : before.items()) books_[owner].push(state);
    }
    // The gold of an order comes once, whenever it is confirmed, and to him who has paid.
    void countOrders(const std::string& payer) {
        const Value orders = world_.state("orders");
        for (auto [id, order] : orders.members()) {
            if (!order.has("buyer")) order.set("buyer", payer);
            if (!order["finished"].boolean() || order["counted"].boolean()) continue;
            order.set("counted", true);
            if (order["product_id"].text().ends_with(coinsPack)) book(order["buyer"].text(), gain(100));
        }
    }

    void shakeServers() {
        constexpr Condition kinds[] = {
            {Condition::Up},      {Condition::Up},       {Condition::Up},    {Condition::Down},
            {Condition::Cut},     {Condition::Nonsense}, {Condition::Fault}, {Condition::Slip},
            {Condition::Late, 3}, {Condition::Late, 9}}; // longer than a spinner, and than the game waits
        for (const char* const peer : {"game", "save", "verify"}) {
            world_.set(kinds[chance_.below(int(std::size(kinds)))], peer);
            story_ += fmt::format("{} is {}; ", peer, int(world_.condition(peer).kind));
        }
    }
    void setOnline(bool on) {
        driver_.setNetwork(on ? rt::Network::Loopback : rt::Network::Off);
        settle(on ? "online" : "offline", 10);
    }

    void logIn(const world::Player& player) {
        if (PellSocApi::network() == player.network || !NetworkChecker::getInstance().networkAvailable(false)) return;
        const std::string owner = player.network + "/" + player.id;
        world::join(world_, player);
        // The first account to which a guest logs in may take over his progress.
        const std::string known = Networking::gameService ? Networking::gameService->uid : "";
        const std::string guest = known.empty() ? Connection::ownerOf("no") : known;
        const Value progress = Connection::saveOf("no", guest);
        const bool isFirst = !world_.state("offered").has(guest), takesOver = isFirst && progress["user"]["level"].integer() > 1;
        if (takesOver && books_.has(owner)) return;
        if (isFirst) world_.set({Condition::Up}, "save");   // or the guest's progress would stay on offer to him
        if (takesOver) world_.set({Condition::Up}, "game"); // or the books would not know whose levels he plays
        if (!books_.has(owner)) open(owner, takesOver ? progress : world::account(world_, player.network, player.id));
        world_.state("offered").set(guest, true);
        Networking::connectTo(player.network);
        settle("logs in as " + owner, 4);
    }

    // Leaves in `steps_` what it should do to the account.
    void begin() {
        const auto item = AccountTest::item;
        const int kind = Main::player.life < 2 ? 0 : chance_.below(8), level = Main::player.level();
        const OwnedCall<> refused(&listener_, [this] { steps_.clear(); });
        story_ += fmt::format("{} does {} ", present(), kind);
        const Change start = [](Value state) { addLife(state, -1); };
        switch (kind) {
        case 0:
            steps_ = {[](Value state) { gain(-29)(state), addLife(state, 5); }};
            return void(Connection::buyBoosterForSeeds(item(ShopListItems::LIFE), {}, refused));
        case 1: steps_ = {gain(-69, 3)}; return void(Connection::buyBoosterForSeeds(item(pick), {}, refused));
        case 2:
            steps_ = {gain(-29, 1)};
            return void(Connection::buyLevelBooster(item(pick), {&listener_, [this] { steps_ = {gain(-29, 1)}; }}, refused));
        case 3: steps_ = {gain(0, -1)}; return Connection::updateBooster(pick);
        case 4: steps_ = {gain(15)}; return Connection::sendSeeds(15);
        case 5: return order();
        default:
            steps_ = {start};
            if (kind == 6) steps_.push_back(pass(level));
            Connection::startLevel(Value::record());
            return Connection::endGame(level, 120, kind == 6 ? 0 : 1);
        }
    }

    static void order() {
        InAppPurchaseManger::buy(
            Value::record({{"itemName", coinsPack}}), [](const std::string&) {}, [](const std::string&) {});
    }

    // He taps on while the order runs. What he buys may be on sale, and the sale may end under his finger.
    void buyInWindow() {
        const auto goods = holdSale();
        const auto item = goods.empty() ? AccountTest::item(pick) : goods[std::size_t(chance_.below(int(goods.size())))];
        shakeServers();
        Change bought;
        PurchaseProofPopUp::getInstance().proof(*item, {&listener_, [&] { steps_ = {bought}; }});
        driver_.run(chance_.chance(0.5) ? 2 : 2 * saleSeconds);
        const rt::Point button = driver_.at("buy_button");
        for (int taps = 0; taps < 6 && PurchaseProofPopUp::isOpen(); ++taps) {
            if (!LevelLoadingPanel::isHeld()) bought = gain(-Connection::priceOf(*item), item->getCount(), item->number());
            driver_.tap(button);
            if (LevelLoadingPanel::isHeld()) driver_.key("back");
            driver_.run(chance_.below(4));
        }
        story_ += fmt::format("{} buys {} in a window ", present(), item->id);
        while (LevelLoadingPanel::isHeld()) driver_.run(1);
        Actions::setActions(Value::list());
        world_.state("stock").remove("actions");
        PurchaseProofPopUp::hideIfAny();
    }

    void pressOnceItAnswers(const std::string& name) {
        for (int tenth = 0; tenth < 300; ++tenth) {
            try {
                return driver_.press(name);
            } catch (const drive::Refusal&) {
                driver_.run(0.1);
            }
        }
        driver_.press(name);
    }

    // What is on sale, where the game has heard of it.
    std::vector<std::shared_ptr<Booster>> holdSale() {
        const Value few = Value::record({{"id", "2"}, {"discount_price", 50}, {"discount_count", 5}}),
                    usual = Value::record({{"id", "3"}, {"discount_price", 60}});
        world_.set({Condition::Up}, "game");
        world_.state("stock").set("actions", Value::list({Value::record({{"end_date", world::World::now() + saleSeconds},
                                                                         {"boosters", Value::list({few, usual})}})}));
        Connection::up();
        driver_.run(1);
        const auto goods = Actions::getActionsGoods();
        if (goods.empty()) world_.state("stock").remove("actions");
        return goods;
    }

    // Free, for gold or paid for, as the server lets him.
    void spin() {
        if (PellSocApi::isNO()) return;
        const std::string owner = present();
        const int way = chance_.below(3), next = chance_.below(3), price = way == 1 ? 25 : 0;
        const Change prizes[] = {gain(10), gain(0, 1), [](Value state) { addLife(state, 2); }};
        world::account(world_, PellSocApi::network(), PellSocApi::network_user_id())
            .set("last_turn", way == 0 ? 0 : world::World::now());
        Value wheel = world_.state("wheel");
        wheel.set("price", price);
        wheel.set("next", next);
        const int before = wheel["spins"].integer();
        Connection::updateWheelData();
        driver_.run(2);
        WheelDialog::getInstance().showNow();
        driver_.run(2);
        for (const char* const button : {"btnSpin", "btnGold", "btnStore"})
            if (const auto* const offered = driver_.find(button); offered && offered->visible()) {
                driver_.press(button);
                break;
            }
        driver_.run(3);
        while (WheelDialog::isRoll || InAppPurchaseManger::isOrdering()) driver_.run(1);
        driver_.run(1);
        const bool drawn = wheel["spins"].integer() > before, seen = WheelOfFortunePopup::isOpen();
        const bool paysGold = drawn && world_.last("wheel").record["w_data"].text().find("buy") != std::string::npos;
        story_ += fmt::format("{} spins {} for {}: {}{} ", owner, way, next, drawn, seen);
        const Change won = [=](Value state) { gain(paysGold ? -price : 0)(state), prizes[next](state); };
        if (seen)
            steps_ = {won};
        else if (drawn)
            doubt(owner, won); // until the server tells, or hears of what he has won since
        WheelOfFortunePopup::hideIfAny();
        driver_.run(1);
        WheelDialog::hideIfAny();
    }

    // Another device has brought a copy of the guest. What is paid for while he chooses is his with either.
    void chooseDevice() {
        if (!PellSocApi::isNO() || !NetworkChecker::getInstance().networkAvailable(false)) return;
        const std::string owner = present();
        world_.set({Condition::Down}, "verify");
        if (chance_.chance(0.7)) order(), settle("orders", 2, owner);
        world_.set({Condition::Up}, "save");
        world_.set({chance_.chance(0.5) ? Condition::Up : Condition::Late, 3}, "verify");

        Value other = Connection::createNewSave();
        world::giveWhatOpens(other, 3);
        for (int level = 1; level < 3; ++level) other["levels"].push(Value::record({{"level_id", level}, {"score", 100}}));
        for (const auto& [name, value] : {std::pair{"level", 3}, {"coins", 700}}) other["user"].set(name, value);
        other["user"].set("uid", Connection::load()["user"]["uid"]);
        world::uploadFromOtherDevice(world_, other);
        Connection::sendSaveToMobServer();
        for (int frame = 0; frame < 1200 && !SyncDialog::hasInstance(); ++frame) driver_.run(1.0 / 60);
        countOrders(owner);
        driver_.background();
        driver_.foreground();
        driver_.run(chance_.below(5));
        const bool takesOther = chance_.chance(0.5);
        pressOnceItAnswers(takesOther ? "device2" : "device1");
        pressOnceItAnswers("btnSelect");
        if (takesOther) open(owner, other);
        story_ += fmt::format("{} chooses {} ", owner, takesOther);
    }

    // He sees the bombs go off, or "LEVEL COMPLETE!", and no results.
    void cutOffWin() {
        const int level = Main::player.level();
        steps_ = {[](Value state) { addLife(state, -1); }, pass(level)};
        Connection::startLevel(Value::record());
        Connection::keepWin(level, 120);
    }

    void settle(const std::string& what, double seconds, std::string owner = {}) {
        driver_.run(seconds);
        for (int late = 0; late < 60 && (rt::http().busy() || InAppPurchaseManger::isOrdering()); ++late) driver_.run(1);
        story_ += what + "; ";
        for (const Change& step : std::exchange(steps_, {})) book(owner, step);
        countOrders(owner.empty() ? present() : owner);
        if (!books_.has(present()) && PellSocApi::isNO()) open(present(), Connection::createNewSave()); // a guest like any other
        check(present(), Connection::load());
        EXPECT_TRUE(AccountTest::mine().starts_with(
            fmt::format("level {} lives {} gold {} ", Main::player.level(), Main::player.life, Main::player.coins())))
            << story_;
        if (testing::Test::HasFailure()) end();
        endDoubts();
    }

    // Where the device and the server agree, it stays at that.
    void endDoubts() {
        const Value save = Connection::load(), states = books_[present()];
        const auto differs = [mine = holdings(save)](const Value& state) { return holdings(state) != mine; };
        if (InterimSave::is(save)) return;
        if (PellSocApi::isNO() || !differs(world::account(world_, PellSocApi::network(), Connection::ownerOf())))
            std::erase_if(Value(states).items(), differs);
    }

    void check(const std::string& owner, const Value& save) {
        const std::string his = holdings(save);
        std::set<std::string> possible;
        const Value states = books_[owner];
        for (const Value& kept : states.items()) {
            const Value state = kept.copy();
            if (InterimSave::is(save)) gain(beginnersGold - gold)(state); // the rest waits at the server
            possible.insert(holdings(state));
        }
        EXPECT_TRUE(possible.contains(his)) << owner << " has " << his << ", not " << testing::PrintToString(possible) << "\n"
                                            << story_;
    }

    [[noreturn]] void end() {
        countOrders(present());
        const auto locked = world_.lock();
        std::ofstream(folder_ + "/left.json")
            << rt::json::write(Value::record({{"world", world_.saved()}, {"books", books_}, {"clock", rt::wallClock()}}));
        std::fflush(nullptr);
        std::_Exit(testing::Test::HasFailure());
    }

    const std::string folder_;
    world::World world_;
    drive::Driver driver_;
    Value books_; // by owner: all that his account may rightly be
    rt::Random chance_;
    rt::Owner listener_;
    std::vector<Change> steps_;
    std::string story_;
};

} // namespace

TEST(Ledger, NothingIsLostOrCountedTwice) {
    if (!rt::bundle().exists("host/config_prod.json")) GTEST_SKIP() << "the target \"assets\" is not built";
    const auto setting = [](const char* name) { return std::getenv(name) ? std::atoi(std::getenv(name)) : 1; };
    const int first = setting("HOLLYFEN_LEDGER_FIRST"), runs = setting("HOLLYFEN_LEDGER_RUNS");
    const std::filesystem::path folder = scratchPath("ledger");
    UIParser::parse("PreloaderMobInt"); // a third of each start, if every life had to draw it
    std::string failed;                 // told at the end: a life would inherit the failure
    for (int run = first; run < first + runs; ++run) {
        for (const char* const file : {"left.json", "stores.db", "stores.db-wal", "secrets.json"})
            std::filesystem::remove(folder / file);
        for (int number = 0; number <= livesInARun; ++number) {
            std::fflush(nullptr);
            const pid_t child = fork();
            if (child == 0) {
                const std::string left = (std::stringstream() << std::ifstream(folder / "left.json").rdbuf()).str();
                Life life(folder, rt::json::parse(left).value_or(Value()), std::uint64_t(run * 10 + number));
                if (number == livesInARun) life.audit();
                try {
                    for (int action = 0; action < actionsInALife; ++action) life.act();
                } catch (const drive::Refusal& refusal) {
                    life.giveUp(refusal.what());
                }
                life.kill();
            }
            int status = -1;
            waitpid(child, &status, 0);
            if (status == 0) continue;
            failed += fmt::format("run {} in life {} ({}); ", run, number, status);
            break;
        }
    }
    std::filesystem::remove_all(folder);
    EXPECT_EQ(failed, "");
}
