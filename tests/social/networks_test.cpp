#include "VirtualScreen.h"
#include "play/WorldTest.h"

#include "base/SharedManager.h"
#include "base/log/Log.h"
#include "runtime/data/Json.h"
#include "runtime/device/Desktop.h"
#include "runtime/store/DataStores.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "social/FriendsManager.h"
#include "social/PellSocApi.h"
#include "social/WallPostImageType.h"
#include "social/networks/FBMNetwork.h"
#include "social/networks/FacebookModule.h"
#include "social/networks/MMConnect.h"
#include "social/networks/OKConnect.h"
#include "social/networks/VKConnect.h"
#include "social/networks/WebLogin.h"
#include "toolkit/WebBrowser.h"
#include "world/Modules.h"

#include <ranges>

using namespace hollyfen;
using rt::Value;
using Ids = SocApiNetwork::UserIds;

namespace {

// Tests the adapters and the logins of all social networks. The game is started as a guest, and the tests call the adapters and
// logins directly.
struct SocialNetworks : WorldTest {
    rt::CallbackOwner listener;
    // One character for each finished login. "+": success; "-": refusal; "s": no response from the server; "x": the player has
    // closed the login page.
    std::string loginOutcomes;
    int friendsLoadedCount = 0; // number of times that the game has finished loading friends

    void SetUp() override {
        WorldTest::SetUp();
        if (IsSkipped()) return;
        startAsGuest();
        PellSocApi::GLOBAL_DISPATCHER().on(NetworkEvent::INIT_OK, &listener, [this] { ++friendsLoadedCount; });
        world.forgetRequests();
    }
    void beginLogin(const std::string& network) {
        if (network == "fbm") return world::openFacebookSession(world);
        const auto connect = network == "vkm" ? VKConnect::connect : network == "okm" ? OKConnect::connect : MMConnect::connect;
        connect(createLoginCallback());
    }
    LoginCallback createLoginCallback() {
        return [this](LoginOutcome outcome) { loginOutcomes += "+-sx"[int(outcome)]; };
    }
    void logIn(const std::string& network) {
        beginLogin(network);
        driver.run(1);
    }
    void loadFriends(const std::string& network) {
        PellSocApi::init(Value::record({{"network", network}}));
        driver.run(1);
    }
    void logInAndLoadFriends(const world::Player& who) {
        world::addPlayer(world, who);
        logIn(who.network);
        loadFriends(who.network);
    }
    static std::string serverNameOf(const std::string& network) { return network.substr(0, 2); }
    static FriendsManager& friendsManager() { return FriendsManager::instance(); }
    Value& webAnswers() { return driver.fakeDevice.webView->playerAnswers; }
    static void expectNoSecretIsStoredUnencrypted() {
        Log::writeBufferToFile();
        EXPECT_EQ(rt::storage().read("log.txt")->find("secret-"), std::string::npos);
        for (const std::string& name : rt::dataStores().names())
            EXPECT_EQ(rt::json::write(rt::dataStores().open(name)).find("secret-"), std::string::npos) << name;
    }
    Value lastCall(const std::string& function) {
        for (const auto& [name, arguments] : driver.fakeDevice.socialNetwork->calls | std::views::reverse)
            if (name == function) return arguments;
        return {};
    }
};

} // namespace

