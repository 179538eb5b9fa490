#include "shop/ShopTest.h"

#include "analytics/GameLoadingMonitor.h"
#include "analytics/KontagentApiWrapperMobile.h"
#include "analytics/OrvoReferral.h"
#include "analytics/OrvoReferralExtension.h"
#include "analytics/OrvoStatWrapper.h"
#include "analytics/PellStatistics.h"
#include "analytics/StatisticsChannel.h"
#include "analytics/notifications/APN.h"
#include "app/SimulatedPlayer.h"
#include "base/SharedManager.h"
#include "base/VersionGame.h"
#include "base/log/Log.h"
#include "play/PlayedLevel.h"
#include "play/Progress.h"
#include "runtime/data/Json.h"
#include "server/MobileNetworkingManager.h"

#include <algorithm>
#include <csignal>
#include <fmt/ranges.h>
#include <set>
#include <sys/wait.h>

using namespace hollyfen;
using rt::Value;

namespace {

// Returns all fields of a request as one text. Leaves out "sid" and "s", whose values are different in each run.
std::string fieldsText(const world::Fields& fields) {
    std::string text;
    for (const auto& [name, value] : fields.all)
        if (name != "sid" && name != "s") text += (text.empty() ? "" : " ") + name + "=" + value;
    return text;
}

struct AnalyticsEvents : ShopTest {
    static constexpr const char* apiKey = "0123456789abcdef0123456789abcdef";

    AnalyticsEvents() {
        Value analytics = world.serverSettings()["analytics"];
        analytics.set("collector", world.url("/collect/events/"));
        analytics.set("api_key", apiKey);
        analytics["partner"].set("test", world.url("/collect/partner/test"));
        driver.fakeDevice.adAttribution->isSupported = true;
        analytics.set("attribution", Value::record({{"app_key", "start"}}));
        for (const char* event : {"launch", "levelUp", "payWindow", "tutorStart", "tutorFinish"})
            analytics["attribution"].set(event, event);
    }
    static KontagentApiWrapperMobile& kontagent() { return KontagentApiWrapperMobile::instance(); }
    static std::string logText() {
        Log::writeBufferToFile();
        return Log::getLoggerData()["log"].text();
    }
    // Runs `action`, and returns the requests that this action has sent to the test server `peer`.
    std::vector<world::Request> requestsDuring(const std::string& peer, const std::function<void()>& action) {
        driver.run(0.1);
        world.forgetRequests();
        action();
        driver.run(0.1);
        return world.requests(peer);
    }
    std::vector<world::Request> eventMessages(const std::string& kind) {
        auto all = world.requests("events");
        std::erase_if(all, [&](const world::Request& request) { return !request.path.ends_with("/" + kind + "/"); });
        return all;
    }
    // Returns what the game has tracked since the last call of this function, in alphabetical order:
    // - for each event sent to the event collector: its subtypes and its name, separated by slashes
    // - for each other message to the event collector: its type
    // - events for the partner companies' statistics, in round brackets
    // - events for the attribution service, in square brackets
    std::string takeTrackedEventsText() {
        std::set<std::string> all;
        for (const world::Request& message : world.requests("events")) {
            std::string path;
            for (const char* subtype : {"st1", "st2", "st3"})
                if (message.query.has(subtype)) path += message.query[subtype] + "/";
            const std::string kind = message.path.substr(message.path.size() - 4, 3);
            // Leave out "prf", the reports of the frame rate, because they do not depend on the player.
            if (kind != "prf") all.insert(kind == "evt" ? path + message.query["n"] : kind);
        }
        for (const world::Request& event : world.requests("partner")) all.insert("(" + fieldsText(event.query) + ")");
        for (const auto& [function, arguments] : std::exchange(driver.fakeDevice.adAttribution->calls, {}))
            if (function != "isEnabled") all.insert("[" + arguments[0].text() + "]");
        world.forgetRequests();
        return fmt::format("{}", fmt::join(all, " "));
    }
};

} // namespace

