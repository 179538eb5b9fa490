#include "runtime/SteppedApp.h"
#include "runtime/data/Mailbox.h"
#include "runtime/net/Http.h"
#include "runtime/store/Files.h"
#include "world/LoopbackServer.h"

#include <csignal>
#include <cstring>
#include <curl/curl.h>
#include <dlfcn.h>
#include <filesystem>
#include <netdb.h>
#include <openssl/ssl.h>
#include <sys/socket.h>

using namespace rt;

static bool acceptsAnyCertificate = false;

// Replaces libcurl's curl_easy_init(). If `acceptsAnyCertificate` is true, libcurl does not check certificates, so that it
// accepts the self-signed certificate of TlsServer.
extern "C" CURL* curl_easy_init() {
    static const auto real = reinterpret_cast<decltype(&curl_easy_init)>(dlsym(RTLD_NEXT, "curl_easy_init"));
    CURL* const easy = real();
    for (const CURLoption check : {CURLOPT_SSL_VERIFYPEER, CURLOPT_SSL_VERIFYHOST})
        if (acceptsAnyCertificate) curl_easy_setopt(easy, check, 0L);
    return easy;
}

// Replaces getaddrinfo() of the C library, to simulate a DNS server that needs 20 seconds to look up "hotel.test".
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* wanted, addrinfo** found) {
    static const auto real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    if (name && std::strcmp(name, "hotel.test") == 0) std::this_thread::sleep_for(std::chrono::seconds(20));
    return real(name, service, wanted, found);
}

namespace {

// An HTTPS server with a self-signed certificate. It sends the same response to every request.
class TlsServer {
public:
    explicit TlsServer(const std::string& answer) {
        EVP_PKEY* const key = EVP_EC_gen("P-256");
        X509* const certificate = X509_new();
        X509_gmtime_adj(X509_getm_notBefore(certificate), 0);
        X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
        X509_set_pubkey(certificate, key);
        X509_NAME* const name = X509_NAME_new();
        const std::string host = "127.0.0.1";
        X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>(host.c_str()), -1, -1, 0);
        X509_set_subject_name(certificate, name);
        X509_set_issuer_name(certificate, name);
        X509_NAME_free(name);
        X509_sign(certificate, key, EVP_sha256());
        SSL_CTX_use_certificate(context_, certificate);
        SSL_CTX_use_PrivateKey(context_, key);
        X509_free(certificate);
        EVP_PKEY_free(key);
        BIO_set_accept_bios(listener_, BIO_new_ssl(context_, 0));
        BIO_do_accept(listener_); // the first call only binds a port and does not wait for a connection
        // If a client rejects the certificate, it closes the connection. Writing to this connection must not end the process.
        std::signal(SIGPIPE, SIG_IGN);
        thread_ = std::thread([this, answer] {
            while (BIO_do_accept(listener_) > 0) {
                BIO* const caller = BIO_pop(listener_);
                char request[4096];
                if (BIO_read(caller, request, sizeof request) > 0) BIO_write(caller, answer.data(), int(answer.size()));
                BIO_free_all(caller);
            }
        });
    }
    ~TlsServer() {
        shutdown(int(BIO_get_fd(listener_, nullptr)), SHUT_RDWR);
        thread_.join();
        BIO_free_all(listener_);
        SSL_CTX_free(context_);
    }
    std::string url(const std::string& path) const {
        return std::string("https://127.0.0.1:") + BIO_get_accept_port(listener_) + path;
    }

private:
    SSL_CTX* const context_ = SSL_CTX_new(TLS_server_method());
    BIO* const listener_ = BIO_new_accept("127.0.0.1:0");
    std::thread thread_;
};

