#include "data/EmbeddedData.h"

#include "base/BodyEvent.h"
#include "server/Connection.h"

using namespace hollyfen;
using rt::Value;
using CoinPacksTest = EmbeddedData;

TEST_F(CoinPacksTest, CoinOfferDependsOnAccountAge) {
    const struct {
        double days;
        const char* offer;
        bool ends, shown;
    } cases[] = {{1, "3", false, true},      {13.9, "7", false, true}, {14, "14", true, true}, {16.9, "14", true, true},
                 {17.5, "14", false, false}, {20, "20", false, false}, {21, "20", false, true}};
    for (const auto& [days, id, ends, shown] : cases) {
        Main::player.setSecondsSinceRegistration(days * 86400);
        const Value offer = SeedPacksList::getActionPackByDay();
        EXPECT_EQ(offer["id"].text(), id) << days << " days after the registration";
        EXPECT_EQ(SeedPacksList::timeToShow(), shown) << days << " days after the registration";

        int ticks = 0;
        rt::CallbackOwner listener;
        Connection::GLOBAL_DISPATCHER().on(BodyEvent::COINS_ACTION_TICK, &listener, [&ticks] { ++ticks; });
        SeedPacksList::removeTimer();
        SeedPacksList::updateActionTimer(offer);
        runSteps(130);
        EXPECT_EQ(ticks, ends ? 2 : 0) << days << " days after the registration";
    }
}

TEST_F(CoinPacksTest, CheckingOffersAgainDoesNotRestartCountdown) {
    Main::player.setSecondsSinceRegistration(17 * 86400 - 100);
    int left = 0;
    rt::CallbackOwner listener;
    Connection::GLOBAL_DISPATCHER().on(BodyEvent::COINS_ACTION_TICK, &listener,
                                       [&left](rt::Event& tick) { left = tick.data.integer(); });
    for (int look = 0; look < 3; ++look) {
        SeedPacksList::checkAction();
        runSteps(10 * 60);
    }
    EXPECT_NEAR(left, 70, 1);
}

// The game's timers are late if the device sleeps or the game is slow. The countdown must still show the right time.
TEST_F(CoinPacksTest, OfferCountdownFollowsTheSystemClock) {
    Main::player.setSecondsSinceRegistration(17 * 86400 - 100);
    std::string told;
    rt::CallbackOwner listener;
    auto& events = Connection::GLOBAL_DISPATCHER();
    events.on(BodyEvent::COINS_ACTION_TICK, &listener, [&told](rt::Event& tick) { told += tick.data.text() + " "; });
    events.on(BodyEvent::COINS_ACTION_COMPLETE, &listener, [&told] { told += "over "; });
    SeedPacksList::checkAction();
    for (const int missed : {0, 8, 60, 3600}) {
        rt::setWallClock(rt::wallClock() + missed);
        runSteps(60);
    }
    runSteps(120);
    EXPECT_EQ(told, "99 90 29 0 over ");
}

TEST_F(CoinPacksTest, EveryPurchasablePackIsFoundById) {
    for (const auto& [id, gold] : {std::pair{"14", 299}, {"20", 499}, {"30", 30}, {"1400", 1400}})
        EXPECT_EQ(SeedPacksList::getSeedPackById(id)["count"].integer(), gold);
    EXPECT_FALSE(SeedPacksList::getSeedPackById("15").exists());
    EXPECT_EQ(SeedPacksList::getList()[0]["id"].text(), "1400");

    SeedPacksList::updateList(Value::list({Value::record({{"id", "100"}, {"count", "120"}})}));
    EXPECT_EQ(SeedPacksList::getSeedPackById("100")["count"].integer(), 120);
    EXPECT_EQ(Connection::ACTION_COINS_COUNT, 120);
}
