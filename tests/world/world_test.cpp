#include "level/dialogs/LevelDialogTest.h"

#include "assets/ServerConfig.h"
#include "data/ShopListItems.h"
#include "data/UserBoosters.h"
#include "level/dialogs/NoMoreLivesDialog.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Json.h"
#include "server/Connection.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/mail/MailDialog.h"
#include "social/mail/SendAskLifeRequestDialog.h"
#include "world/Shop.h"

#include <fstream>
#include <sys/wait.h>

using namespace hollyfen;
using rt::Value;

namespace {

struct SimulatedGameServer : LevelDialogTest {
    // Runs one player's game in a child process. The simulated servers stay in the parent process, so several players can use
    // them one after another.
    void playAs(const std::string& id, const std::function<void()>& actions) {
        if (const pid_t game = world.fork(); game != 0) {
            int status = -1;
            waitpid(game, &status, 0);
            ASSERT_EQ(status, 0) << "the game of player " << id << " must end without a failure";
            return;
        }
        driver.options.storageFolder += "/" + id;
        startLoggedIn({.id = id, .level = 7, .friends = 1});
        EXPECT_NO_THROW(actions());
        driver.quit();
        std::fflush(nullptr);
        _exit(HasFailure());
    }
};

using ServerAddresses = SimulatedGameServer;

std::string programPath(const char* name) { return std::filesystem::read_symlink("/proc/self/exe").replace_filename(name); }

std::string outputOf(const std::string& command) {
    std::string output;
    FILE* const pipe = popen(command.c_str(), "r");
    for (int next; (next = std::fgetc(pipe)) != EOF;) output += char(next);
    pclose(pipe);
    return output;
}

} // namespace

TEST_F(SimulatedGameServer, SavesProgressAndSendsListOfFriends) {
    startLoggedIn({.level = 12, .gold = 77, .friends = 4});
    EXPECT_EQ(Main::player.level(), 12);
    EXPECT_EQ(Main::player.coins(), 77);
    ASSERT_EQ(FriendsManager::instance().appFriends().size(), 4u);
    EXPECT_EQ(FriendsManager::instance().appFriendsHash().at("100002")->level, 13); // this friend is always one level ahead

    Connection::startLevel(rt::Value::record());
    driver.run(1);
    EXPECT_EQ(myAccount()["user"]["life"].integer(), 4);
    Connection::endGame(12, 150, BubbleMain::END_GAME_WIN); // the player gets the life back
    driver.run(1);
    EXPECT_EQ(myAccount()["user"]["life"].integer(), 5);
    EXPECT_EQ(myAccount()["user"]["level"].integer(), 13);
    EXPECT_EQ(Main::player.level(), 13);
}

TEST_F(SimulatedGameServer, TakesNoLifeWhileFrozenHeartAmuletIsActive) {
    constexpr int day = 86400, heart = ShopListItems::AMULET_FROZEN_HEART;
    startLoggedIn({.level = 30, .friends = 0});
    world::giveItem(myAccount(), heart, 1);
    for (const int daysLeft : {3, 2, 1, 0}) {
        Connection::startLevel(rt::Value::record());
        driver.run(1);
        Connection::endGame(30, 0, BubbleMain::END_GAME_LOSE_MOVE);
        driver.run(1);
        EXPECT_EQ(Main::player.life, daysLeft > 0 ? 5 : 4);
        const int secondsLeft = std::max(0, UserBoosters::getCountById(heart)); // for an amulet, the "count" is a time
        EXPECT_NEAR(secondsLeft, daysLeft * day, 60);
        rt::setWallClock(rt::wallClock() + day);
    }
}

TEST_F(SimulatedGameServer, RejectsWrongSignature) {
    startLoggedIn();
    PellSocApi::auth_key = "418";
    Connection::startLevel(rt::Value::record());
    driver.run(1);
    EXPECT_EQ(myAccount()["user"]["life"].integer(), 5);
    EXPECT_NE(driver.visibleTexts().find("The signature is wrong."), std::string::npos);
}

