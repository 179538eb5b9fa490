#include "runtime/net/Transfers.h"

#include "runtime/data/Mailbox.h"

#include <algorithm>
#include <arpa/inet.h>
#include <atomic>
#include <chrono>
#include <cstring>
#include <curl/curl.h>
#include <fmt/format.h>
#include <netinet/in.h>

namespace rt {

namespace {

using RealTime = std::chrono::steady_clock;

bool startsWith(std::string_view text, std::string_view start) {
    return text.size() >= start.size() && strncasecmp(text.data(), start.data(), start.size()) == 0;
}

// Percent-encodes spaces and non-ASCII characters, which are not valid in a URL.
std::string tidy(std::string_view url) {
    std::string result;
    for (const char c : url) {
        if (c > ' ' && c < 0x7F)
            result += c;
        else
            result += fmt::format("%{:02X}", static_cast<unsigned char>(c));
    }
    return result;
}

bool isLoopback(const sockaddr& address) {
    if (address.sa_family == AF_INET) return ntohl(reinterpret_cast<const sockaddr_in&>(address).sin_addr.s_addr) >> 24 == 127;
    return address.sa_family == AF_INET6 && IN6_IS_ADDR_LOOPBACK(&reinterpret_cast<const sockaddr_in6&>(address).sin6_addr);
}

// Opens a socket for libcurl, but refuses connections to other machines. libcurl also calls this function when it follows a
// redirect.
curl_socket_t openLoopbackOnly(void*, curlsocktype, curl_sockaddr* address) {
    return isLoopback(address->addr) ? ::socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol)
                                     : CURL_SOCKET_BAD;
}

std::string hostOf(const std::string& url) {
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);
    char* host = nullptr;
    if (curl_url_set(parts.get(), CURLUPART_URL, url.c_str(), 0) != CURLUE_OK ||
        curl_url_get(parts.get(), CURLUPART_HOST, &host, 0) != CURLUE_OK)
        return {};
    const std::string name = host;
    curl_free(host);
    return name;
}

bool isThisMachine(const std::string& host) { return host == "localhost" || host == "[::1]" || startsWith(host, "127."); }

bool isOneLine(std::string_view text) { return text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos; }

} // namespace

// The latest progress of a transfer. A progress message reads these values when the game's thread receives the message, not when
// the message is sent. So the message always reports the latest progress.
struct News {
    std::atomic<double> received = 0, total = 0;
    std::atomic<bool> posted = false; // true if the mailbox already contains a progress message for this transfer
};

struct Transfers::Transfer {
    RequestId id = 0;
    HttpRequest request;
    CURL* easy = nullptr;
    curl_slist* headers = nullptr;
    curl_mime* parts = nullptr;
    std::string form, body;
    curl_off_t received = 0, sent = 0;
    std::shared_ptr<News> news = std::make_shared<News>();
    double told = 0;
    RealTime::time_point lastByte = RealTime::now();
    bool tooLarge = false, timedOut = false;
    // true if the URL leads to another machine although the network is set to Network::Loopback. The transfer then fails without
    // a DNS lookup.
    bool refused = false;
    bool once = false;
    long sendings = 0;                 // how often the request was sent, including redirects; 0: there was no connection
    char detail[CURL_ERROR_SIZE] = ""; // libcurl's error message; may contain the password for a proxy
    const Listener& listener;