TEST_F(SocialNetworks, EachNetworkUsesItsOwnProtocol) {
    struct Case {
        const char *network, *requestNames, *loginQueryNames;
        std::size_t appFriendCount, friendCount;
        const char *birthday, *loginData;
    };
    const Case cases[] = {
        {"fbm", "apprequests me friends invitable_friends", "", 300, 310, "05/13/1975", "FB"},
        {"vkm", "authorize grant users.get friends.getAppUsers users.get friends.get users.get",
         "client_id scope response_type display v revoke redirect_uri", 320, 320, "13.5.1975", ""},
        {"okm", "authorize connect.php users.getInfo friends.getAppUsers users.getInfo friends.get users.getInfo",
         "client_id scope response_type layout v redirect_uri", 90, 90, "1975-05-13", "secret-okm-2"},
        {"mmm", "authorize grant mmAuth.php users.getInfo friends.getAppUsers users.getInfo friends.get users.getInfo",
         "client_id response_type display scope redirect_uri", 320, 320, "13.05.1975", "secret-mmm-4"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.network);
        world.forgetRequests();
        logInAndLoadFriends({.network = each.network, .id = "700040", .friends = 320, .invitableFriends = 10});
        EXPECT_EQ(world.requestNames(serverNameOf(each.network)), each.requestNames);
        EXPECT_EQ(world.lastRequest("authorize").query.names(), each.loginQueryNames);
        EXPECT_EQ(PellSocApi::network_user_id(), "700040");
        EXPECT_EQ(PellSocApi::loginData(), each.loginData);
        EXPECT_EQ(friendsManager().playerProfile->birthDate, each.birthday);
        EXPECT_FALSE(friendsManager().playerProfile->isMale());
        EXPECT_EQ(friendsManager().appFriends().size(), each.appFriendCount);
        EXPECT_EQ(friendsManager().allFriends().size(), each.friendCount);
        const SocApiUser& first = *friendsManager().appFriends().at(0);
        EXPECT_EQ(first.network_id + " " + first.nameSurname() + " " + first.sex, "100001 Tom Miller 2");
        EXPECT_TRUE(first.photo.starts_with(world.url("/pictures/faces/100001")));
        EXPECT_FALSE(WebBrowser::onScreen);
    }
    EXPECT_EQ(loginOutcomes, "+++");
    EXPECT_EQ(friendsLoadedCount, 4);
    EXPECT_EQ(world::split(world.lastRequest("users.getInfo").query["uids"]).size(), 50u);
    expectNoSecretIsStoredUnencrypted();
}

