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

using SteadyClock = std::chrono::steady_clock;

bool startsWithIgnoringCase(std::string_view text, std::string_view start) {
    return text.size() >= start.size() && strncasecmp(text.data(), start.data(), start.size()) == 0;
}

// Replaces characters that are not valid in a URL, such as spaces and all characters outside ASCII. For example, a space becomes
// "%20".
std::string escapedUrl(std::string_view url) {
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
curl_socket_t openLoopbackSocket(void*, curlsocktype, curl_sockaddr* address) {
    if (!isLoopback(address->addr)) return CURL_SOCKET_BAD;
    return ::socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
}

// Returns the name of the server in a URL. For example, returns "example.com" for "https://example.com/page". Returns an empty
// text if the URL is invalid.
std::string hostOf(const std::string& url) {
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);

    // Let libcurl split the URL.
    char* host = nullptr;
    if (curl_url_set(parts.get(), CURLUPART_URL, url.c_str(), 0) != CURLUE_OK ||
        curl_url_get(parts.get(), CURLUPART_HOST, &host, 0) != CURLUE_OK)
        return {};

    // Copy the name, because libcurl's text must be freed.
    const std::string name = host;
    curl_free(host);
    return name;
}

bool isThisMachine(const std::string& host) {
    return host == "localhost" || host == "[::1]" || startsWithIgnoringCase(host, "127.");
}

bool isOneLine(std::string_view text) { return text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos; }

} // namespace

// The latest progress of a transfer. A progress message reads these values when the game's thread receives the message, not when
// the message is sent. So the message always reports the latest progress.
struct TransferProgress {
    std::atomic<double> received = 0, total = 0; // bytes
    std::atomic<bool> isMessagePending = false;  // true if a progress message of this transfer has not been delivered yet
};

struct Transfers::Transfer {
    RequestId id = 0;
    HttpRequest request;
    CURL* curlHandle = nullptr;
    curl_slist* headers = nullptr;
    curl_mime* mimeParts = nullptr;
    std::string form, body;
    curl_off_t received = 0, sent = 0; // bytes
    std::shared_ptr<TransferProgress> latestProgress = std::make_shared<TransferProgress>();
    double reportedBytes = 0;                                  // TransferProgress::received at the last progress message
    SteadyClock::time_point lastByteTime = SteadyClock::now(); // when a byte was last sent or received
    bool tooLarge = false, timedOut = false;
    // true if the URL leads to another machine although the network is set to NetworkAccess::Loopback. The transfer then fails
    // without a DNS lookup.
    bool isBlockedByNetworkSetting = false;
    bool neverRetry = false;
    long sendCount = 0;                // how often the request was sent, including redirects; 0: there was no connection
    char detail[CURL_ERROR_SIZE] = ""; // libcurl's error message; may contain the password for a proxy
    const Listener& listener;

