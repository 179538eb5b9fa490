#include "server/AccountTest.h"

#include "base/SharedManager.h"
#include "runtime/SteppedApp.h"
#include "runtime/gpu/Bitmap.h"
#include "server/MobileDevicePropertiesUtil.h"
#include "server/MobileNetworkingManager.h"
#include "server/services/OrvoGPGExtension.h"
#include "toolkit/windows/Dialog.h"

using namespace hollyfen;
using rt::Value;

namespace {

using Device = MobileDevicePropertiesUtil;
using Networking = MobileNetworkingManager;
using DeviceGameServices = OrvoGPGExtension;

struct GameServices : AccountTest {
    static GP& service() { return *Networking::gameService; }
    void openInboxWithGifts(const std::string& types) {
        Value inbox = Value::list();
        for (const char type : types)
            inbox.push(Value::record({{"requestID", std::to_string(inbox.size())}, {"type", type - '0'}}));
        world.serverData("game services").set("inbox", inbox);
        service().giftsShowInbox();
        driver.run(2);
    }
    std::string lastCall() const {
        const auto& [function, arguments] = driver.fakeDevice.gameServices->calls.back();
        return function + " " + rt::json::write(arguments);
    }
};

struct PlatformServices : SteppedApp {
    PlatformServices() { SharedManager::init(); }
    rt::scripted::FakeDevice devices;
};

} // namespace

TEST_F(GameServices, GameSendsScoresAchievementsAndEvents) {
    world.serverSettings().set(
        "game_services", parseJson(R"({"leaderboard": "L", "achievements": ["A1", "A2", "A3"], "events": {"bombs": "B"}})"));
    startAsGuest();
    EXPECT_EQ(Networking::gsName + " " + Networking::gs_uid + " " + service().playerName, "GPG g100000 Robin");
    Networking::submitScore(3);
    EXPECT_EQ(lastCall(), R"(submitScore ["L",3])");
    for (const int location : {3, 0, 25}) service().unlockAchievement(location);
    EXPECT_EQ(lastCall(), R"(unlockAchievement ["A3",0])");
    GP::incrementQuestData(GP::LBOMB_QUEST, 2);
    GP::incrementQuestData(GP::TBOMB_QUEST, 0);
    EXPECT_EQ(world.serverData("game services")["events"]["B"].integer(), 3);
    service().requestWish();
    const Value wish = driver.fakeDevice.gameServices->calls.back().second;
    EXPECT_TRUE(wish[0].integer() == 2 && wish[1].text().starts_with("sample_wish_id_") && wish[2].integer() == 1);
    EXPECT_FALSE(rt::decodePicture(wish[4].text()).value().isTransparent());
}

TEST_F(GameServices, PlayerCanAcceptAtMostFiveGiftedLivesADay) {
    startLoggedIn();
    const auto setLives = [this](int lives) {
        myAccount()["user"].set("life", lives);
        Connection::syncPlayerData();
        driver.run(4);
    };
    setLives(4);
    openInboxWithGifts("1112");
    EXPECT_EQ(world.serverData("game services")["inbox"].size(), 2u)
        << "only one life is missing, so the game must accept only one of the three lives, and the friend's wish";
    EXPECT_TRUE(showsText("Your lives are full") && showsText("x1"));
    press("share_button");
    Connection::syncPlayerData();
    driver.run(1);
    EXPECT_EQ(Main::player.life, 5) << "the server's response must not remove the new life";
    setLives(0);
    openInboxWithGifts("11111");
    EXPECT_EQ(Main::player.life, 4);
    EXPECT_TRUE(showsText("enough gifts for today"));
    rt::setWallClock(rt::wallClock() + 86400);
    Connection::syncPlayerData();
    driver.run(1);
    setLives(0);
    openInboxWithGifts("11111");
    EXPECT_EQ(Main::player.life, 5);
}

TEST_F(GameServices, PlayerReceivesOnlyValidQuestRewards) {
    startAsGuest();
    for (const char* reward : {"<html>", R"({"gold": -5})", R"({"gold": 50})"})
        driver.fakeDevice.gameServices->dispatch("quest_rewarded", reward);
    driver.run(2);
    EXPECT_TRUE(showsText("REWARD RECEIVED!") && showsText("x50"));
    press("share_button");
    EXPECT_TRUE(Dialog::queue().empty());
    EXPECT_EQ(Main::player.coins(), 80);
}

TEST_F(PlatformServices, InvalidCallsToGameServicesThrowExceptions) {
    const auto complaint = [](const std::function<void()>& call) -> std::string {
        try {
            return call(), "";
        } catch (const std::exception& error) {
            return std::string(error.what()).substr(0, 30);
        }
    };
    const rt::Bitmap icon(1, 1);
    GP().signIn([] { FAIL() << "this callback must not be called, because the device has no game services"; });
    GP::incrementQuestData(GP::FROG_QUEST, 1);
    const std::pair<std::function<void()>, const char*> cases[] = {
        {DeviceGameServices::login, "OrvoGPGExtension is not inited"},
        {DeviceGameServices::init, ""},
        {DeviceGameServices::init, "OrvoGPGExtension is already in"},
        {DeviceGameServices::login, "ERROR - Extension context is n"},
        {[&] { DeviceGameServices::giftsSendRequest(3, "", 1, "", &icon); }, "invalid type! must be '1' (TYP"},
        {[&] { DeviceGameServices::giftsSendRequest(1, "", 15, "", &icon); }, "invalid requestLifetimeDays! m"},
        {[] { DeviceGameServices::giftsSendRequest(1, "", 14, "", nullptr); }, "bitmapData cannot be null!"},
        {[] { DeviceGameServices::eventSubmit("e", 0); }, "invalid incrementAmount! must "},
        {[] { DeviceGameServices::incrementAchievement("a", 0); }, "invalid steps! must be greater"}};
    for (const auto& [call, expected] : cases) EXPECT_EQ(complaint(call), expected);
    EXPECT_FALSE(DeviceGameServices::isConnected());
}

TEST_F(PlatformServices, DeviceIdStaysTheSameIfAdvertisingIdChanges) {
    Networking::AD_ID = "limited";
    EXPECT_EQ(Device::getADVID(), "");
    EXPECT_EQ(Device::getSomeID(), Device::getNID());
    EXPECT_EQ(Device::getNID().size(), 32u);
    Networking::AD_ID = "first";
    const std::string hashed = Device::getADVID();
    Networking::AD_ID = "second";
    EXPECT_EQ(Device::getADVID(), hashed);

    const std::string start = Device::getIdForStartTrack();
    rt::app().runFor(2);
    EXPECT_EQ(Device::getIdForStartTrack(), start);
    EXPECT_NE(Device::getIdForStartTrack(), start);

    devices.info->networkInterfaceList = *rt::json::parse(R"([{"name": "WiFi"}, {"name": "en0", "hardwareAddress": "0A:1B"}])");
    EXPECT_EQ(Device::getMac(), "0A:1B");
    for (const auto& [system, name] :
         {std::pair{"iPhone OS 7 iPad4,1", "ipad3"}, {"iPhone OS 9", "unknown"}, {"Linux", "android"}}) {
        devices.info->operatingSystemName = system;
        EXPECT_EQ(Device::getDeviceName(), name);
    }
}