    Transfer(Start start, const Listener& listener)
        : id(start.id), request(std::move(start.request)), easy(curl_easy_init()), listener(listener) {
        const std::string url = tidy(request.url), host = hostOf(url);
        const bool local = isThisMachine(host);
        set(CURLOPT_URL, url.c_str());
        set(CURLOPT_PROTOCOLS_STR, request.allowFile ? "http,https,file" : "http,https");
        // An https request may contain secret data. Do not follow a redirect that would send this data unencrypted.
        set(CURLOPT_REDIR_PROTOCOLS_STR, startsWith(url, "https:") ? "https" : "http,https");
        // Do not use HTTP/2. If a server closes an idle connection, libcurl 7 would report an error instead of repeating the
        // request.
        set(CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
        set(CURLOPT_FOLLOWLOCATION, 1L);
        set(CURLOPT_MAXREDIRS, 10L);
        // Keep the method and content of a POST if the server redirects it, for example to https.
        set(CURLOPT_POSTREDIR, long(CURL_REDIR_POST_301 | CURL_REDIR_POST_302));
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_QUICK_EXIT, 1L);        // otherwise, cancelling a request waits for a DNS server that does not respond
        set(CURLOPT_ACCEPT_ENCODING, "");   // accept all compression methods that libcurl supports
        set(CURLOPT_USERAGENT, USER_AGENT); // many firewalls reject requests without a user agent
        set(CURLOPT_PRIVATE, this);
        set(CURLOPT_ERRORBUFFER, detail);
        set(CURLOPT_WRITEFUNCTION, &Transfer::take);
        set(CURLOPT_WRITEDATA, this);
        set(CURLOPT_NOPROGRESS, 0L);
        set(CURLOPT_XFERINFOFUNCTION, &Transfer::progress);
        set(CURLOPT_XFERINFODATA, this);
        set(CURLOPT_PREREQFUNCTION, &Transfer::maySend);
        set(CURLOPT_PREREQDATA, this);
        once = request.once || !request.form.empty() || !request.files.empty() || request.method != "GET";
        // A request that must not be sent twice needs a new connection. On a reused connection, libcurl repeats the request if
        // the connection is closed before any response.
        if (once) {
            set(CURLOPT_FRESH_CONNECT, 1L);
            set(CURLOPT_FORBID_REUSE, 1L); // no later request may use this connection
            // After a redirect, libcurl may still reuse an old connection. Allow only connections that were idle for at most 1 s.
            set(CURLOPT_MAXAGE_CONN, 1L);
        }
        if (local || start.loopbackOnly) set(CURLOPT_PROXY, "");
        if (start.loopbackOnly) set(CURLOPT_OPENSOCKETFUNCTION, openLoopbackOnly);
        refused = start.loopbackOnly && !local && !startsWith(url, "file:");
        setContent();
        setHeaders();
    }
    ~Transfer() {
        curl_easy_cleanup(easy);
        curl_slist_free_all(headers);
        curl_mime_free(parts);
    }
    Transfer(const Transfer&) = delete;

private:
    template <class T>
    void set(CURLoption option, T value) {
        curl_easy_setopt(easy, option, value);
    }

    // Keeps libcurl from repeating a request that must not be sent twice. libcurl calls this function before it sends a request.
    static int maySend(void* self, char*, char*, int, int) {
        Transfer& transfer = *static_cast<Transfer*>(self);
        const long before = transfer.sendings++;
        if (!transfer.once) return CURL_PREREQFUNC_OK;
        if (before == 0) mailbox::report([tell = transfer.listener.progress, id = transfer.id] { tell(id, 0, 0); });
        long redirects = 0;
        curl_easy_getinfo(transfer.easy, CURLINFO_REDIRECT_COUNT, &redirects);
        return before > redirects ? CURL_PREREQFUNC_ABORT : CURL_PREREQFUNC_OK;
    }