std::string createResponse(const std::string& request) {
    const std::string path = request.substr(request.find('/'), request.find(" HTTP") - request.find('/'));
    if (path == "/hang") return {};
    if (path == "/slow") std::this_thread::sleep_for(std::chrono::milliseconds(20));
    if (path == "/hang-up") return LoopbackServer::closeConnection;
    if (path == "/passed-on") return LoopbackServer::createResponse("307 Temporary Redirect", "", "Location: /hang-up\r\n");
    if (path == "/missing") return LoopbackServer::createResponse("404 Not Found", "why");
    if (path == "/to-file") return LoopbackServer::createResponse("302 Found", "", "Location: file:///etc/passwd\r\n");
    if (path == "/moved") return LoopbackServer::createResponse("302 Found", "", "Location: /there\r\n");
    if (path == "/large") return LoopbackServer::createResponse("200 OK", std::string(3'000'000, 'x'));
    return LoopbackServer::createResponse("200 OK", request);
}

struct HttpTest : SteppedApp {
    ~HttpTest() override { acceptsAnyCertificate = false; }
    LoopbackServer server{createResponse};
    std::vector<HttpResult> results;
    // True if the last request has connected to a server. Set only for requests that are never retried (see
    // HttpRequest::neverRetry).
    bool hasConnected = false;
    auto createResultCallback() {
        return [this](const HttpResult& result) { results.push_back(result); };
    }
    HttpResult fetch(HttpRequest request) {
        results.clear();
        hasConnected = false;
        http().send(std::move(request), permanentCallbackOwner(), createResultCallback(),
                    [this](double received, double) { hasConnected |= received == 0; });
        EXPECT_TRUE(results.empty()) << "the result must not be reported before send() has returned";
        app().runUntilIdle();
        app().step();
        EXPECT_EQ(results.size(), 1u);
        return results.empty() ? HttpResult() : results[0];
    }
};

} // namespace

TEST_F(HttpTest, EveryFailedRequestReturnsAnError) {
    struct Case {
        std::string url;
        bool ok;
        int status;
        std::string body;
    };
    const Case cases[] = {
        {server.url("/missing"), false, 404, "why"},
        {server.url("/to-file"), false, 302, ""},
        {"file:///etc/passwd", false, 0, ""},
        {"http://127.0.0.1:1/", false, 0, ""},
        {"nonsense://x", false, 0, ""},
        {"", false, 0, ""},
    };
    for (const Case& c : cases) {
        const HttpResult result = fetch({.url = c.url});
        EXPECT_EQ(result.ok, c.ok) << c.url;
        EXPECT_EQ(result.status, c.status) << c.url;
        EXPECT_EQ(result.body, c.body) << c.url;
        EXPECT_FALSE(result.error.empty()) << c.url;
    }
    EXPECT_TRUE(fetch({.url = server.url("/moved")}).ok);
}

TEST_F(HttpTest, FormsAndFilesArriveUnchanged) {
    const std::string form = fetch({.url = server.url("/?q=a b"), .form = {{"name", "ёж & co"}, {"x", "1"}}}).body;
    EXPECT_EQ(form.substr(0, 16), "POST /?q=a%20b H") << form;
    EXPECT_NE(form.find("\r\n\r\nname=%D1%91%D0%B6%20%26%20co&x=1"), std::string::npos) << form;
    EXPECT_NE(form.find("\r\nUser-Agent: Hollyfen/"), std::string::npos) << form;
    const std::string moved = fetch({.url = server.url("/moved"), .form = {{"x", "1"}}}).body;
    EXPECT_TRUE(moved.starts_with("POST /there ") && moved.ends_with("\r\n\r\nx=1")) << moved;
    const std::string upload =
        fetch({.url = server.url("/"), .form = {{"a", "1"}}, .files = {{"log", "log.txt", "text/plain", std::string("\0x", 2)}}})
            .body;
    EXPECT_NE(upload.find("multipart/form-data"), std::string::npos) << upload;
    EXPECT_NE(upload.find("filename=\"log.txt\"\r\nContent-Type: text/plain\r\n\r\n" + std::string("\0x", 2)), std::string::npos)
        << upload;
}