TEST_F(AnalyticsEvents, EventsHaveTheExpectedFields) {
    startAsGuest(7);
    KontagentApi& api = kontagent().api;
    const struct {
        std::function<void()> action;
        std::string kind, fields;
    } cases[] = {{[] { kontagent().trackEvent("LEVEL_UP", 8); }, "evt", "n=LEVEL_UP v=8 l=7"},
                 {[] { kontagent().trackEvent("levelstart/7", 0); }, "evt", "n=7 l=7 st1=levelstart"},
                 {[] { kontagent().trackEvent("a/b/c/d/e"); }, "evt", "n=e v=1 l=7 st1=a st2=b st3=c"},
                 {[&] {
                      api.trackEvent("1", "x&y", Value::record({{"level", 0}, {"data", "hi"}}));
                  },
                  "evt", "n=x&y l=0 data=aGk="},
                 {[] { kontagent().trackPrf("fps", 59.5); }, "prf",
                  "n=fps v=59.5 b=" + VersionGame::getVersion() + " r=Linux 6.1 sw=1080 sh=1920 l=7 st1=menu_screen"},
                 {[] { kontagent().trackUserInformation("1", 1990, "2", 0); }, "cpu", "b=1990 g=m"},
                 {[&] {
                      api.trackRevenue("1", 300, Value::record({{"type", "direct"}, {"subtype1", "o1"}}));
                  },
                  "mtu", "v=300 tu=direct st1=o1"},
                 {[&] { api.trackRMK("1", "5", "5.a"); }, "rmk", "reward_id=5 reward_desc=5.a l=0 d=0 n= slice="},
                 {[&] { api.trackInviteSent("1", "2,3", "tag"); }, "ins", "r=2,3 u=tag"},
                 {[&] {
                      api.trackThirdPartyCommClick("ad", "t", Value::record({{"subtype1", "ad_kad_a_b_c_d"}}));
                  },
                  "ucc", "tu=ad su=t st1=a st2=b st3=c_d"},
                 {[&] { api.trackApplicationAdded("1"); }, "apa", "su=t"}};
    for (const auto& [action, kind, fields] : cases) {
        const auto heard = requestsDuring("events", action);
        ASSERT_EQ(heard.size(), 1u) << fields;
        EXPECT_EQ(heard[0].path, std::string("/collect/events/") + apiKey + "/" + kind + "/");
        EXPECT_EQ(fieldsText(heard[0].query), fields);
    }
    const auto error = requestsDuring("events", [] { kontagent().trackError("payment", "PURSHASE_FAILED"); });
    ASSERT_EQ(error.size(), 1u);
    EXPECT_NE(error[0].body.find("name=\"n\"\r\n\r\nPURSHASE_FAILED\r\n"), std::string::npos)
        << "an error must be sent as multipart form data";
}

TEST_F(AnalyticsEvents, EachLoadingStepIsTrackedOnce) {
    driver.fakeDevice.info->networkInterfaceList =
        *rt::json::parse(R"([{"name": "wlan0", "active": true, "hardwareAddress": "1A:2B:3C:4D:5E:6F"}])");
    // At the end, this test checks that the secret `apiKey` does not appear in the log. The device's default id contains the same
    // characters, so use another id.
    driver.fakeDevice.info->id = "this-device";
    APN::token = "the-push-token";
    startAsGuest();
    for (int i = 0; i < 3; ++i) kontagent().api.trackPageRequest("1");
    driver.run(31);

    const auto events = world.requests("events");
    EXPECT_EQ(std::ranges::count(events, "as00", [](const world::Request& message) { return message.query["sdk"]; }), 1);
    for (const world::Request& message : events) EXPECT_EQ(message.query["sid"], events[0].query["sid"]);
    for (const char* stage : {"config_json_loaded", "unpacking_zips_complete", "created_main", "preload_finish", "end_load_game"})
        EXPECT_EQ(std::ranges::count(events, stage, [](const world::Request& message) { return message.query["n"]; }), 1)
            << stage;
    EXPECT_EQ(eventMessages("pgr").size(), 2u);
    EXPECT_EQ(eventMessages("prf").size(), 1u) << "the frame rate must be reported once in the first 31 s";

    const world::Fields first = world.requests("starts").at(0).query;
    EXPECT_EQ(first["install"] + " " + first["app"] + " " + first["os"] + " " + first["push_token"],
              "true tobrel2_int 6.1 the-push-token");
    EXPECT_FALSE(first.has("kt_key"));
    const auto known = requestsDuring("starts", [] { kontagent().trackAppStart(false, "77"); });
    EXPECT_EQ(known.at(0).query["kt_key"] + " " + known[0].query["s"], std::string(apiKey) + " 77");

    world.setServerCondition({world::Condition::Down});
    requestsDuring("events", [] { kontagent().trackEvent("lost"); });
    for (const char* secret : {apiKey, "the-push-token"}) EXPECT_EQ(logText().find(secret), std::string::npos) << secret;
}