    void setContent() {
        if (request.multipart || !request.files.empty()) {
            parts = curl_mime_init(easy);
            for (const auto& [name, value] : request.form) addPart(name, value);
            for (const HttpRequest::File& file : request.files) {
                curl_mimepart* part = addPart(file.field, file.data);
                curl_mime_filename(part, file.fileName.c_str());
                if (!file.type.empty()) curl_mime_type(part, file.type.c_str());
            }
            set(CURLOPT_MIMEPOST, parts);
        } else if (!request.form.empty() || !request.body.empty() || request.method == "POST") {
            for (const auto& [name, value] : request.form)
                form += (form.empty() ? "" : "&") + urlEncode(name) + "=" + urlEncode(value);
            const std::string& content = request.form.empty() ? request.body : form;
            set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(content.size()));
            set(CURLOPT_POSTFIELDS, content.data());
        }
        if (request.method == "HEAD")
            set(CURLOPT_NOBODY, 1L);
        else if (request.method != "GET" && request.method != "POST")
            set(CURLOPT_CUSTOMREQUEST, request.method.c_str());
    }
    curl_mimepart* addPart(const std::string& name, const std::string& data) {
        curl_mimepart* part = curl_mime_addpart(parts);
        curl_mime_name(part, name.c_str());
        curl_mime_data(part, data.data(), data.size());
        return part;
    }
    void setHeaders() {
        headers = curl_slist_append(headers, "Expect:"); // send large bodies without waiting for "100 Continue"
        if (!request.contentType.empty()) addHeader("Content-Type", request.contentType);
        for (const auto& [name, value] : request.headers) addHeader(name, value);
        set(CURLOPT_HTTPHEADER, headers);
    }
    void addHeader(const std::string& name, const std::string& value) {
        if (isOneLine(name) && isOneLine(value)) headers = curl_slist_append(headers, (name + ": " + value).c_str());
    }

    static std::size_t take(char* bytes, std::size_t, std::size_t size, void* self) {
        Transfer& transfer = *static_cast<Transfer*>(self);
        transfer.lastByte = RealTime::now();
        transfer.tooLarge = transfer.body.size() + size > transfer.request.largest;
        if (transfer.tooLarge) return 0;
        transfer.body.append(bytes, size);
        return size;
    }
    static int progress(void* self, curl_off_t total, curl_off_t received, curl_off_t, curl_off_t sent) {
        Transfer& transfer = *static_cast<Transfer*>(self);
        if (received != transfer.received || sent != transfer.sent) transfer.lastByte = RealTime::now();
        transfer.received = received;
        transfer.sent = sent;
        transfer.news->received = double(received);
        transfer.news->total = double(total);
        return 0;
    }
};

Transfers::Transfers(Listener listener)
    : listener_(listener), multi_((curl_global_init(CURL_GLOBAL_DEFAULT), curl_multi_init())) {
    // Since version 8.20, libcurl ignores CURLOPT_QUICK_EXIT, which is set for each transfer. CURLMOPT_QUICK_EXIT replaces it and
    // is set once for all transfers.
#if CURL_AT_LEAST_VERSION(8, 20, 0)
    curl_multi_setopt(multi_, CURLMOPT_QUICK_EXIT, 1L);
#endif
    thread_ = std::thread([this] { work(); });
}

Transfers::~Transfers() {
    {
        const std::lock_guard lock(mutex_);
        stopping_ = true;
    }
    curl_multi_wakeup(multi_);
    thread_.join();
    while (!transfers_.empty()) drop(*transfers_.begin()->second);
    for (std::size_t i = 0; i < starts_.size(); ++i) mailbox::post([] {});
    curl_multi_cleanup(multi_);
    curl_global_cleanup();
}

void Transfers::start(RequestId id, HttpRequest request, bool loopbackOnly) {
    mailbox::expect();
    {
        const std::lock_guard lock(mutex_);
        starts_.push_back({id, std::move(request), loopbackOnly});
    }
    curl_multi_wakeup(multi_);
}

void Transfers::cancel(RequestId id) {
    {
        const std::lock_guard lock(mutex_);
        cancels_.push_back(id);
    }
    curl_multi_wakeup(multi_);
}

void Transfers::work() {
    while (takeOrders()) {
        int running = 0;
        curl_multi_perform(multi_, &running);
        finishDone();
        const int wait = endIdle();
        for (const auto& [id, transfer] : transfers_) tellProgress(*transfer);
        curl_multi_poll(multi_, nullptr, 0, wait, nullptr);
    }
}