TEST_F(HttpTest, StateChangingRequestsAreNotRetried) {
    const HttpRequest requests[] = {{.url = server.url("/hang-up"), .method = "POST"},
                                    {.url = server.url("/hang-up"), .form = {{"command", "accept"}}},
                                    {.url = server.url("/hang-up"), .neverRetry = true},
                                    {.url = server.url("/passed-on"), .method = "POST"}};
    for (const HttpRequest& request : requests) {
        EXPECT_TRUE(fetch({.url = server.url("/")}).ok) << "a successful request must leave an open connection for the next one";
        const int before = server.requestCount();
        const HttpResult result = fetch(request);
        EXPECT_FALSE(result.ok || result.unsent) << request.url;
        EXPECT_TRUE(hasConnected) << request.url;
        EXPECT_EQ(server.requestCount() - before, request.url.ends_with("on") ? 2 : 1) << request.url;
    }
    for (const char* const method : {"GET", "POST"}) EXPECT_TRUE(fetch({.url = "http://127.0.0.1:1/", .method = method}).unsent);
    EXPECT_FALSE(hasConnected);
    EXPECT_FALSE(fetch({.url = server.url("/hang-up")}).unsent);
}

TEST_F(HttpTest, HttpsRejectsUntrustedServersAndUnencryptedRedirects) {
    const TlsServer safe(LoopbackServer::createResponse("301 Moved Permanently", "", "Location: " + server.url("/") + "\r\n"));
    const std::string address = safe.url("/?token=secret");
    const HttpResult stranger = fetch({.url = address});
    EXPECT_TRUE(stranger.unsent);
    // The error must say what is wrong with the certificate. libcurl's general message is not enough.
    EXPECT_NE(stranger.error, curl_easy_strerror(CURLE_PEER_FAILED_VERIFICATION));
    EXPECT_EQ(stranger.error.find("secret"), std::string::npos) << stranger.error;
    acceptsAnyCertificate = true;
    EXPECT_EQ(fetch({.url = address}).status, 301);
    EXPECT_EQ(server.requestCount(), 0);
}

TEST_F(HttpTest, IdleConnectionDoesNotBreakRedirectToHttps) {
    const TlsServer safe(LoopbackServer::createResponse("200 OK", "done"));
    const LoopbackServer old([&safe](const std::string&) {
        return LoopbackServer::createResponse("301 Moved Permanently", "", "Location: " + safe.url("/") + "\r\n");
    });
    acceptsAnyCertificate = true;
    EXPECT_TRUE(fetch({.url = old.url("/"), .neverRetry = true}).ok);
    sleep(2); // after this time, the server may have closed the idle connection, so the game must open a new connection
    EXPECT_TRUE(fetch({.url = old.url("/"), .neverRetry = true}).ok);
}

TEST_F(HttpTest, SimulatedClockPausesUntilResponsesArrive) {
    int answers = 0;
    const auto ask = [&] { http().get(server.url("/slow"), permanentCallbackOwner(), [&](const HttpResult&) { ++answers; }); };
    timers().everyMilliseconds(30, permanentCallbackOwner(), ask, 6);
    app().runFor(0.25);
    EXPECT_EQ(answers, 6);
}

TEST_F(HttpTest, DelayedResponseArrivesUnlessTimeoutExpires) {
    for (const double seconds : {2.0, 9.0}) {
        delayResponses([seconds](const HttpRequest&) { return seconds * 1000; });
        results.clear();
        http().send({.url = server.url("/"), .idleTimeout = 5000}, permanentCallbackOwner(), createResultCallback());
        app().runFor(std::min(seconds, 5.0) - 0.1);
        EXPECT_TRUE(results.empty());
        app().runFor(0.2);
        ASSERT_EQ(results.size(), 1u);
        EXPECT_EQ(results[0].ok, seconds < 5);
        EXPECT_EQ(results[0].timedOut, seconds > 5);
    }
    delayResponses({});
}