TEST_F(AnalyticsEvents, NewPlayerIsTrackedUntilTheFirstWin) {
    showsLessons = true;
    start();
    EXPECT_EQ(world.requests("starts").size(), 2u)
        << "the start must be reported twice: first without the player's id, then with the id";
    EXPECT_EQ(
        takeTrackedEventsText(),
        "100/dowloading_zips 20/dowloading_zips 40/dowloading_zips 60/dowloading_zips 80/dowloading_zips [launch] [start] apa "
        "assets_complete config_json_loaded cpu created_main main_menu/end_load_game main_menu/start_load_game "
        "open_atlass_complete pgr preload_finish psr unpacking_zips unpacking_zips_complete");
    driver.press("btnPlay");
    SimulatedPlayer(driver).winLevel(1);
    std::set<std::string> sampled;
    for (const world::Request& sample : eventMessages("prf")) sampled.insert(sample.query["st1"]);
    EXPECT_TRUE(sampled.contains("game_screen") && sampled.contains("map_screen"));
    EXPECT_EQ(
        takeTrackedEventsText(),
        "(event=custom type=detailed_track add=level_1 sort=0) (event=custom type=detailed_track add=level_1 sort=1) "
        "(event=custom type=detailed_track add=level_1_win sort=1) (event=mission event_type=won mission=1) LEVEL_UP [levelUp] "
        "[tutorStart] levelopen/2 levelstart/1 levelwin/1 main_menu/start_game tutorial/next_step2 tutorial/next_step3 "
        "tutorial/step1 tutorial/step2 tutorial/step3");
}

TEST_F(AnalyticsEvents, DisabledAttributionTrackerGetsNoEvents) {
    driver.fakeDevice.adAttribution->presetResults.set("isEnabled", false);
    start();
    EXPECT_EQ(takeTrackedEventsText().find("[launch]"), std::string::npos);
}

TEST_F(AnalyticsEvents, PurchasesAreTracked) {
    startLoggedIn({.network = "mmm", .level = 12, .gold = 100});
    goToMap();
    takeTrackedEventsText();
    for (const char* button : {"btnShop", "item_2/btnBuy", "buy_button"}) press(button);
    pressBack();
    EXPECT_EQ(takeTrackedEventsText(),
              "(event=payment price=69 amount=1 level=12 real=false item_=2) boosterpopup/buy boosterpopup/buydone "
              "boosterpopup/show shop/booster_popup shop/buy shop/from_map");
    openGoldShop();
    press("coins_pack_240/btnBuy", 5);
    EXPECT_EQ(takeTrackedEventsText(), "[payWindow] bank/buy bank/buydone mtu");
    driver.fakeDevice.billing->presetResults.set("buy", "fail");
    openGoldShop();
    press("coins_pack_240/btnBuy", 5);
    EXPECT_EQ(takeTrackedEventsText(), "[payWindow] bank/buy err");
    for (const std::string& signature : {std::string("forged"), world::md5("25.spring")}) {
        rt::app().handleLaunch({"hollyfen://open?sig_reward=" + signature + "&reward=25.spring"});
        driver.run(4);
    }
    EXPECT_EQ(takeTrackedEventsText(),
              "ad_reward/android/25/delivered ad_reward/android/25/failure ad_reward/android/25/success rmk");
}

