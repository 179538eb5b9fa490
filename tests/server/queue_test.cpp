#include "server/GameServer.h"

#include "data/EmbeddedData.h"
#include "server/NetworkChecker.h"
#include "server/ServerLoader.h"

using namespace hollyfen;

namespace {

class NetworkTest : public EmbeddedData {
protected:
    void goOnline() {
        NetworkChecker::getInstance().setPingUrl(server.pingUrl());
        rt::app().runUntilIdle();
        ASSERT_TRUE(NetworkChecker::isOnline());
    }
    void queueRequest(const std::string& name, ServerLoader::OnCancel onCancel = ServerLoader::OnCancel::RemoveSilently,
                      const std::string& path = {}) {
        ServerLoader::getInstance().enqueue(
            ServerLoader::createRequest(server.url() + path, {{"command", name}}),
            [this, name](const std::string&, int) { finishedRequests += name + "+ "; },
            [this, name] { finishedRequests += name + "- "; }, onCancel);
    }

    GameServer server;
    std::string finishedRequests; // the names of all finished requests, with "+" for a success and "-" for a failure
};

using RequestQueue = NetworkTest;
using NetworkStatus = NetworkTest;

} // namespace

TEST_F(RequestQueue, SendsRequestsOneAfterAnother) {
    goOnline();
    server.setAnswer("empty", LoopbackServer::createResponse("200 OK", ""));
    server.setAnswer("fault", LoopbackServer::createResponse("200 OK", "<html>ОШИБКА</html>"));
    server.setAnswer("gateway", LoopbackServer::createResponse("502 Bad Gateway", "body"));
    server.setAnswer("broken", "HTTP/1.1 200 OK\r\nContent-Length: 500\r\n\r\nhalf an ans");
    server.setAnswer("dead", "\r\n");
    for (const char* const name : {"first", "empty", "fault", "gateway", "broken", "dead", "last"}) queueRequest(name);
    rt::app().runFor(1);
    EXPECT_EQ(finishedRequests, "first+ empty- fault- gateway- broken- dead- last+ ");
    EXPECT_EQ(server.receivedCommandNames(), "first empty fault gateway broken dead last");
}

TEST_F(RequestQueue, RequestFailsIfItsResponseHandlerThrows) {
    goOnline();
    ServerLoader::getInstance().enqueue(
        ServerLoader::createRequest(server.url(), {}), [](const std::string&, int) { throw std::runtime_error("no"); },
        [this] { finishedRequests += "failed "; });
    queueRequest("next");
    rt::app().runFor(0.5);
    EXPECT_EQ(finishedRequests, "failed next+ ");
}

TEST_F(RequestQueue, ConnectionLossDropsOptionalRequestsSilently) {
    goOnline();
    server.setAnswer("hangs", "");
    queueRequest("hangs");
    queueRequest("forgotten");
    queueRequest("needed", ServerLoader::OnCancel::CallErrorHandler);
    NetworkChecker::getInstance().setPingUrl("");
    EXPECT_EQ(finishedRequests, "hangs- needed- ");
    NetworkChecker::getInstance().setPingUrl(server.pingUrl());
    queueRequest("next");
    rt::app().runFor(0.1);
    EXPECT_EQ(finishedRequests, "hangs- needed- next+ ");
}

TEST_F(RequestQueue, RequestsThatCannotWaitFailImmediatelyWhileOffline) {
    for (const char* const name : {"first", "waits"}) queueRequest(name);
    queueRequest("needed", ServerLoader::OnCancel::CallErrorHandler);
    rt::app().runFor(0.5);
    EXPECT_EQ(finishedRequests, "first+ needed- ");
    queueRequest("next");
    rt::app().runFor(0.5);
    EXPECT_EQ(finishedRequests, "first+ needed- waits+ ");
}

TEST_F(RequestQueue, TwoTimeoutsInARowMakeWaitingRequestsFail) {
    constexpr auto needed = ServerLoader::OnCancel::CallErrorHandler;
    goOnline();
    bool hangs = true;
    rt::delayResponses([&hangs](const rt::HttpRequest& request) { return hangs && request.url.ends_with("/hangs") ? 9000 : 0; });
    queueRequest("first", ServerLoader::OnCancel::RemoveSilently, "/hangs");
    ServerLoader::getInstance().enqueue(ServerLoader::createRequest(server.url() + "/hangs", {}), {}, [this] {
        finishedRequests += "second- ";
        queueRequest("question", needed, "/hangs");
    });
    queueRequest("third", ServerLoader::OnCancel::RemoveSilently, "/hangs");
    for (const char* const name : {"win", "purchase"}) queueRequest(name, needed, "/hangs");
    queueRequest("login", needed);
    rt::app().runFor(14);
    EXPECT_EQ(finishedRequests, "first- ");
    hangs = false; // the server responds to new requests again; the second request was sent earlier, so it still times out
    rt::app().runFor(2);
    EXPECT_EQ(finishedRequests, "first- second- third- win- purchase- login+ question+ ");
    finishedRequests.clear();
    hangs = true;
    for (const char* const name : {"fifth", "sixth"}) queueRequest(name, needed, "/hangs");
    rt::app().runFor(8);
    EXPECT_EQ(finishedRequests, "fifth- ");
    rt::app().runFor(8);
    finishedRequests.clear();
    hangs = false;
    // The next request fails because the game cannot create it. This must not count as the third timeout in a row, which would
    // end all waiting requests.
    ServerLoader::getInstance().enqueue(
        server.url() + "/hangs", []() -> rt::HttpRequest { throw std::runtime_error("left"); }, {}, {}, needed);
    queueRequest("login", needed, "/hangs");
    rt::app().runFor(1);
    EXPECT_EQ(finishedRequests, "login+ ");
}

