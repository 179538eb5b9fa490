#include "server/GameServer.h"

#include "base/BodyEvent.h"
#include "base/SharedManager.h"
#include "base/Timestamp.h"
#include "base/VersionGame.h"
#include "data/EmbeddedData.h"
#include "data/UserBoosters.h"
#include "data/Userlevels.h"
#include "runtime/device/Scripted.h"
#include "runtime/display/Stage.h"
#include "runtime/store/DataStores.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "server/NetworkChecker.h"
#include "social/FriendsLock.h"
#include "social/PellSocApi.h"
#include "toolkit/Root3d.h"
#include "toolkit/windows/LevelLoadingPanel.h"

using namespace hollyfen;
using rt::Value;

namespace {

// Tests the commands to a simulated game server, with a player who is logged in to a social network.
class GameServerCommands : public EmbeddedData {
protected:
    GameServerCommands() {
        Root3d::instance = rt::stage().content().add(rt::make<Root3d>()).get();
        SharedManager::init();
        // Update the player after each response, as the `Main` object does in the real game. These tests do not create `Main`.
        Connection::GLOBAL_DISPATCHER().on(NetworkEvent::UPDATE_USER, &listener,
                                           [](rt::Event& event) { Main::player.updateFromObject(event.data); });
        Connection::GLOBAL_DISPATCHER().on(NetworkEvent::AUTH_OK, &listener, [this] { ++loginCount; });
        Res::mob_urls = R"({"social": {"auth_key": "123"}})";
        server.setAnswer("auth", GameServer::encodedAnswer(R"({"user": {"level": 1, "life": 5, "max_life": 5, "coins": 30}})"));
        // The response to "up" is the uploaded save. If the command contains no save, the response is a new player's data.
        server.setAnswer("up", [](const Value& command) {
            const Value save = rt::json::parse(command["save"].text()).value_or(Value());
            return GameServer::encodedAnswer(save.exists() ? command["save"].text() : R"({"user": {"level": 1, "coins": 30}})");
        });
    }
    ~GameServerCommands() override { Root3d::instance = nullptr; }

    void goOnline() {
        Connection::getUrlsFromJson(Value::record(
            {{"internet", server.pingUrl()}, {"soc", Value::record({{"vk", server.url()}, {"ok", server.url()}})}}));
        rt::app().runUntilIdle();
    }
    void logIn(const std::string& network) {
        PellSocApi::init(Value::record({{"network", network}}));
        Connection::auth();
        rt::app().runFor(0.1);
    }
    void playAndWin(int level) {
        LevelLoadingPanel::getInstance().showWithoutCook();
        Connection::loadLevelTopResults(std::to_string(level));
        rt::app().runFor(1.1);
        EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook)
            << "the spinner must be hidden when the game has stopped waiting for the level's results";
        Connection::startLevel(Value::record(), {&listener, [this] { ++startedCount; }});
        rt::app().runFor(0.1);
        Connection::endGame(level, 150, 0, {&listener, [this] { ++endedCount; }});
        rt::app().runFor(0.1);
    }
    // Describes the save that the game would load if it were killed and started again now.
    static std::string progressText() {
        rt::closeDataStores();
        const Value save = SharedManager::getStoreData("as/" + PellSocApi::network()), user = save["user"];
        return fmt::format("level {} life {} coins {} passed {}", user["level"].integer(), user["life"].integer(),
                           user["coins"].integer(), save["levels"].size());
    }

    GameServer server;
    rt::CallbackOwner listener;
    int loginCount = 0, startedCount = 0, endedCount = 0;
};

} // namespace

