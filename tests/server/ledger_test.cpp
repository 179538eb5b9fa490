#include "server/AccountTest.h"

#include "Project.h"
#include "assets/Deployment.h"
#include "base/log/Log.h"
#include "play/Progress.h"
#include "runtime/data/Random.h"
#include "server/InterimSave.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "world/Modules.h"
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
const world::Player players[] = {{"fbm", "1", 1, gold, 0, 0}, {"fbm", "2", 1, gold, 0, 0}, {"vkm", "1", 1, gold, 0, 0}};

void addLife(const Value& state, int count) {
    state["user"].set("life", std::clamp(state["user"]["life"].integer() + count, 0, 5));
}

Change gain(int coins, int picks = 0) {
    return [=](Value state) {
        world::add(state["user"], "coins", coins);
        Value entry = world::itemOf(state, pick);
        entry.set("count", std::max(0, entry["count"].integer() + picks));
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
          chance_(seed) {
        Log::toTerminal = false;
        driver_.options.mode = rt::Renderer::Mode::None;
        driver_.options.storage = folder;
        driver_.game = [] { rt::stage().above().add(rt::make<PrePreloaderMobile>()); };
        world::connect(world_, driver_.devices);
        driver_.preparations.push_back([this, left] {
            Deployment::use(world_.servers());
            if (left.exists()) return rt::setWallClock(left["clock"].number() + 5);
            storeGuestProgress(1, gold);
            open("no", Connection::load());
        });
        if (left.exists()) shakeServers();
        if (left.exists() && chance_.chance(0.2)) driver_.network = rt::Network::Off;
        driver_.start();
        for (int second = 0; second < 30 && !GameTest::isReady(); ++second) driver_.run(1);
        settle("start", 6);
    }

    void act() {
        const int kind = chance_.below(10);
        if (kind == 0) return shakeServers();
        if (kind == 1) return setOnline(chance_.chance(0.6));
        if (kind == 2) return logIn(players[chance_.below(int(std::size(players)))]);
        const std::string owner = present();
        const bool leaves = kind == 3;
        begin();
        if (leaves) Networking::connectTo("no");
        settle(leaves ? "and logs out" : "", leaves ? 4 : 1.5, owner);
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
            for (const Change& step : begun) {
                const Value then = books_[owner].copy();
                book(owner, step);
                if (hasWon && &step == &begun.back()) break; // a win is sure before its results come
                for (const Value& state : then.items()) books_[owner].push(state);
            }
        }
        end();
    }

    // With all servers well, every account must hold at the server what it holds here.
    [[noreturn]] void audit() {
        world_.set({Condition::Up});
        setOnline(true);
        for (const world::Player& player : players) {
            Networking::connectTo("no");
            settle("logs out", 4);
            if (!books_.has(player.network + "/" + player.id)) continue;
            logIn(player);
            EXPECT_EQ(present(), player.network + "/" + player.id);
            EXPECT_EQ(holdings(world::account(world_, player.network, player.id)), AccountTest::mine()) << story_;
        }
        end();
    }

private:
    static std::string present() {
        return PellSocApi::isNO() ? "no" : PellSocApi::network() + "/" + Connection::load()["user"]["uid"].text();
    }
    void open(const std::string& owner, const Value& save) {
        books_.set(owner, Value::list({SaveRecord::some(save, {"user", "user_boosters", "levels"}).copy()}));
    }
    void book(const std::string& owner, const Change& change) {
        const Value states = books_[owner];
        for (const Value& state : states.items()) change(state);
    }

    void shakeServers() {
        constexpr Condition kinds[] = {
            {Condition::Up},       {Condition::Up},      {Condition::Down},   {Condition::Cut},
            {Condition::Nonsense}, {Condition::Late, 3}, {Condition::Late, 9}}; // longer than a spinner, and than the game waits
        for (const char* const peer : {"game", "save"}) {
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
        if (!books_.has(owner)) {
            const bool isFirst = books_.size() == 1, takesOver = isFirst && Main::player.level() > 1;
            if (isFirst) world_.set({Condition::Up}, "save");   // or the guest's progress would stay on offer to him
            if (takesOver) world_.set({Condition::Up}, "game"); // or the books would not know whose levels he plays
            open(owner, takesOver ? Connection::load() : world::account(world_, player.network, player.id));
        }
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
        case 5:
            steps_ = {gain(100)};
            return void(Connection::onOrderSeedsComplete(Value::record({{"itemName", "coins_pack_100"}})));
        default:
            steps_ = {start};
            if (kind == 6) steps_.push_back(pass(level));
            Connection::startLevel(Value::record());
            return Connection::endGame(level, 120, kind == 6 ? 0 : 1);
        }
    }

    // He sees the bombs go off, or "LEVEL COMPLETE!", and no results.
    void cutOffWin() {
        const int level = Main::player.level();
        steps_ = {[](Value state) { addLife(state, -1); }, pass(level)};
        Connection::startLevel(Value::record());
        Connection::keepWin(level, 120);
    }

    void settle(const std::string& what, double seconds, const std::string& owner = {}) {
        driver_.run(seconds);
        for (int late = 0; late < 60 && rt::http().busy(); ++late) driver_.run(1);
        story_ += what + "; ";
        for (const Change& step : std::exchange(steps_, {})) book(owner, step);
        std::set<std::string> possible;
        const Value states = books_[present()];
        for (const Value& kept : states.items()) {
            const Value state = kept.copy();
            if (InterimSave::is(Connection::load())) gain(beginnersGold - gold)(state); // the rest waits at the server
            possible.insert(holdings(state));
        }
        const std::string mine = AccountTest::mine();
        EXPECT_TRUE(possible.contains(mine))
            << present() << " has " << mine << ", not " << testing::PrintToString(possible) << "\n"
            << story_;
        EXPECT_TRUE(mine.starts_with(
            fmt::format("level {} lives {} gold {} ", Main::player.level(), Main::player.life, Main::player.coins())))
            << story_;
        if (testing::Test::HasFailure()) end();
    }

    [[noreturn]] void end() {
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
    std::string failed; // told at the end: a life would inherit the failure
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
                for (int action = 0; action < actionsInALife; ++action) life.act();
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
