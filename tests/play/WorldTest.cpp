#include "play/WorldTest.h"

#include "assets/ServerConfig.h"
#include "play/Progress.h"
#include "runtime/data/Mailbox.h"
#include "social/PellSocApi.h"
#include "world/Modules.h"

namespace hollyfen {
namespace {

constexpr double loginSeconds = 5; // seconds until the login is complete and its banner and spinner have disappeared

} // namespace

WorldTest::WorldTest() {
    world::connectModules(world, driver.fakeDevice);
    driver.preparations.push_back([this] { ServerConfig::useSettings(world.serverSettings()); });
}

WorldTest::~WorldTest() { driver.quit(); } // the game must end before `world` is destroyed

void WorldTest::startAsGuest(int level, int gold) {
    driver.preparations.push_back([=] { storeGuestProgress(level, gold); });
    start();
    driver.run(loginSeconds);
}

void WorldTest::startLoggedIn(const world::Player& who) {
    player = who;
    world::addPlayer(world, player);
    if (player.network == PellSocApi::FBMOBILE) world::openFacebookSession(world);
    driver.preparations.push_back([this] {
        storeLessonsSeen(player.id, player.level);
        if (!showsLessons) storeAllLessonsSeen(player.id);
        storeLastNetwork(player.network);
    });
    start();
    driver.run(loginSeconds);
    ASSERT_EQ(PellSocApi::network(), player.network);
    ASSERT_EQ(PellSocApi::network_user_id(), player.id);
}

rt::Value WorldTest::accountOf(const std::string& id) {
    rt::mailbox::awaitAllResults();
    return world::account(world, player.network, id);
}

} // namespace hollyfen