TEST_F(GameServerCommands, AreSignedAndEncoded) {
    rt::device().info = std::make_shared<rt::scripted::DeviceInfo>(); // sets a fixed language, which is part of the signature
    goOnline();
    MobileNetworkingManager::udid = "device";
    logIn("vkm");
    Timestamp::setTime(1700000000);
    Connection::sendFriendsRequests({"7", "8"}, Connection::FRIEND_REQUEST_LIFE, "Привет, 🌽 \uE000");
    rt::app().runFor(0.1);
    const auto commands = server.receivedCommands();
    ASSERT_EQ(server.receivedCommandNames(), "auth request_friends");
    Value record = commands[1].commandParameters;
    EXPECT_EQ(record["message"].text(), "Привет, 🌽 \uE000");
    EXPECT_EQ(record["uids"].text(), "7,8");
    EXPECT_EQ(record["udid"].text(), "device");

    const auto signedFor = [&record](const std::string& version) {
        for (const char* notCovered : {"sig", "udid"}) record.remove(notCovered);
        record.set("mob_version", version);
        PellSocApi::api->sigIt(record);
        return record["sig"].text();
    };
    const std::string sent = record["sig"].text();
    EXPECT_EQ(signedFor(VersionGame::getVersion()), sent);
    // This signature was computed with the program md5sum, from the sorted parameters and the key.
    EXPECT_EQ(signedFor("100300600"), "e0c01623823f4c20883b2415d8ec4baa");
}

TEST_F(GameServerCommands, SameRequestCannotBeSentToFriendTwice) {
    struct Case {
        int requestType, value;
        const char* message;
    };
    goOnline();
    logIn("vkm");
    for (const Case& each : {Case{Connection::FRIEND_REQUEST_LIFE, 1, "post_simple_ask_life"},
                             {Connection::FRIEND_REQUEST_ASK, ShopListItems::BOOST_CAT, "post_get_booster"},
                             {Connection::FRIEND_REQUEST_INVITE, 1, ""}}) {
        Connection::sendRequestsToFriends({"7", "8"}, each.requestType, each.value,
                                          {&listener, [this](const Connection::IdList&) { ++startedCount; }});
        rt::app().runFor(0.1);
        const Value command = server.receivedCommands().back().commandParameters;
        EXPECT_EQ(command["uids"].text(), "7,8");
        EXPECT_EQ(command["message"].text(), each.message);
        EXPECT_TRUE(FriendsLock::instance().isLocked("8", each.requestType));
    }
    EXPECT_EQ(startedCount, 3);
}

TEST_F(GameServerCommands, LevelCanBeWonDespiteInvalidResponses) {
    const std::pair<const char*, std::string> faults[] = {
        {"an error page", LoopbackServer::createResponse("500 Oh", "<html>Sorry</html>")},
        {"a truncated response", "HTTP/1.1 200 OK\r\nContent-Length: 500\r\n\r\neyJ1c2VyIjp7"},
        {"the word \"error\"", GameServer::encodedAnswer("error")},
        {"an empty record", GameServer::encodedAnswer("{}")},
        {"a list instead of a record", GameServer::encodedAnswer("[1, 2]")},
        {"a record with missing members", GameServer::encodedAnswer(R"({"user": {"coins": 30}, "new_game": {}})")},
        {"a record with members of wrong types",
         GameServer::encodedAnswer(
             R"({"user": 5, "levels": "x", "new_game": [], "error": 7, "user_boosters": null, "timestamp": "a"})")},
    };
    goOnline();
    int level = 0;
    for (const auto& [fault, reply] : faults) {
        for (const char* const command : {"level_top", "new_game", "end_game"}) {
            SCOPED_TRACE(fmt::format("the server responds to {} with {}", command, fault));
            ++level;
            server.setAnswer("auth", GameServer::encodedAnswer(fmt::format(
                                         R"({{"user": {{"level": {}, "life": 5, "max_life": 5, "coins": 30}}}})", level)));
            server.setAnswer("level_top",
                             GameServer::encodedAnswer(fmt::format(R"({{"new_game": {{"id": "{}", "top": false}}}})", level)));
            server.setAnswer("new_game", GameServer::encodedAnswer(R"({"user": {"life": 4, "my_time": 1500}})"));
            server.setAnswer("end_game",
                             GameServer::encodedAnswer(fmt::format(R"({{"user": {{"life": 5, "level": {}}}}})", level + 1)));
            server.setAnswer(command, reply);
            startedCount = endedCount = 0;
            logIn("vkm");
            playAndWin(level);
            EXPECT_EQ(startedCount, 1);
            EXPECT_EQ(endedCount, 1);
            EXPECT_EQ(Main::player.level(), level + 1);
            EXPECT_EQ(progressText(), fmt::format("level {} life 5 coins 30 passed {}", level + 1, level));
        }
    }
}