TEST_F(SocialNetworks, LoadingFriendsEndsEvenIfRequestsFail) {
    const std::pair<std::string, std::vector<std::string>> steps[] = {
        {"fbm", {"apprequests", "me", "friends", "invitable_friends"}},
        {"vkm", {"users.get", "friends.getAppUsers", "friends.get"}},
        {"okm", {"users.getInfo", "friends.getAppUsers", "friends.get"}},
        {"mmm", {"users.getInfo", "friends.getAppUsers", "friends.get"}},
    };
    const world::Response faults[] = {
        {R"({"response": [{"ui)"}, {"", 502}, {R"({"error": {"error_code": 1}})"}, {"[null, 7, {}]"}};
    for (const auto& [network, names] : steps) {
        logInAndLoadFriends({.network = network});
        // Each time the game loads the friends, it requests profiles three times. `good` is the number of these requests that
        // succeed before the others fail.
        for (const std::string& name : names)
            for (const world::Response& fault : faults)
                for (int good = 0; good < (name.starts_with("users") ? 3 : 1); ++good) {
                    const auto left = std::make_shared<int>(good);
                    world.setResponse(name, [=, wrapped = network == "vkm"](const world::Request&) {
                        const Value profiles = world::parseJson(R"([{"uid": 100001}])");
                        if ((*left)-- <= 0) return fault;
                        return world::Response::withJson(wrapped ? Value::record({{"response", profiles}}) : profiles);
                    });
                    friendsLoadedCount = 0;
                    loadFriends(network);
                    EXPECT_EQ(friendsLoadedCount, 1) << network << " " << name << " " << fault.body;
                    world.setResponse(name);
                }
        for (const auto kind : {world::Condition::Down, world::Condition::Truncated}) {
            friendsLoadedCount = 0;
            world.setServerCondition({kind}, serverNameOf(network));
            loadFriends(network);
            EXPECT_EQ(friendsLoadedCount, 1) << network;
            EXPECT_TRUE(friendsManager().allFriends().empty());
        }
        world.setServerCondition({});
        driver.setNetwork(rt::NetworkAccess::Off);
        loadFriends(network);
        EXPECT_EQ(friendsLoadedCount, 2) << network;
        driver.setNetwork(rt::NetworkAccess::Loopback);
        driver.run(6);
    }
    driver.fakeDevice.socialNetwork->presetResults.set("graphRequest", "silent");
    friendsLoadedCount = 0;
    loadFriends("fbm");
    driver.run(120);
    EXPECT_EQ(friendsLoadedCount, 1) << "loading must end even if the Facebook module never responds";
    expectNoSecretIsStoredUnencrypted();
}

TEST_F(SocialNetworks, EachLoginCallsItsCallbackOnce) {
    for (const std::string network : {"vkm", "okm", "mmm"}) {
        SCOPED_TRACE(network);
        loginOutcomes.clear();
        webAnswers().set("authorize", "silent");
        logIn(network);
        driver.press("web_close");
        webAnswers().set("authorize", "cancel");
        logIn(network);
        EXPECT_EQ(loginOutcomes, "x-");
        webAnswers().set("authorize", "ok");
        driver.fakeDevice.webView->isSupported = false;
        logIn(network);
        EXPECT_NE(driver.visibleTexts().find("Logging in is not possible"), std::string::npos);
        driver.fakeDevice.webView->isSupported = true;
        world.setServerCondition({world::Condition::Down}, serverNameOf(network));
        logIn(network);
        world.setServerCondition({});
        logIn(network);
        EXPECT_EQ(loginOutcomes, "x-xs+");
        EXPECT_FALSE(WebBrowser::onScreen);
    }
}

TEST_F(SocialNetworks, LoginIgnoresTokensFromOtherWebsites) {
    struct Case {
        const char* network;
        std::string address;
        const char* outcome;
    };
    const std::string vk = world.url("/vk/oauth/blank.html"), mail = world.url("/mm/connect/oauth/success.html");
    const std::string ok = world.url("/ok/connect.php");
    webAnswers().set("authorize", "silent");
    for (const Case& each : {
             Case{"vkm", "https://evil.example/?" + vk + "#access_token=a&user_id=1", ""},
             {"vkm", vk + "#access_token=terror&user_id=1", "+"},
             {"vkm", vk + "#user_id=1", "-"},
             {"vkm", world.url("/vk/oauth/error"), "-"},
             {"okm", "https://evil.example/ok/connect.php?access_token=a&uid=1", ""},
             {"okm", ok + "?access_token=terror&uid=1", "+"},
             {"mmm", mail + "#access_token=a&x_mailru_vid=1&error=late", "-"},
             {"mmm", mail + "#access_token=unknown&x_mailru_vid=1", "-"},
         }) {
        WebBrowser::close();
        loginOutcomes.clear();
        WebLogin::deleteStoredLogin(each.network);
        logIn(each.network);
        driver.fakeDevice.webView->openPage(each.address);
        driver.run(1);
        EXPECT_EQ(loginOutcomes, each.outcome) << each.address;
        EXPECT_EQ(WebBrowser::onScreen, loginOutcomes.empty()) << each.address;
    }
    webAnswers().clear();
    world.setResponse("mmAuth.php", world::Response::page("<html>"));
    logIn("mmm");
    EXPECT_EQ(loginOutcomes, "-s");
    EXPECT_FALSE(WebBrowser::onScreen);
}

TEST_F(SocialNetworks, SessionEndsOnlyIfTokenIsRejected) {
    const std::pair<const char*, void (*)(LoginCallback)> networks[] = {
        {"vkm", VKConnect::resumeSession}, {"okm", OKConnect::resumeSession}, {"mmm", MMConnect::resumeSession}};
    for (const auto& [network, resume] : networks) {
        SCOPED_TRACE(network);
        const auto ask = [&, resume = resume] {
            resume(createLoginCallback());
            driver.run(1);
        };
        loginOutcomes.clear();
        ask();
        logIn(network);
        ask();
        using world::Condition;
        for (const auto kind :
             {Condition::Down, Condition::InvalidResponse, Condition::InvalidResponse, Condition::InvalidResponse}) {
            world.setServerCondition({kind}, serverNameOf(network));
            ask();
        }
        world.setServerCondition({});
        const Value tokens = world.serverData("tokens");
        for (const auto& [token, owner] : tokens.members()) Value(owner).set("revoked", true);
        ask();
        EXPECT_EQ(loginOutcomes, "-++ssss-");
        EXPECT_FALSE(WebBrowser::onScreen);
    }
    expectNoSecretIsStoredUnencrypted();
}

TEST_F(SocialNetworks, TokensAreSentOnlyOverSecureConnections) {
    for (const auto& [network, token] : {std::pair{"vkm", "access_token"}, {"okm", "refresh_token"}}) {
        for (const std::string next : {network, "no"}) {
            MobileNetworkingManager::connectTo(next);
            driver.run(3);
            EXPECT_EQ(WebLogin::storedToken(network, token).empty(), next == "no") << network;
        }
    }
    logInAndLoadFriends({.network = "mmm"});
    Connection::SOCIAL_BACKEND_MM = Connection::OK_CONNECT_URL = "http://127.0.0.1.example.org/";
    EXPECT_EQ(PellSocApi::loginData(), "");
    logIn("okm");
    EXPECT_EQ(loginOutcomes, "+x");
    std::string error;
    ApiRequestQueue::instance().add([] { return Connection::OK_CONNECT_URL; },
                                    [&](const ApiAnswer& answer) { error = answer.errorText(); });
    driver.run(1);
    EXPECT_EQ(error, "- the address is not https");
}

TEST_F(SocialNetworks, PendingRequestsFailWhenLoginStarts) {
    logInAndLoadFriends({.network = "vkm"});
    std::string found;
    for (const char* id : {"100001", "100002"})
        PellSocApi::getProfiles({id}, {&listener, [&](const SocApiUsers& users) { found += std::to_string(users.size()); }});
    beginLogin("vkm");
    EXPECT_EQ(found, "00");
    driver.run(1);
    EXPECT_EQ(found + loginOutcomes, "00++");
}

TEST_F(SocialNetworks, ExpiredTokenIsRefreshedOnce) {
    logInAndLoadFriends({.network = "okm"});
    std::string found;
    const auto askTwice = [&](int secondsOld) {
        const double obtained = SharedManager::getSetting("_okmconnect", "expires").number();
        rt::setWallClock(obtained + secondsOld);
        world.forgetRequests();
        for (const char* id : {"100001", "100002"})
            PellSocApi::getProfiles({id}, {&listener, [&](const SocApiUsers& users) { found += std::to_string(users.size()); }});
        driver.run(1);
    };
    askTwice(1800);
    EXPECT_EQ(world.requestNames("ok"), "users.getInfo users.getInfo");
    askTwice(1801);
    EXPECT_EQ(world.requestNames("ok"), "connect.php users.getInfo users.getInfo");
    EXPECT_EQ(found, "1111");

    world.setResponse("connect.php", world::Response::page("One moment"));
    rt::setWallClock(rt::wallClock() + 3600);
    friendsLoadedCount = 0;
    loadFriends("okm");
    ASSERT_EQ(friendsLoadedCount, 0);
    driver.press("web_close");
    driver.run(1);
    EXPECT_EQ(friendsLoadedCount, 1) << "loading must end when the player closes the login page";
    EXPECT_FALSE(WebBrowser::onScreen);
}

TEST_F(SocialNetworks, CallbacksTellWhetherMessageWasSent) {
    std::string told;
    const auto note = [&](const char* what) {
        return SocApiNetwork::IdsCallback(&listener, [&told, what](const Ids& ids) { told += what + ids.at(0) + " "; });
    };
    const auto send = [&] {
        told.clear();
        PellSocApi::api->sendRequest("A & B", {"100002", "100003"}, note("sent "), note("failed "), note("canceled "));
        driver.run(1);
        PellSocApi::api->sendNoticeOnWall("", "Три #1 & more", &WallPostImageType::FRIEND_PASSED, 0,
                                          {&listener, [&] { told += "posted"; }});
        driver.run(1);
        WebBrowser::close();
        return told;
    };
    logInAndLoadFriends({.network = "okm"});
    EXPECT_EQ(send(), "sent 100002 posted");
    EXPECT_EQ(world.lastRequest("messages.send").query["text"], "A & B");
    EXPECT_EQ(world.lastRequest("share.addLink").query["comment"], "Три #1 & more " + world.url("/pages/store?id=hollyfen"));
    world.setServerCondition({world::Condition::Down}, "ok");
    EXPECT_EQ(send(), "");
    EXPECT_NE(driver.visibleTexts().find("was not sent"), std::string::npos);

    logInAndLoadFriends({.network = "mmm"});
    EXPECT_EQ(send(), "sent 100002 posted");
    EXPECT_EQ(world.lastRequest("messages.post").query["message"], "A & B " + world.url("/pages/apps/100000"));
    EXPECT_EQ(world.lastRequest("share").query["description"], "Три #1 & more");
    world.setServerCondition({world::Condition::Down}, "mm");
    EXPECT_EQ(send(), "failed 100002 ");

    logInAndLoadFriends({.network = "vkm"});
    webAnswers().set("share.php", "silent");
    EXPECT_EQ(send(), "");
    EXPECT_EQ(world.lastRequest("share.php").query.names(), "noparse _fm url title description image");
    EXPECT_EQ(world.lastRequest("share.php").query["image"], world.url("/pictures/posts/beat_friend_score.jpg"));

    logInAndLoadFriends({});
    EXPECT_EQ(send(), "sent 100002 posted");
    EXPECT_EQ(lastCall("showRequestDialog")[4].text(), "100002,100003");
    EXPECT_EQ(lastCall("showFeedDialog")[5].text(), world.url("/pictures/posts/600/beat_friend_score.png"));
    for (const char* dialog : {"showRequestDialog", "showFeedDialog"})
        driver.fakeDevice.socialNetwork->presetResults.set(dialog, "cancel");
    EXPECT_EQ(send(), "canceled 100002 ");
}

TEST_F(SocialNetworks, LongPlayerNamesAreShortened) {
    std::string lines;
    for (int i = 0; i < 20'000; ++i) lines += "a\n";
    for (const char* network : {"fbm", "vkm"}) {
        world::addPlayer(world, {.network = network});
        world::person(world, network, "100000").set("first_name", lines);
        logInAndLoadFriends({.network = network});
        ASSERT_TRUE(friendsManager().playerProfile->first_name.starts_with("a a a"));
        EXPECT_LT(friendsManager().playerProfile->first_name.size(), 100u);
    }
}

TEST_F(SocialNetworks, LateFacebookResponseIsIgnored) {
    logInAndLoadFriends({});
    rt::scripted::NativeModule& module = *driver.fakeDevice.socialNetwork;
    std::string heard;
    const auto ask = [&] {
        FacebookModule::instance().graphRequest("/me", "GET", {},
                                                {&listener, [&](const Value& answer) { heard += answer["id"].text() + " "; }},
                                                {&listener, [&](const std::string&) { heard += "- "; }});
    };
    const auto report = [&](const char* id) {
        module.dispatch("graph_response", Value::record({{"path", "/me"}, {"data", Value::record({{"id", id}})}}));
    };
    module.presetResults.set("graphRequest", "silent");
    ask();
    driver.run(31);
    ask();
    report("late");
    EXPECT_EQ(heard, "- ");
    report("own");
    ask();
    driver.run(31);
    ask();
    report("only");
    driver.run(31);
    ask();
    report("next");
    EXPECT_EQ(heard, "- own - only next ");

    // A permission request waits at most 30 s for a running refresh of the permissions. Then the player has unlimited time to
    // answer.
    module.presetResults.set("refreshPermissions", "silent");
    module.presetResults.set("requestPermissions", "silent");
    for (int windows = 0; windows < 3; ++windows) FacebookModule::instance().refreshPermissions();
    FacebookModule::instance().requestPermissions("user_friends", {&listener, [&](bool done) { heard += done ? "yes" : "no"; }});
    driver.run(120);
    EXPECT_TRUE(heard.ends_with("next "));
    EXPECT_EQ(lastCall("requestPermissions")[0].text(), "user_friends");
    // The game ignores the first event, because it may be the late response to refreshPermissions(). The second event must be the
    // response to requestPermissions().
    module.dispatch("permissions_updated");
    module.dispatch("permissions_updated");
    EXPECT_TRUE(heard.ends_with("next yes"));

    // The first refresh gets no response and times out. The request for a permission must then wait only for the second refresh.
    FacebookModule::instance().refreshPermissions();
    driver.run(31);
    FacebookModule::instance().refreshPermissions();
    FacebookModule::instance().requestPermissions("publish_actions", {});
    module.dispatch("permissions_updated");
    EXPECT_EQ(lastCall("requestPermissions")[0].text(), "publish_actions");
}

TEST_F(SocialNetworks, EachFacebookRequestGetsItsOwnResponse) {
    logInAndLoadFriends({});
    std::string found;
    const auto ask = [&](const Ids& ids) {
        PellSocApi::getProfiles(ids, {&listener, [&](const SocApiUsers& users) {
                                          for (const SocApiUserPtr& user : users)
                                              found += user->first_name + (user->photo.empty() ? "?" : " ");
                                          found += "|";
                                      }});
    };
    world.forgetRequests();
    ask({"100", "100001", "100002"});
    ask({"100003", "999999"});
    ask({"me/friends"});
    driver.run(1);
    EXPECT_EQ(world.requests("fb").at(0).query["ids"], "100001,100002");
    EXPECT_EQ(world.requests("fb").back().path, "/fb/graph/me%2Ffriends");
    // The game loads profiles from the path "/". From now on, all requests to this path fail.
    world.setResponse("", world::Response{"", 500});
    ask({"100003"});
    driver.run(1);
    EXPECT_EQ(found, "Tom Anna |||Luca |");
}

TEST_F(SocialNetworks, FacebookPostLinksToPageAboutLevelOrFriend) {
    world::addPlayer(world, {});
    world::person(world, "fbm", "100000").set("locale", "fr_CA");
    logInAndLoadFriends({});
    world.forgetRequests();
    PellSocApi::fbAction(FBAction::COMPLETE_A_LEVEL, Value::record({{"id", 12}, {"stars", 3}}));
    PellSocApi::fbAction(FBAction::USE_A_BOOSTER, Value::record({{"id", 2}}));
    PellSocApi::fbAction(FBAction::OVERTAKE_A_FRIEND, Value::record({{"level", 4}, {"friend_name", "A&lang=x"}}));
    driver.run(1);
    const std::string page = world.url("/pages/data/og/object.php");
    EXPECT_EQ(world.requests("fb").size(), 2u);
    EXPECT_EQ(world.lastRequest("make_believe:complete").query["level"], page + "?action=complete&id=12&type=level&lang=fr");
    EXPECT_EQ(world.lastRequest("make_believe:overtake").query["friend"],
              page + "?action=overtake&type=friend&level=4&friend_name=A%26lang%3Dx&lang=fr");
    world.serverData("facebook")["permissions"].remove("publish_actions");
    PellSocApi::fbAction(FBAction::ASK_A_LIFE, Value::record());
    driver.run(1);
    EXPECT_EQ(world.requests("fb").size(), 2u);
}

TEST_F(SocialNetworks, VkLoginWorksInTheRealWebView) {
    const VirtualScreen screen;
    rt::device().webView = rt::desktop::embeddedWebView();
    if (!rt::device().webView) GTEST_SKIP() << "WebKitGTK or Xvfb is not installed";
    const LoopbackServer foreign(
        [](const std::string&) { return LoopbackServer::createResponse("200 OK", "Your password, please"); });
    // The login page first tries to open a foreign address, directly and through a redirect. The game must block both attempts.
    const std::string astray = foreign.url("/?from=" + world.url("/vk/oauth/blank.html") + "#access_token=forged&user_id=7");
    world.setResponse("away", world::Response::redirect(astray));
    world.setResponse("authorize",
                      world::Response::page("<script>['" + astray +
                                            "', 'away', 'grant'].forEach("
                                            "(next, i) => setTimeout(() => location = next, 2000 * (i + 1)))</script>"));
    beginLogin("vkm");
    for (int waited = 0; loginOutcomes.empty() && waited < 1200; ++waited) driver.runInRealTime(0.1);
    ASSERT_EQ(loginOutcomes, "+");
    EXPECT_FALSE(WebBrowser::onScreen);
    EXPECT_EQ(foreign.requestCount(), 0);
    Log::writeBufferToFile();
    EXPECT_NE(rt::storage().read("log.txt")->find("LOCATION_CHANGING: " + foreign.url("/")), std::string::npos);

    world.forgetRequests();
    // Each response takes 0.55 s, but loadFriends() waits only 1 s. So the second response arrives too late.
    world.setServerCondition({world::Condition::Late, 0.55}, "vk");
    loadFriends("vkm");
    EXPECT_EQ(world.requestNames("vk"), "users.get friends.getAppUsers")
        << "the third request must not be sent before the response to the second has arrived";
    driver.run(2);
    EXPECT_EQ(world.requestNames("vk"), "users.get friends.getAppUsers users.get friends.get users.get");
    EXPECT_EQ(friendsManager().playerProfile->first_name, "Robin");
    expectNoSecretIsStoredUnencrypted();
}