TEST_F(SimulatedGameServer, DeliversLifeToAnotherPlayer) {
    const std::string ann = "111111", ben = "222222";
    world::addPlayer(world, {.id = ann, .level = 7, .friends = 0});
    world::addPlayer(world, {.id = ben, .level = 7, .friends = 1});
    world::addLives(accountOf(ann), -5);
    const auto answerTheMail = [this](const char* line) {
        goToMap();
        driver.press("btnMail");
        waitForWindow<MailDialog>();
        EXPECT_TRUE(showsText(line));
        driver.press("btnAccept");
        driver.run(2);
        EXPECT_FALSE(MailDialog::existingInstance());
    };
    playAs(ann, [&] {
        // Ben has not sent a life yet, so the server must not give Ann a life.
        Connection::acceptRequest(Value::record({{"user_id", ben}, {"request_id", Connection::FRIEND_REQUEST_SEND_LIFE}}));
        goToMap();
        EXPECT_EQ(Main::player.life, 0) << "the player must have no lives until the friend has sent one";
        driver.press("7");
        press<NoMoreLivesDialog>("ask_button");
        press<SendAskLifeRequestDialog>("friend_" + ben);
        driver.press("btnSend");
        driver.run(1);
    });
    EXPECT_EQ(accountOf(ben)["mail_in"][0]["user_id"].text(), ann);
    playAs(ben, [&] { answerTheMail("asks for a life"); });
    EXPECT_TRUE(accountOf(ben)["mail_in"].empty());
    playAs(ann, [&] {
        answerTheMail("sends you a life");
        EXPECT_EQ(Main::player.life, 1);
    });
}

TEST_F(ServerAddresses, AreReadFromFileGivenOnCommandLine) {
    Value own = world.serverSettings().copy();
    own.remove("remote_config");
    std::filesystem::create_directories(driver.options.storageFolder);
    std::vector<std::string> arguments{"--servers", driver.options.storageFolder + "/own.json", "referrer=letter"};
    EXPECT_THROW(ServerConfig::useSettingsFileFromOptions(arguments), std::runtime_error)
        << "the game must refuse to start if the file with the addresses does not exist";
    std::ofstream(arguments[1]) << rt::json::write(own);
    driver.preparations.push_back([&] { ServerConfig::useSettingsFileFromOptions(arguments); });
    startLoggedIn({.level = 7});
    EXPECT_EQ(arguments.size(), 1u);
    EXPECT_EQ(world.requestNames("config"), "");
    EXPECT_EQ(Main::player.level(), 7);
}

TEST(TestDriverTool, SimulatedServerAndClockSurviveKillingTheGame) {
    if (!std::filesystem::exists(programPath("drive"))) GTEST_SKIP() << "the driver is not built";
    const std::string script = R"(screen 270 480
        world on
        account vkm 555555 4 9
        login vkm
        clock =2000000000
        start
        run 15
        world state orders/order-1 {"product_id": "paid"}
        world state accounts/vkm/555555/user/coins 77
        kill
        start
        run 15
        player
        clock
        world state orders/order-1/product_id
        world requests vk)";
    const std::string told = outputOf("echo '" + script + "' | '" + programPath("drive") + "' 2>/dev/null");
    for (const char* line :
         {"network vkm\nid 555555\nlevel 9\n", "gold 77\nfriends 4\n", "\n2000000030\n", "\"paid\"\nok\nvk users.get\n"})
        EXPECT_NE(told.find(line), std::string::npos) << line << " is not in\n" << told;
}

TEST(GameProgram, ContainsNoTestCode) {
    if (!std::filesystem::exists(programPath("hollyfen"))) GTEST_SKIP() << "the program is not built";
    const std::string symbols = outputOf("nm -C '" + programPath("hollyfen") + "'");
    EXPECT_NE(symbols.find("hollyfen::Connection::"), std::string::npos);
    for (const char* name : {" world::", "rt::scripted::", "LoopbackServer"})
        EXPECT_EQ(symbols.find(name), std::string::npos) << name;
}
