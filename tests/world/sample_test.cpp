#include "level/dialogs/AroundALevel.h"

#include "server/Connection.h"
#include "social/mail/MailDialog.h"

// A simple example. README.md describes what else the world can do.
using namespace hollyfen;

namespace {

struct ExampleTest : AroundALevel {};

} // namespace

TEST_F(ExampleTest, AcceptedMailAddsALife) {
    startLoggedIn({.level = 12, .gold = 100, .friends = 6}); // or startAsGuest(12); both end on the menu
    world::post(world, "fbm", "100001", player.id, 6);       // friends have the ids 100001, 100002 ...
    me()["user"].set("life", 2);                             // changes the player's account at the server
    Connection::up();                                        // makes the game reload the account
    goToMap();
    world.forgetRequests();
    driver.press("btnMail");
    press<MailDialog>("btnAccept");
    driver.run(1);
    EXPECT_EQ(world.heard("game"), "accept");
    EXPECT_EQ(world.last("accept").record["friend_id"].text(), "100001");
    EXPECT_EQ(me()["user"]["life"].integer(), 3);
}