TEST_F(AnalyticsEvents, AbortedAndLostLevelsAreTracked) {
    startLoggedIn({.level = 12, .gold = 100});
    goToMap();
    Game::getLevelById(12).set("moveLimit", 1);
    SimulatedPlayer traveller(driver);
    press("11");
    pressBack();
    press("marker"); // opens the player's current level
    traveller.enterLevel(12);
    takeTrackedEventsText();
    press("plus1");
    press("buy_button", 5);
    EXPECT_EQ(takeTrackedEventsText(),
              "(event=usebooster booster_=4 level=12) boosterpopup/buy boosterpopup/buydone boosterpopup/show "
              "shop/ingame_booster_popup");
    driver.pressKey("back");
    traveller.waitForWindow("QuitLevelDialog");
    press("btnCancel", 4);
    EXPECT_EQ(takeTrackedEventsText(), "(event=mission event_type=aborted mission=12) levelexit/12");

    traveller.enterLevel(12);
    traveller.playUntil("LevelFailedLastChanceDialog");
    takeTrackedEventsText();
    press("ask_button");
    EXPECT_EQ(takeTrackedEventsText(),
              "(event=custom type=friends_help add=12 sort=0) (event=request user_from_=100000 user_to_=100004)");
    traveller.playUntil("RetryLevelDialog");
    driver.run(2);
    EXPECT_EQ(takeTrackedEventsText(), "levellose/12");
}

TEST_F(AnalyticsEvents, EndOfTutorialIsTrackedWhenPlayerEntersLevel15) {
    startAsGuest(15);
    goToMap();
    SimulatedPlayer(driver).enterLevel(15);
    EXPECT_NE(takeTrackedEventsText().find("[tutorFinish]"), std::string::npos);
}

TEST_F(AnalyticsEvents, LogIsUploadedOnlyOnceAfterGameIsKilled) {
    const pid_t game = fork();
    if (game == 0) {
        startAsGuest();
        Log::add("the last step");
        driver.run(1);
        std::raise(SIGKILL);
    }
    waitpid(game, nullptr, 0);
    startAsGuest();
    driver.run(4);
    GameLoadingMonitor::sendLogToServer("another error");
    driver.run(1);
    ASSERT_EQ(world.requestNames("logs"), "autolog");
    auto form = world.lastRequest("autolog").form;
    EXPECT_EQ(form["ll_name"], "ANDROID_INT_CRASH");
    EXPECT_NE(form["ll_log"].find("the last step"), std::string::npos);
}

TEST_F(AnalyticsEvents, LogIsUploadedOnlyAfterErrors) {
    driver.preparations.push_back([] { rt::storage().write("log.txt", "all went well"); });
    startAsGuest();
    driver.run(4);
    EXPECT_EQ(world.requestNames("logs"), "");
    for (const char* what : {"first", "second"})
        rt::timers().afterMilliseconds(0, rt::permanentCallbackOwner(), [what] { throw std::runtime_error(what); });
    driver.run(1);
    ASSERT_EQ(eventMessages("err").size(), 2u);
    const std::string told = eventMessages("err")[0].body + eventMessages("err")[1].body;
    for (const char* what : {"first", "second"})
        EXPECT_NE(told.find(what), std::string::npos) << "the reports must contain the messages of both errors";
    ASSERT_EQ(world.requestNames("logs"), "autolog");
    EXPECT_NE(world.lastRequest("autolog").form["ll_log"].find("first"), std::string::npos);
}

