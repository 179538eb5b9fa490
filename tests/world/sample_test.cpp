#include "level/dialogs/AroundALevel.h"

#include "server/Connection.h"
#include "social/mail/MailDialog.h"

// One to begin with. README.md tells what else the world can do.
using namespace hollyfen;

namespace {

struct Sample : AroundALevel {};

} // namespace

TEST_F(Sample, ALifeArrivesByMail) {
    startLoggedIn({.level = 12, .gold = 100, .friends = 6}); // or startAsGuest(12); both end on the menu
    world::post(world, "fbm", "100001", player.id, 6);       // friends are 100001, 100002 ...
    me()["user"].set("life", 2);                             // his account at the server, live
    Connection::up();                                        // the game hears of it
    goToMap();
    world.forgetRequests();
    driver.press("btnMail");
    press<MailDialog>("btnAccept");
    driver.run(1);
    EXPECT_EQ(world.heard("game"), "accept");
    EXPECT_EQ(world.last("accept").record["friend_id"].text(), "100001");
    EXPECT_EQ(me()["user"]["life"].integer(), 3);
}