TEST_F(GameServerCommands, TimeoutDoesNotBlockTheNextCommand) {
    goOnline();
    logIn("vkm");
    rt::delayResponses([](const rt::HttpRequest& request) {
        return request.form.empty() || request.form.back().second != "new_game" ? 0 : 9000;
    });
    server.setAnswer("end_game", GameServer::encodedAnswer(R"({"user": {"life": 5, "level": 2}})"));
    Connection::startLevel(Value::record(), {&listener, [this] { ++startedCount; }});
    Connection::endGame(1, 120, 0, {&listener, [this] { ++endedCount; }});
    rt::app().runFor(0.1);
    EXPECT_EQ(startedCount, 0);
    EXPECT_EQ(server.receivedCommandNames(), "auth new_game");
    rt::app().runFor(9);
    EXPECT_EQ(startedCount, 1);
    EXPECT_EQ(endedCount, 1);
    EXPECT_EQ(server.receivedCommandNames(), "auth new_game up up end_game");
    EXPECT_EQ(progressText(), "level 2 life 5 coins 30 passed 1");
}

TEST_F(GameServerCommands, OfflineProgressIsUploadedBeforeTheNextCommand) {
    goOnline();
    logIn("vkm");
    NetworkChecker::getInstance().setPingUrl("");
    playAndWin(1);
    EXPECT_EQ(progressText(), "level 2 life 5 coins 30 passed 1");
    goOnline();
    for (int i = 0; i < 2; ++i) {
        Connection::addLock({"7"}, Connection::FRIEND_REQUEST_LIFE);
        rt::app().runFor(0.1);
    }
    const auto commands = server.receivedCommands();
    ASSERT_EQ(server.receivedCommandNames(), "auth up up addLock addLock");
    EXPECT_FALSE(commands[1].commandParameters.has("save"))
        << "the first command must only ask for the server's data, because another device may have changed it";
    const auto save = rt::json::parse(commands[2].commandParameters["save"].text());
    ASSERT_TRUE(save);
    EXPECT_EQ((*save)["user"]["level"].integer(), 2);
    EXPECT_EQ((*save)["levels"][0]["score"].integer(), 150);
    EXPECT_FALSE(commands[3].commandParameters.has("save"));
}

TEST_F(GameServerCommands, EachSocialNetworkHasItsOwnSave) {
    goOnline();
    server.setAnswer(
        "auth",
        GameServer::encodedAnswer(
            R"({"user": {"level": 9, "life": 3, "max_life": 5, "coins": 500}, "levels": [{"level_id": 8, "score": 90}]})"));
    logIn("vkm");
    EXPECT_EQ(progressText(), "level 9 life 3 coins 500 passed 1");
    server.setAnswer("auth", GameServer::encodedAnswer("error"));
    logIn("okm");
    EXPECT_EQ(loginCount, 2);
    EXPECT_EQ(progressText(), "level 1 life 5 coins 30 passed 0");
    EXPECT_EQ(Main::player.level(), 1);
    EXPECT_EQ(Userlevels::list().size(), 0u);
    PellSocApi::setNetwork("vkm");
    EXPECT_EQ(progressText(), "level 9 life 3 coins 500 passed 1");
}