TEST_F(AnalyticsEvents, EventsForPartnerCompaniesAreSentInOrder) {
    world.serverSettings()["analytics"]["partner"].set("production", world.url("/collect/partner/live"));
    world.serverSettings()["analytics"]["partner"].set(
        "applications", *rt::json::parse(R"({"7": {"key": "0a1b2c3d", "secret": "Secret", "production": true}})"));
    startAsGuest();
    std::vector<std::string> lines;
    for (const world::Request& request : requestsDuring("partner", [] {
             OrvoStatWrapper::trackMissionWon(3); // sends nothing, because OrvoStatWrapper::init() was not called yet
             PellStatistics::trackMission(PellStatistics::MISSION_TYPE_ABORTED, 12);
             PellStatistics::trackPayment(50, 1, 7, false);
             for (const int value : {-1, 5, -1}) PellStatistics::trackCustom("c", value, "x");
             PellStatistics::init("7", "ann");
             PellStatistics::trackRequest("1", "2,3");
             PellStatistics::trackUseBooster(2, 9);
         }))
        lines.push_back(request.name + " " + fieldsText(request.query));
    const auto sig = [](const std::string& values) { return " sig=" + world::md5(values + "Secret").substr(0, 10); };
    EXPECT_EQ(lines,
              (std::vector<std::string>{
                  "test event=mission event_type=aborted mission=12", "test event=payment price=50 amount=1 level=7 real=false",
                  "test event=custom type=c add=x sort=0", "test event=custom type=c add=x sort=5",
                  "test event=custom type=c add=x sort=1",
                  "live app_key=0a1b2c3d event=request user_from_=1 user_to_=2,3" + sig("0a1b2c3drequest12,3"),
                  "live app_key=0a1b2c3d user_=ann event=usebooster booster_=2 level=9" + sig("0a1b2c3d2usebooster9ann")}));

    OrvoStatWrapper::init("bo", "k", {}, true);
    EXPECT_EQ(fieldsText(requestsDuring("partner", [] { OrvoStatWrapper::trackMissionWon(12); }).at(0).query),
              "app_key=k user_=bo event=levelup level=12");
    OrvoStatWrapper::init("", "k", {}, true);
    EXPECT_TRUE(requestsDuring("partner", [] { OrvoStatWrapper::trackMissionWon(12); }).empty());
}

TEST_F(AnalyticsEvents, UnansweredEventDoesNotBlockTheQueue) {
    driver.addGame = {};
    driver.start();
    StatisticsChannel channel;
    channel.endpoint = world.url("/collect/partner/test");
    world.setServerCondition({world::Condition::Silent}, "partner");
    channel.sendSocialPostEvent("first");
    channel.sendSocialPostEvent("second");
    driver.run(31);
    EXPECT_EQ(world.lastRequest("test").query["type"], "second");
}

TEST_F(AnalyticsEvents, PushTokenIsSentWithPlayerData) {
    world.serverSettings()["analytics"].set("push_sender", "123456789012");
    startAsGuest(12);
    EXPECT_EQ(driver.fakeDevice.pushNotifications->senderIds, std::vector<std::string>{"123456789012"});
    world.setServerCondition({world::Condition::Down}, "push");
    requestsDuring("push", APN::sendPushToken);
    EXPECT_FALSE(APN::isInited);
    world.setServerCondition({}, "push");
    const world::Fields told =
        requestsDuring(
            "push",
            [this] { driver.fakeDevice.pushNotifications->dispatch(rt::devices::PushNotifications::TOKEN_RECEIVED, "t0ken"); })
            .at(0)
            .query;
    EXPECT_EQ(told["token"] + " " + told["snname"] + " " + told["uid"] + " " + told["l"] + " " + told["device"],
              "t0ken no 1 12 android");
    EXPECT_FALSE(told.has("birthday"));
    EXPECT_TRUE(APN::isInited);
    EXPECT_EQ(logText().find("t0ken"), std::string::npos);

    const auto click = requestsDuring("events", [this] {
        driver.fakeDevice.pushNotifications->dispatch(rt::devices::PushNotifications::OPENED, Value::record({{"id", 17}}));
    });
    ASSERT_EQ(click.size(), 1u);
    EXPECT_EQ(fieldsText(click[0].query), "n=17 v=1 l=12 st1=push_new_click");
}

TEST_F(AnalyticsEvents, PushTokenIsSentAgainWhenPlayersNameIsKnown) {
    startLoggedIn();
    // The first request must not contain the player's name, and the last request must contain the name. The second request may or
    // may not contain the name.
    const std::vector<world::Request> told = world.requests("push");
    ASSERT_EQ(told.size(), 3u);
    EXPECT_FALSE(told.front().query.has("name"));
    EXPECT_EQ(told.back().query["name"], "Robin");
}