TEST_F(HttpTest, CancelledRequestDoesNotCallItsCallback) {
    RequestId inFlight = http().get(server.url("/hang"), permanentCallbackOwner(), createResultCallback());
    RequestId answered = http().get(server.url("/"), permanentCallbackOwner(), createResultCallback());
    {
        CallbackOwner closed;
        http().get(server.url("/"), &closed, createResultCallback());
    }
    while (server.requestCount() < 3) usleep(1000);
    usleep(50'000); // by now, the responses have arrived, but the game has not processed them yet
    http().cancel(inFlight);
    http().cancel(answered);
    EXPECT_EQ(inFlight, 0u);
    EXPECT_FALSE(http().hasPendingRequests());
    app().runUntilIdle();
    EXPECT_FALSE(mailbox::hasPendingMessages());
    EXPECT_TRUE(results.empty());
}

TEST_F(HttpTest, RequestsFailAfterTimeoutOrConnectionLoss) {
    const HttpResult silent = fetch({.url = server.url("/hang"), .idleTimeout = 50});
    EXPECT_TRUE(silent.timedOut);
    EXPECT_FALSE(silent.ok);

    results.clear();
    http().get(server.url("/hang"), permanentCallbackOwner(), createResultCallback());
    http().setOnline(false);
    EXPECT_TRUE(results.empty());
    app().step();
    EXPECT_EQ(results.size(), 1u);
    EXPECT_FALSE(fetch({.url = server.url("/")}).ok);
    http().setNetwork(NetworkAccess::Loopback);
    EXPECT_TRUE(fetch({.url = server.url("/")}).ok);
    EXPECT_FALSE(fetch({.url = "http://example.com/"}).ok);
}

TEST_F(HttpTest, SlowDnsLookupDoesNotBlockOtherRequests) {
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_TRUE(fetch({.url = "http://hotel.test/", .idleTimeout = 50}).timedOut);
    EXPECT_TRUE(fetch({.url = server.url("/")}).ok);
    http().send({.url = "http://hotel.test/"}, permanentCallbackOwner(), createResultCallback());
    usleep(50'000); // by now, the DNS lookup has started
    endHttp();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));
}

TEST_F(HttpTest, DownloadProgressIsCompleteBeforeResultArrives) {
    double received = 0, total = 0;
    http().send(
        {.url = server.url("/large")}, permanentCallbackOwner(),
        [&](const HttpResult& result) {
            EXPECT_EQ(received, double(result.body.size()));
            EXPECT_EQ(received, total);
            results.push_back(result);
        },
        [&](double some, double all) {
            EXPECT_GE(some, received);
            received = some;
            total = all;
        });
    app().runUntilIdle();
    EXPECT_EQ(results.size(), 1u);
    EXPECT_FALSE(fetch({.url = server.url("/large"), .maxResponseSize = 1000}).ok);
}

TEST_F(HttpTest, FileUrlsWorkOnlyIfAllowed) {
    const std::string file = std::filesystem::temp_directory_path() / ("a file#" + std::to_string(getpid()));
    Files("/tmp").write(file.substr(5), "packed");
    EXPECT_FALSE(fetch({.url = fileUrl(file)}).ok);
    const HttpResult read = fetch({.url = fileUrl(file), .allowFileUrl = true});
    EXPECT_TRUE(read.ok);
    EXPECT_EQ(read.body, "packed");
    std::filesystem::remove(file);
    EXPECT_FALSE(fetch({.url = fileUrl(file), .allowFileUrl = true}).ok);
}

TEST_F(HttpTest, CallbackRunsOnlyWhenServerReachabilityChanges) {
    std::string told;
    std::unique_ptr<ReachabilityMonitor> monitor;
    monitor = std::make_unique<ReachabilityMonitor>(server.url("/"), 1000, [&](bool reachable) {
        told += reachable ? '+' : '-';
        if (told == "+-+") monitor.reset();
    });
    monitor->start();
    app().runFor(3);
    EXPECT_TRUE(monitor->isReachable());
    http().setOnline(false);
    app().runFor(3);
    EXPECT_FALSE(monitor->isReachable());
    http().setOnline(true);
    app().runFor(3);
    EXPECT_EQ(told, "+-+");
    EXPECT_FALSE(monitor);
}