TEST_F(GameServerCommands, DataMissingInLoginResponseIsTakenFromSave) {
    goOnline();
    server.setAnswer("auth", GameServer::encodedAnswer(R"({"user": {"level": 9, "life": 3, "max_life": 5, "coins": 500}})"));
    logIn("vkm");
    for (const auto& [answer, coins] : {std::pair{R"({"user": {"coins": 70}})", 70},
                                        {R"({"user_boosters": [{"booster_id": 2, "count": 6}]})", 70},
                                        {R"({"user": {"level": "x"}})", 70}}) {
        server.setAnswer("auth", GameServer::encodedAnswer(answer));
        logIn("okm");
        EXPECT_EQ(Main::player.level(), 1);
        EXPECT_EQ(Main::player.coins(), coins);
        EXPECT_EQ(progressText(), fmt::format("level 1 life 5 coins {} passed 0", coins));
    }
    EXPECT_EQ(UserBoosters::getCountById(ShopListItems::BOOST_PICK), 6);
    EXPECT_EQ(loginCount, 4);
}

TEST_F(GameServerCommands, ResponseChangesOnlyTheValuesItContains) {
    goOnline();
    server.setAnswer("new_game", GameServer::encodedAnswer(R"({"user": {"coins": 40}})"));
    server.setAnswer("up", GameServer::encodedAnswer(R"({"user": {"coins": 40, "level": 1}})"));
    server.setAnswer("end_game", GameServer::encodedAnswer(R"({"user": {"level": 2, "coins": 50}})"));
    logIn("vkm");
    playAndWin(1);
    EXPECT_EQ(progressText(), "level 2 life 5 coins 50 passed 1");
    server.setAnswer("up", GameServer::encodedAnswer(R"({"user": {"coins": 50, "level": 2}})"));
    // After a lost level, the server reports only the lives.
    server.setAnswer("end_game", GameServer::encodedAnswer(R"({"user": {"life": 3}})"));
    Connection::endGame(2, 0, 1, {&listener, [this] { ++endedCount; }});
    rt::app().runFor(0.1);
    EXPECT_EQ(endedCount, 2);
    EXPECT_EQ(progressText(), "level 2 life 3 coins 50 passed 1");
}

TEST_F(GameServerCommands, OutdatedGameVersionCannotOpenLevels) {
    goOnline();
    logIn("vkm");
    server.setAnswer("level_top", GameServer::encodedAnswer(R"({"error": "invalid_game_version", "user": {"coins": 0}})"));
    LevelLoadingPanel::getInstance().showWithoutCook();
    Connection::loadLevelTopResults("1");
    rt::app().runFor(1.1);
    EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook);
    EXPECT_TRUE(Connection::levelData.isAbsent());
    EXPECT_EQ(progressText(), "level 1 life 5 coins 30 passed 0");
}

TEST_F(GameServerCommands, EachAccountHasItsOwnSave) {
    struct Account : SocApiNetwork {
        std::string id;
        std::string getUserNetworkId() const override { return id; }
    };
    const auto account = std::make_shared<Account>();
    const auto enter = [&](const char* id) {
        account->id = id;
        Connection::auth();
        rt::app().runFor(0.1);
    };
    goOnline();
    PellSocApi::init(Value::record({{"network", "vkm"}}));
    PellSocApi::api = account;
    server.setAnswer("auth", GameServer::encodedAnswer("error"));
    enter("Ann");
    playAndWin(1);
    EXPECT_EQ(progressText(), "level 2 life 5 coins 30 passed 1");
    enter("Ben");
    EXPECT_EQ(progressText(), "level 1 life 5 coins 30 passed 0");
    EXPECT_FALSE(server.receivedCommands().back().commandParameters.has("save"));
    enter("Ann");
    EXPECT_EQ(progressText(), "level 2 life 5 coins 30 passed 1");
    EXPECT_EQ(Main::player.level(), 2);
    server.setAnswer("end_game", "");
    Connection::endGame(2, 150, 0);
    enter("Ben");
    EXPECT_EQ(progressText(), "level 1 life 5 coins 30 passed 0");
    enter("Ann");
    EXPECT_EQ(progressText(), "level 3 life 5 coins 30 passed 2");
}