// The server does not respond, so all requests of the first player fail. The error handler of one request logs in another player.
// The other error handlers must be called before this login, because they belong to the first player.
TEST_F(RequestQueue, FailedRequestsAreReportedBeforeNextPlayerLogsIn) {
    goOnline();
    rt::delayResponses([](const rt::HttpRequest& request) { return request.url.ends_with("/hangs") ? 9000 : 0; });
    for (const char* const name : {"first", "second"}) queueRequest(name, ServerLoader::OnCancel::RemoveSilently, "/hangs");
    ServerLoader::getInstance().enqueue(ServerLoader::createRequest(server.url() + "/hangs", {}), {}, [this] {
        ServerLoader::getInstance().cancelCurrentLoad();
        finishedRequests += "next player ";
    });
    queueRequest("reward", ServerLoader::OnCancel::CallErrorHandler, "/hangs");
    rt::app().runFor(16);
    EXPECT_EQ(finishedRequests, "first- second- reward- next player ");
}

TEST_F(NetworkStatus, ListenersAreNotifiedAfterOneSecondOffline) {
    int told = 0;
    rt::CallbackOwner listener;
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, &listener, [&told] { ++told; });
    rt::http().setOnline(false);
    NetworkChecker::getInstance().setPingUrl(server.pingUrl());
    NetworkChecker::getInstance().startChecking(true);
    rt::app().runFor(0.9);
    EXPECT_EQ(told, 0);
    rt::app().runFor(0.2);
    EXPECT_EQ(told, 1);
    EXPECT_FALSE(NetworkChecker::isOnline());
    rt::http().setOnline(true);
    rt::app().runFor(5);
    EXPECT_EQ(told, 2);
    EXPECT_TRUE(NetworkChecker::isOnline());
}

TEST_F(NetworkStatus, StatusIsReportedImmediatelyIfServerAddressIsEmpty) {
    int told = 0;
    rt::CallbackOwner listener;
    NetworkChecker::getInstance().on(NetworkChecker::STATUS, &listener, [&told] { ++told; });
    NetworkChecker::getInstance().setPingUrl("");
    NetworkChecker::getInstance().startChecking(true);
    rt::app().step();
    EXPECT_EQ(told, 1);
}

TEST_F(NetworkStatus, ConnectionChecksAreAnsweredInOrder) {
    std::string answers;
    rt::CallbackOwner asking;
    auto gone = std::make_unique<rt::CallbackOwner>();
    const auto ask = [&answers](const rt::CallbackOwner* owner, char name) {
        NetworkChecker::getInstance().checkNetwork(
            {owner, [&answers, name](bool on) { answers += name + std::string(on ? "+" : "-"); }}, false, true);
    };
    NetworkChecker::getInstance().setPingUrl(server.pingUrl());
    ask(&asking, 'a');
    ask(gone.get(), 'b');
    ask(&asking, 'c');
    gone.reset();
    EXPECT_EQ(answers, "");
    rt::app().runFor(0.5);
    EXPECT_EQ(answers, "a+c+");
    rt::http().setOnline(false);
    ask(&asking, 'd');
    rt::app().runFor(1.1);
    EXPECT_EQ(answers, "a+c+d-");
}

TEST_F(NetworkStatus, DeviceSleepDoesNotCountAsAnOutage) {
    std::string answer;
    rt::CallbackOwner asking;
    NetworkChecker& checker = NetworkChecker::getInstance();
    checker.setPingUrl(server.pingUrl());
    double delay = 5000;
    rt::delayResponses([&delay](const rt::HttpRequest&) { return delay; });
    checker.checkNetwork({&asking, [&answer](bool on) { answer += on ? "+" : "-"; }}, false, true);
    checker.deactivateHandler();
    rt::app().step(rt::ticks(60));
    delay = 0;
    checker.activateHandler();
    rt::app().runFor(1);
    EXPECT_EQ(answer, "+");
}

TEST_F(NetworkStatus, ConnectionLossIsReportedWhenGameReturnsToForeground) {
    goOnline();
    int told = 0;
    rt::CallbackOwner listener;
    NetworkChecker& checker = NetworkChecker::getInstance();
    checker.on(NetworkChecker::STATUS, &listener, [&told] { ++told; });
    checker.deactivateHandler();
    server.setReachable(false);
    rt::app().runFor(6);
    EXPECT_EQ(told, 0);
    checker.activateHandler();
    EXPECT_EQ(told, 1);
}