TEST_F(AnalyticsEvents, InstallationSourceIsReadFromAppStoreResponse) {
    const std::pair<const char*, const char*> cases[] = {
        {"utm_source=a;referrer=utm_source%3Dpromo%26utm_medium%3Dlink", "utm_source=promo&utm_medium=link"},
        {"referrer=a=b;install_referrer=x+y", "x+y"},
        {"utm_source=a", ""},
        {"referrer=50%zz", ""}};
    EXPECT_THROW(OrvoReferralExtension::getAndroidStoreIntentRaw(), std::logic_error)
        << "the function must throw an exception before init() is called";
    OrvoReferralExtension::init();
    for (const auto& [raw, referrer] : cases) {
        driver.fakeDevice.referrer->presetResults.set("getAndroidStoreReferral", raw);
        EXPECT_EQ(OrvoReferralExtension::getAndroidStoreReferralString(), referrer) << raw;
    }
}

TEST_F(AnalyticsEvents, ReportAboutInstallationIncludesTheReferrer) {
    driver.fakeDevice.referrer->presetResults.set("getAndroidStoreReferral", "referrer=utm_source%3Dpromo");
    startAsGuest();
    auto told = world.requests("events");
    std::erase_if(told, [](const world::Request& message) { return !message.query.has("u"); });
    ASSERT_EQ(told.size(), 2u);
    // The two requests use different connections, so they may arrive in any order.
    std::ranges::sort(told, {}, &world::Request::path);
    EXPECT_TRUE(told[0].path.ends_with("/apa/") && told[1].path.ends_with("/psr/"));
    for (const world::Request& message : told) EXPECT_EQ(message.query["u"], "utm_source=promo");

    world.forgetRequests();
    MobileNetworkingManager::isInitialized = false; // simulates the next start of the game
    MobileNetworkingManager::init();
    driver.run(1);
    EXPECT_TRUE(eventMessages("psr").empty());
    EXPECT_TRUE(eventMessages("apa").empty());
}

TEST_F(AnalyticsEvents, UnsentInstallationReportIsSentAtTheNextStart) {
    driver.fakeDevice.referrer->presetResults.set("getAndroidStoreReferral", "referrer=utm_source%3Dpromo");
    world.setServerCondition({world::Condition::Down}, "events");
    startAsGuest();
    world.setServerCondition({});
    for (const std::size_t news : {1, 0}) {
        world.forgetRequests();
        MobileNetworkingManager::init(); // simulates the next start of the game
        driver.run(1);
        EXPECT_EQ(eventMessages("psr").size(), news);
        EXPECT_EQ(eventMessages("apa").size(), news);
    }
}

TEST_F(AnalyticsEvents, MissedPeriodicReportsAreSkippedAfterDeviceSleep) {
    startAsGuest();
    PellStatistics::startSession();
    driver.run(1);
    world.forgetRequests();
    rt::app().step(rt::ticks(8 * 3600));
    driver.run(1);
    EXPECT_EQ(eventMessages("prf").size(), 1u) << "the frame rate must be reported only once when the device wakes up";
    EXPECT_TRUE(world.requests("partner").empty());
    driver.run(60);
    EXPECT_EQ(eventMessages("prf").size(), 3u) << "after that, the frame rate must be reported every 30 s";
    EXPECT_EQ(world.requests("partner").size(), 1u);
}

// In this test, the game may use the internet, but a proxy catches and counts all requests.
TEST_F(GameTest, GameSendsNoRequestsWithDefaultConfiguration) {
    const LoopbackServer proxy([](const std::string&) { return LoopbackServer::closeConnection; });
    for (const char* name : {"http_proxy", "https_proxy", "all_proxy"}) setenv(name, proxy.url("").c_str(), 1);
    for (const char* name : {"no_proxy", "NO_PROXY"}) unsetenv(name);
    driver.network = rt::NetworkAccess::All;
    driver.preparations.push_back([] { storeGuestProgress(12, 30); });
    start();
    openLevelOnScreen(driver, levelRecord(12));
    BubbleMain::getInstance()->endGame(BubbleMain::END_GAME_WIN);
    driver.run(65);
    driver.sendToBackground();
    driver.run(3600);
    driver.bringToForeground();
    driver.run(65);
    EXPECT_EQ(proxy.requestCount(), 0);

    rt::http().get("http://collector.invalid/", rt::permanentCallbackOwner(), {});
    driver.run(0.1);
    EXPECT_EQ(proxy.requestCount(), 1)
        << "this request must reach the proxy; otherwise, the proxy cannot have seen the game's other requests";
}