bool Transfers::takeOrders() {
    std::vector<Start> starts;
    std::vector<RequestId> cancels;
    {
        const std::lock_guard lock(mutex_);
        if (stopping_) return false;
        starts.swap(starts_);
        cancels.swap(cancels_);
    }
    for (Start& start : starts) {
        const RequestId id = start.id;
        Transfer& transfer = *transfers_.emplace(id, std::make_unique<Transfer>(std::move(start), listener_)).first->second;
        if (transfer.refused)
            finish(transfer, CURLE_COULDNT_CONNECT);
        else
            curl_multi_add_handle(multi_, transfer.easy);
    }
    for (const RequestId id : cancels)
        if (const auto found = transfers_.find(id); found != transfers_.end()) drop(*found->second);
    return true;
}

void Transfers::finishDone() {
    int left = 0;
    while (const CURLMsg* message = curl_multi_info_read(multi_, &left)) {
        if (message->msg != CURLMSG_DONE) continue;
        Transfer* transfer = nullptr;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
        finish(*transfer, message->data.result);
    }
}

void Transfers::finish(Transfer& transfer, int code) {
    long status = 0;
    curl_easy_getinfo(transfer.easy, CURLINFO_RESPONSE_CODE, &status);
    if (code == CURLE_OK && status == 0) status = 200; // a "file:" URL has no HTTP status
    HttpResult result;
    result.ok = code == CURLE_OK && status >= 200 && status < 300;
    result.status = int(status);
    result.timedOut = transfer.timedOut || code == CURLE_OPERATION_TIMEDOUT;
    result.unsent = code != CURLE_OK && transfer.sendings == 0;
    if (result.timedOut)
        result.error = "timeout: no data received";
    else if (transfer.tooLarge)
        result.error = "the response is too large";
    else if ((code == CURLE_PEER_FAILED_VERIFICATION || code == CURLE_SSL_CONNECT_ERROR) && *transfer.detail)
        result.error = transfer.detail; // describes what is wrong with the server's certificate or TLS
    else if (code != CURLE_OK)
        result.error = curl_easy_strerror(CURLcode(code));
    else if (!result.ok)
        result.error = fmt::format("status {}", status);
    result.body = std::move(transfer.body);

    mailbox::post([tell = listener_.outcome, id = transfer.id, result = std::move(result)] { tell(id, result); });
    remove(transfer);
}

void Transfers::drop(Transfer& transfer) {
    // The mailbox still expects a result for this transfer. Post an empty function, so that nobody waits for the result.
    mailbox::post([] {});
    remove(transfer);
}

void Transfers::remove(Transfer& transfer) {
    curl_multi_remove_handle(multi_, transfer.easy);
    transfers_.erase(transfer.id);
}

int Transfers::endIdle() {
    int wait = 60'000;
    std::vector<Transfer*> idle;
    for (const auto& [id, transfer] : transfers_) {
        const double silent = std::chrono::duration<double, std::milli>(RealTime::now() - transfer->lastByte).count();
        const double left = transfer->request.idleTimeout - silent;
        if (left <= 0)
            idle.push_back(transfer.get());
        else
            wait = std::min(wait, int(std::min(left, 60'000.0)) + 1);
    }
    for (Transfer* transfer : idle) {
        transfer->timedOut = true;
        finish(*transfer, CURLE_OPERATION_TIMEDOUT);
    }
    return wait;
}

void Transfers::tellProgress(Transfer& transfer) {
    const auto& news = transfer.news;
    if (news->received == 0 || news->received == transfer.told || news->posted.exchange(true)) return;
    transfer.told = news->received;
    mailbox::report([tell = listener_.progress, id = transfer.id, news] {
        news->posted = false;
        tell(id, news->received, news->total);
    });
}

} // namespace rt