TEST_F(GameServerCommands, WinBeforeAccountSwitchIsAddedToPreviousAccount) {
    goOnline();
    logIn("vkm");
    server.setAnswer("end_game", GameServer::encodedAnswer(R"({"user": {"level": 9, "life": 3, "coins": 500}})"));
    Connection::endGame(1, 150, 0, {&listener, [this] { ++endedCount; }});
    PellSocApi::setNetwork("okm");
    Connection::load();
    rt::app().runFor(0.1);
    EXPECT_EQ(endedCount, 1);
    EXPECT_EQ(progressText(), "level 1 life 5 coins 30 passed 0");
    PellSocApi::setNetwork("vkm");
    EXPECT_EQ(progressText(), "level 2 life 5 coins 30 passed 1");
}

TEST_F(GameServerCommands, UnconfirmedWinIsKeptAfterRestart) {
    goOnline();
    logIn("vkm");
    server.setAnswer("end_game", "");
    Connection::endGame(1, 150, 0);
    rt::closeDataStores();
    const Value killed = SharedManager::getStoreData("as/vkm").copy();
    NetworkChecker::getInstance().setPingUrl(""); // cancels the pending request, as if the game had been killed

    rt::dataStores().clear("as/vkm");
    for (const auto& [name, value] : killed.members()) SharedManager::getStoreData("as/vkm").set(name, value);
    server.setAnswer("auth", [](const Value& command) { // the server accepts the uploaded progress and returns it
        return GameServer::encodedAnswer(
            rt::json::write(Value::record({{"user", rt::json::parse(command["save"].text()).value_or(Value())["user"]}})));
    });
    goOnline();
    for (int i = 0; i < 2; ++i) {
        logIn("vkm");
        EXPECT_EQ(progressText(), "level 2 life 5 coins 30 passed 1");
    }
}

TEST_F(GameServerCommands, GuestCanPlayWithoutAServer) {
    PellSocApi::init({});
    Connection::auth();
    EXPECT_EQ(loginCount, 1);
    Connection::startLevel(Value::record());
    EXPECT_EQ(progressText(), "level 1 life 4 coins 30 passed 0");
    EXPECT_EQ(Main::player.timeLeftForNewLife(), 1500);
    Connection::startLevel(Value::record()); // the player has pressed the start button twice
    EXPECT_EQ(Main::player.life, 4);
    Connection::endGame(1, 0, 1);
    EXPECT_EQ(progressText(), "level 1 life 4 coins 30 passed 0");
    rt::app().runFor(100);
    for (int i = 0; i < 6; ++i) {
        Connection::startLevelBeenCalled = false;
        Connection::startLevel(Value::record());
    }
    EXPECT_EQ(Main::player.life, 0);
    EXPECT_NEAR(Main::player.timeLeftForNewLife(), 1400, 1) << "starting more levels must not restart the timer of the next life";
    rt::app().runFor(1501);
    Connection::load();
    EXPECT_EQ(progressText(), "level 1 life 1 coins 30 passed 0");
    int written = 0;
    Connection::GLOBAL_DISPATCHER().on(BodyEvent::SAVE_PROGRESS, &listener, [&written] { ++written; });
    Connection::endGame(1, 100, 0);
    EXPECT_EQ(written, 1) << "the win must be saved in one step, because the game may be killed between two steps";
    EXPECT_EQ(progressText(), "level 2 life 2 coins 30 passed 1");
    Connection::endGame(1, 90, 0); // the player wins the same level again
    EXPECT_EQ(progressText(), "level 2 life 3 coins 30 passed 1");
    written = 0;
    Connection::buyBoosterForSeeds(std::make_shared<Booster>(Value::record({{"id", ShopListItems::LIFE}, {"price", 12}})));
    EXPECT_EQ(written, 1)
        << "the price and the lives must be saved in one step, because the game may be killed between two steps";
    EXPECT_EQ(progressText(), "level 2 life 5 coins 18 passed 1");
    Connection::load()["user"].set("level", 119);
    for (const int level : {119, 120}) Connection::endGame(level, 100, 0);
    EXPECT_EQ(Main::player.level(), 120) << "there must be no level after the last one, which is level 120";
    EXPECT_EQ(server.receivedCommandNames(), "");
}
