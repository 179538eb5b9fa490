#include "level/dialogs/LevelDialogTest.h"
#include "runtime/display/Picture.h"
#include "runtime/store/DataStores.h"
#include "server/AccountTest.h"
#include "social/FriendsManager.h"
#include "toolkit/Root3d.h"
#include "world/Modules.h"

using namespace hollyfen;
using rt::Value;

namespace {

using Condition = world::Condition;

constexpr std::pair<const char*, Condition> faults[] = {{"NoConnection", {Condition::Down}},
                                                        {"NoResponse", {Condition::Silent}},
                                                        {"Error500", {Condition::ServerError}},
                                                        {"InvalidResponse", {Condition::InvalidResponse}}};

// The player is at level 20 and has 500 gold. The player's social network has an outage, and all other servers work.
struct Outage : LevelDialogTest {
    void setSocialNetworkCondition(const Condition& condition) {
        world.setServerCondition(condition, player.network.substr(0, 2));
    }
    void repairSocialNetwork() { setSocialNetworkCondition({}); }
    void setOnline(bool on) {
        driver.setNetwork(on ? rt::NetworkAccess::Loopback : rt::NetworkAccess::Off);
        driver.run(10);
    }
    // Returns the player's social network, level and gold as the game shows them, followed by the contents of the save.
    static std::string progressText() {
        return fmt::format("{} level {} gold {}, {}", PellSocApi::network(), Main::player.level(), Main::player.coins(),
                           possessionsText(Connection::load()));
    }
    std::string expectedProgressText() const {
        return player.network + " level 20 gold 500, level 20 lives 5 gold 500 passed 19";
    }
    // Returns the number of friends on the map whose photo is shown.
    int visibleFriendCount() const {
        int seen = 0;
        for (const SocApiUserPtr& user : FriendsManager::instance().appFriends()) {
            const auto* const holder =
                dynamic_cast<const rt::Sprite*>(driver.find("friend_" + user->network_id + "/image_holder"));
            seen += holder && holder->childCount() == 1 && dynamic_cast<const rt::Picture*>(holder->childAt(0));
        }
        return seen;
    }
    void expectNothingIsLost(const char* when) const {
        EXPECT_EQ(progressText(), expectedProgressText()) << "the player's progress must be kept " << when;
        EXPECT_FALSE(LevelLoadingPanel::shownWithoutCook) << "the loading spinner must be hidden " << when;
        EXPECT_TRUE(Root3d::instance->isTouchable()) << "the game must react to touches " << when;
    }
};

struct OutageDuringGame : Outage, testing::WithParamInterface<const char*> {};
struct OutageAtGameStart : Outage, testing::WithParamInterface<std::tuple<const char*, std::pair<const char*, Condition>>> {};

} // namespace

TEST_P(OutageDuringGame, ProgressIsKeptAndFriendsAreReloaded) {
    startLoggedIn({.network = GetParam(), .level = 20, .gold = 500});
    goToMap();
    driver.run(3);
    const int all = visibleFriendCount();
    ASSERT_GT(all, 0);
    for (const bool inLevel : {false, true}) {
        if (inLevel) Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(20)});
        driver.run(4);
        for (const auto& [name, fault] : faults) {
            SCOPED_TRACE(name + std::string(inLevel ? " in a level" : " on the map"));
            setOnline(false);
            setSocialNetworkCondition(fault);
            setOnline(true);
            driver.run(90);
            expectNothingIsLost("during the outage");
            EXPECT_EQ(Display::isGame(), inLevel);
            repairSocialNetwork();
            driver.run(330);
            expectNothingIsLost("after the outage");
            EXPECT_EQ(FriendsManager::instance().appFriends().size(), 6u);
            EXPECT_EQ(visibleFriendCount(), inLevel ? 0 : all);
        }
    }
}

TEST_P(OutageDuringGame, ExpiredSessionDoesNotInterruptLevel) {
    startLoggedIn({.network = GetParam(), .level = 20, .gold = 500});
    goToMap();
    Display::switchScreen(Display::GAME_SCREEN, {.level = levelRecord(20)});
    driver.run(4);
    const Value tokens = world.serverData("tokens");
    for (const auto& [token, owner] : tokens.members()) Value(owner).set("revoked", true);
    world.serverData("facebook").remove("session");
    driver.fakeDevice.socialNetwork->presetResults.set("login", "cancel");
    driver.fakeDevice.webView->playerAnswers.set("authorize", "cancel");
    setOnline(false);
    setOnline(true);
    driver.run(60);
    expectNothingIsLost("in the level");
    Display::switchScreen(Display::MAP_SCREEN);
    driver.run(330);
    EXPECT_EQ(progressText(), "no level 1 gold 30, level 1 lives 5 gold 30 passed 0");
    EXPECT_TRUE(driver.find("socNetworkPanel")->isVisible())
        << "the login button must be visible, so that the player can log in again";
}

TEST_P(OutageAtGameStart, SavedProgressIsKept) {
    player = {.network = std::get<0>(GetParam()), .level = 20, .gold = 500};
    world::addPlayer(world, player);
    if (player.network == "fbm") world::openFacebookSession(world);
    driver.preparations.push_back([this] {
        storeGuestProgress(20, 500);
        Value guest = rt::dataStores().open("as/no"), own = rt::dataStores().open("as/" + player.network);
        for (const auto& [name, value] : guest.members()) own.set(name, value.copy());
        own["user"].set("uid", player.id);
        guest.clear();
        storeAllLessonsSeen(player.id);
        storeLastNetwork(player.network);
    });
    setSocialNetworkCondition(std::get<1>(GetParam()).second);
    start();
    driver.run(20);
    expectNothingIsLost("in the main menu");
    goToMap();
    driver.run(60);
    expectNothingIsLost("during the outage");
    EXPECT_EQ(PellSocApi::network_user_id(), player.id);
    repairSocialNetwork();
    driver.run(330);
    expectNothingIsLost("after the outage");
    EXPECT_EQ(PellSocApi::network_user_id(), player.id);
    EXPECT_GT(visibleFriendCount(), 0);
}

constexpr const char* networks[] = {"fbm", "vkm", "okm", "mmm"};
INSTANTIATE_TEST_SUITE_P(Networks, OutageDuringGame, testing::ValuesIn(networks));
INSTANTIATE_TEST_SUITE_P(Networks, OutageAtGameStart, testing::Combine(testing::ValuesIn(networks), testing::ValuesIn(faults)),
                         [](const auto& info) {
                             return fmt::format("{}{}", std::get<0>(info.param), std::get<1>(info.param).first);
                         });