    Transfer(NewTransfer start, const Listener& listener)
        : id(start.id), request(std::move(start.request)), curlHandle(curl_easy_init()), listener(listener) {
        const std::string url = escapedUrl(request.url);
        const bool isLocalServer = isThisMachine(hostOf(url));
        setOption(CURLOPT_URL, url.c_str());
        setOption(CURLOPT_PROTOCOLS_STR, request.allowFileUrl ? "http,https,file" : "http,https");
        // An https request may contain secret data. Do not follow a redirect that would send this data unencrypted.
        setOption(CURLOPT_REDIR_PROTOCOLS_STR, startsWithIgnoringCase(url, "https:") ? "https" : "http,https");
        // Do not use HTTP/2. If a server closes an idle connection, libcurl 7 would report an error instead of repeating the
        // request.
        setOption(CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
        setOption(CURLOPT_FOLLOWLOCATION, 1L);
        setOption(CURLOPT_MAXREDIRS, 10L);
        // Keep the method and content of a POST if the server redirects it, for example to https.
        setOption(CURLOPT_POSTREDIR, long(CURL_REDIR_POST_301 | CURL_REDIR_POST_302));
        setOption(CURLOPT_NOSIGNAL, 1L);
        setOption(CURLOPT_QUICK_EXIT, 1L);        // otherwise, cancelling a request waits for a DNS server that does not respond
        setOption(CURLOPT_ACCEPT_ENCODING, "");   // accept all compression methods that libcurl supports
        setOption(CURLOPT_USERAGENT, USER_AGENT); // many firewalls reject requests without a user agent
        setOption(CURLOPT_PRIVATE, this);
        setOption(CURLOPT_ERRORBUFFER, detail);
        setOption(CURLOPT_WRITEFUNCTION, &Transfer::receiveData);
        setOption(CURLOPT_WRITEDATA, this);
        setOption(CURLOPT_NOPROGRESS, 0L);
        setOption(CURLOPT_XFERINFOFUNCTION, &Transfer::updateProgress);
        setOption(CURLOPT_XFERINFODATA, this);
        setOption(CURLOPT_PREREQFUNCTION, &Transfer::preventRepeatedSending);
        setOption(CURLOPT_PREREQDATA, this);
        neverRetry = request.neverRetry || !request.form.empty() || !request.files.empty() || request.method != "GET";
        // A request that must not be sent twice needs a new connection. On a reused connection, libcurl repeats the request if
        // the connection is closed before any response.
        if (neverRetry) {
            setOption(CURLOPT_FRESH_CONNECT, 1L);
            setOption(CURLOPT_FORBID_REUSE, 1L); // no later request may use this connection
            // After a redirect, libcurl may still reuse an old connection. Allow only connections that were idle for at most 1 s.
            setOption(CURLOPT_MAXAGE_CONN, 1L);
        }
        if (isLocalServer || start.loopbackOnly) setOption(CURLOPT_PROXY, ""); // do not use a proxy
        if (start.loopbackOnly) setOption(CURLOPT_OPENSOCKETFUNCTION, openLoopbackSocket);
        isBlockedByNetworkSetting = start.loopbackOnly && !isLocalServer && !startsWithIgnoringCase(url, "file:");
        setContent();
        setHeaders();
    }
    ~Transfer() {
        curl_easy_cleanup(curlHandle);
        curl_slist_free_all(headers);
        curl_mime_free(mimeParts);
    }
    Transfer(const Transfer&) = delete;

    double millisecondsUntilTimeout() const { // 0 or negative: the transfer has timed out
        const std::chrono::duration<double, std::milli> idleTime = SteadyClock::now() - lastByteTime;
        return request.idleTimeout - idleTime.count();
    }

    // Returns the reason why the transfer has failed; empty: it has succeeded. `code` is libcurl's result. The other members of
    // `result` must already be set.
    std::string errorText(int code, const HttpResult& result) const {
        if (result.timedOut) return "timeout: no data received";
        if (tooLarge) return "the response is too large";
        const bool isTlsError = code == CURLE_PEER_FAILED_VERIFICATION || code == CURLE_SSL_CONNECT_ERROR;
        if (isTlsError && *detail) return detail; // says what is wrong with the server's certificate or TLS
        if (code != CURLE_OK) return curl_easy_strerror(CURLcode(code));
        return result.ok ? "" : fmt::format("status {}", result.status);
    }

private:
    template <class T>
    void setOption(CURLoption option, T value) {
        curl_easy_setopt(curlHandle, option, value);
    }

    // Keeps libcurl from repeating a request that must not be sent twice. libcurl calls this function before it sends a request.
    static int preventRepeatedSending(void* self, char*, char*, int, int) {
        Transfer& transfer = *static_cast<Transfer*>(self);
        const long earlierSendCount = transfer.sendCount;
        ++transfer.sendCount;
        if (!transfer.neverRetry) return CURL_PREREQFUNC_OK;
        if (earlierSendCount == 0) // tell the game that the request is being sent now
            mailbox::post([onProgress = transfer.listener.onProgress, id = transfer.id] { onProgress(id, 0, 0); });
        long redirectCount = 0;
        curl_easy_getinfo(transfer.curlHandle, CURLINFO_REDIRECT_COUNT, &redirectCount);
        const bool isRepetition = earlierSendCount > redirectCount; // after each redirect, the request is sent once more
        return isRepetition ? CURL_PREREQFUNC_ABORT : CURL_PREREQFUNC_OK;
    }

    // Sets the request's content and method. libcurl sends a GET request by default, and a POST request if there is content.
    void setContent() {
        if (request.multipart || !request.files.empty()) {
            mimeParts = curl_mime_init(curlHandle);
            for (const auto& [name, value] : request.form) addPart(name, value);
            for (const HttpRequest::File& file : request.files) {
                curl_mimepart* part = addPart(file.field, file.data);
                curl_mime_filename(part, file.fileName.c_str());
                if (!file.type.empty()) curl_mime_type(part, file.type.c_str());
            }
            setOption(CURLOPT_MIMEPOST, mimeParts);
        } else if (!request.form.empty() || !request.body.empty() || request.method == "POST") {
            for (const auto& [name, value] : request.form)
                form += (form.empty() ? "" : "&") + urlEncode(name) + "=" + urlEncode(value);
            const std::string& content = request.form.empty() ? request.body : form;
            setOption(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(content.size()));
            setOption(CURLOPT_POSTFIELDS, content.data());
        }
        if (request.method == "HEAD")
            setOption(CURLOPT_NOBODY, 1L);
        else if (request.method != "GET" && request.method != "POST")
            setOption(CURLOPT_CUSTOMREQUEST, request.method.c_str());
    }
    curl_mimepart* addPart(const std::string& name, const std::string& data) {
        curl_mimepart* part = curl_mime_addpart(mimeParts);
        curl_mime_name(part, name.c_str());
        curl_mime_data(part, data.data(), data.size());
        return part;
    }
    void setHeaders() {
        headers = curl_slist_append(headers, "Expect:"); // send large bodies without waiting for "100 Continue"
        if (!request.contentType.empty()) addHeader("Content-Type", request.contentType);
        for (const auto& [name, value] : request.headers) addHeader(name, value);
        setOption(CURLOPT_HTTPHEADER, headers);
    }
    void addHeader(const std::string& name, const std::string& value) {
        if (isOneLine(name) && isOneLine(value)) headers = curl_slist_append(headers, (name + ": " + value).c_str());
    }

    static std::size_t receiveData(char* bytes, std::size_t, std::size_t size, void* self) {
        Transfer& transfer = *static_cast<Transfer*>(self);
        transfer.lastByteTime = SteadyClock::now();
        transfer.tooLarge = transfer.body.size() + size > transfer.request.maxResponseSize;
        if (transfer.tooLarge) return 0; // makes libcurl end the transfer
        transfer.body.append(bytes, size);
        return size;
    }
    static int updateProgress(void* self, curl_off_t total, curl_off_t received, curl_off_t, curl_off_t sent) {
        Transfer& transfer = *static_cast<Transfer*>(self);
        if (received != transfer.received || sent != transfer.sent) transfer.lastByteTime = SteadyClock::now();
        transfer.received = received;
        transfer.sent = sent;
        transfer.latestProgress->received = double(received);
        transfer.latestProgress->total = double(total);
        return 0; // continue the transfer
    }
};

namespace {

CURLM* initCurl() {
    curl_global_init(CURL_GLOBAL_DEFAULT);
    return curl_multi_init();
}

} // namespace

Transfers::Transfers(Listener listener) : listener_(listener), curlMulti_(initCurl()) {
    // Since version 8.20, libcurl ignores CURLOPT_QUICK_EXIT, which is set for each transfer. CURLMOPT_QUICK_EXIT replaces it and
    // is set once for all transfers.
#if CURL_AT_LEAST_VERSION(8, 20, 0)
    curl_multi_setopt(curlMulti_, CURLMOPT_QUICK_EXIT, 1L);
#endif
    thread_ = std::thread([this] { runThread(); });
}

Transfers::~Transfers() {
    {
        const std::lock_guard lock(mutex_);
        stopping_ = true;
    }
    curl_multi_wakeup(curlMulti_);
    thread_.join();
    // The mailbox expects one message for each transfer, also if the transfer was never started.
    while (!transfers_.empty()) finishWithoutResult(*transfers_.begin()->second);
    for (std::size_t i = 0; i < newTransfers_.size(); ++i) mailbox::postResultCallback([] {});
    curl_multi_cleanup(curlMulti_);
    curl_global_cleanup();
}

void Transfers::start(RequestId id, HttpRequest request, bool loopbackOnly) {
    mailbox::expectResult();
    {
        const std::lock_guard lock(mutex_);
        newTransfers_.push_back({id, std::move(request), loopbackOnly});
    }
    curl_multi_wakeup(curlMulti_);
}

void Transfers::cancel(RequestId id) {
    {
        const std::lock_guard lock(mutex_);
        cancelledIds_.push_back(id);
    }
    curl_multi_wakeup(curlMulti_);
}

// Runs on a separate thread, and carries out all HTTP transfers of the game. Ends when the Transfers object is destroyed.
void Transfers::runThread() {
    while (startAndCancelTransfers()) { // false: the thread must end
        // Send and receive all data that is ready. This does not wait for more data.
        int runningCount = 0; // libcurl needs this variable, but its value is not used
        curl_multi_perform(curlMulti_, &runningCount);

        // Tell the game's thread which transfers have ended, and how far the others are.
        sendResultsOfEndedTransfers();
        endTimedOutTransfers();
        for (const auto& [id, transfer] : transfers_) reportProgress(*transfer);

        // Wait until data arrives, a transfer times out, or another thread calls curl_multi_wakeup().
        curl_multi_poll(curlMulti_, nullptr, 0, millisecondsUntilTimeout(), nullptr);
    }
}

// Starts and cancels HTTP transfers, as the game has requested since the last call. Runs on the thread that carries out all
// transfers. Returns false if this thread must end.
bool Transfers::startAndCancelTransfers() {
    // Take the requests of the game's thread. The lock is only held for this short moment, so that the game never waits for a
    // transfer.
    std::vector<NewTransfer> newTransfers;
    std::vector<RequestId> cancelledIds;
    {
        const std::lock_guard lock(mutex_);
        if (stopping_) return false;
        newTransfers.swap(newTransfers_);
        cancelledIds.swap(cancelledIds_);
    }

    // Start the new transfers. A transfer is forbidden if it leads to another machine, but the game may only use this machine.
    // Such a transfer fails immediately.
    for (NewTransfer& newTransfer : newTransfers) {
        const RequestId id = newTransfer.id;
        std::unique_ptr<Transfer>& transfer = transfers_[id];
        transfer = std::make_unique<Transfer>(std::move(newTransfer), listener_);
        if (transfer->isBlockedByNetworkSetting)
            finish(*transfer, CURLE_COULDNT_CONNECT);
        else
            curl_multi_add_handle(curlMulti_, transfer->curlHandle);
    }

    // Cancel transfers after the new ones have started, because a new transfer may already be cancelled.
    for (const RequestId id : cancelledIds) {
        const auto transfer = transfers_.find(id);
        if (transfer != transfers_.end()) finishWithoutResult(*transfer->second); // it may have ended already
    }

    return true;
}

// Sends the results of all transfers that have just ended to the game's thread. Runs on the thread that carries out the
// transfers.
void Transfers::sendResultsOfEndedTransfers() {
    int remainingMessages = 0; // libcurl needs this variable, but its value is not used
    // libcurl has a message for each transfer that has ended.
    while (const CURLMsg* message = curl_multi_info_read(curlMulti_, &remainingMessages)) {
        if (message->msg != CURLMSG_DONE) continue;
        // Find the Transfer object that belongs to the message.
        Transfer* transfer = nullptr;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
        finish(*transfer, message->data.result);
    }
}

// Called when an HTTP transfer has ended. Sends its result to the game's thread, and deletes the transfer. `code` is libcurl's
// result: CURLE_OK, or the reason why the transfer has failed.
void Transfers::finish(Transfer& transfer, int code) {
    // Get the HTTP status, for example 404 if the server has not found the page.
    long status = 0;
    curl_easy_getinfo(transfer.curlHandle, CURLINFO_RESPONSE_CODE, &status);
    if (code == CURLE_OK && status == 0) status = 200; // a "file:" URL has no HTTP status

    // Collect the result. A status from 200 to 299 means success.
    HttpResult result;
    result.ok = code == CURLE_OK && status >= 200 && status < 300;
    result.status = int(status);
    result.timedOut = transfer.timedOut || code == CURLE_OPERATION_TIMEDOUT;
    result.unsent = code != CURLE_OK && transfer.sendCount == 0; // true if the server has certainly not received the request
    result.error = transfer.errorText(code, result);             // reads the members of `result` that are set above
    result.body = std::move(transfer.body);

    // Put a function into the mailbox. The game's thread soon calls this function, which passes the result to the listener.
    //
    // There are two functions for this, post() and postResultCallback(). Each transfer must call postResultCallback() exactly
    // once, because the mailbox counts how many transfers have not ended yet.
    mailbox::postResultCallback(
        [onResult = listener_.onResult, id = transfer.id, result = std::move(result)] { onResult(id, result); });
    remove(transfer); // also deletes `transfer`
}

void Transfers::finishWithoutResult(Transfer& transfer) {
    // The mailbox still expects a result for this transfer. Post an empty function, so that nobody waits for the result.
    mailbox::postResultCallback([] {});
    remove(transfer);
}

void Transfers::remove(Transfer& transfer) {
    curl_multi_remove_handle(curlMulti_, transfer.curlHandle);
    transfers_.erase(transfer.id);
}

// Ends all transfers that have sent and received nothing for too long. The game then gets a result that says "timeout". Runs on
// the thread that carries out the transfers.
void Transfers::endTimedOutTransfers() {
    // Find these transfers first, and end them afterwards. finish() removes them from `transfers_`, which must not change during
    // the first loop.
    std::vector<Transfer*> timedOutTransfers;
    for (const auto& [id, transfer] : transfers_)
        if (transfer->millisecondsUntilTimeout() <= 0) timedOutTransfers.push_back(transfer.get());

    for (Transfer* transfer : timedOutTransfers) {
        transfer->timedOut = true;
        finish(*transfer, CURLE_OPERATION_TIMEDOUT);
    }
}

int Transfers::millisecondsUntilTimeout() const {
    constexpr int oneMinute = 60'000;
    double milliseconds = oneMinute;
    for (const auto& [id, transfer] : transfers_) milliseconds = std::min(milliseconds, transfer->millisecondsUntilTimeout());
    return std::clamp(int(milliseconds) + 1, 1, oneMinute); // rounded up
}

// Tells the game's thread how much data a transfer has received. Runs on the thread that carries out the transfers. Both threads
// may use `progress` at the same time, because its members are atomic.
void Transfers::reportProgress(Transfer& transfer) {
    const std::shared_ptr<TransferProgress>& progress = transfer.latestProgress;

    const bool hasNewData = progress->received != 0 && progress->received != transfer.reportedBytes;
    if (!hasNewData) return;

    // If the last message has not been delivered yet, no new message is needed: each message reads `progress` when it is
    // delivered, so it reports the latest data.
    if (progress->isMessagePending) return;

    // Send a message. The game's thread later runs the function that is passed to post().
    progress->isMessagePending = true;
    transfer.reportedBytes = progress->received;
    mailbox::post([onProgress = listener_.onProgress, id = transfer.id, progress] {
        progress->isMessagePending = false;
        onProgress(id, progress->received, progress->total);
    });
}

} // namespace rt
