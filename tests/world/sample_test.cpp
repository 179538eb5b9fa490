#include "level/dialogs/LevelDialogTest.h"

#include "server/Connection.h"
#include "social/mail/MailDialog.h"

// An example of a test with simulated servers. README.md describes what else such a test can do.
using namespace hollyfen;

namespace {

struct ExampleTest : LevelDialogTest {};

} // namespace

TEST_F(ExampleTest, AcceptingAFriendsGiftAddsALife) {
    startLoggedIn({.level = 12, .gold = 100, .friends = 6}); // starts the game and waits until the menu is open
    // The friend with the id 100001 sends the player a life.
    world::sendMail(world, "fbm", "100001", player.id, Connection::FRIEND_REQUEST_SEND_LIFE);
    myAccount()["user"].set("life", 2); // changes the player's account at the simulated game server
    Connection::syncPlayerData();       // makes the game load the account from the server again
    goToMap();
    world.forgetRequests();
    driver.press("btnMail");
    press<MailDialog>("btnAccept");
    driver.run(1);
    EXPECT_EQ(world.requestNames("game"), "accept");
    EXPECT_EQ(world.lastRequest("accept").commandParameters["friend_id"].text(), "100001");
    EXPECT_EQ(myAccount()["user"]["life"].integer(), 3);
}
