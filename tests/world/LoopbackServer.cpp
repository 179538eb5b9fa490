#include "world/LoopbackServer.h"

#include <arpa/inet.h>
#include <poll.h>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;

bool isComplete(const std::string& message) {
    constexpr std::string_view emptyLine = "\r\n\r\n", lengthHeader = "Content-Length: ";
    const std::size_t endOfHeaders = message.find(emptyLine);
    if (endOfHeaders == std::string::npos) return false;
    const std::size_t headerPosition = message.find(lengthHeader);
    const bool hasBody = headerPosition < endOfHeaders;
    if (!hasBody) return true;
    const std::size_t bodyStart = endOfHeaders + emptyLine.size();
    const std::size_t bodyLength = std::stoul(message.substr(headerPosition + lengthHeader.size()));
    return message.size() >= bodyStart + bodyLength;
}

// Returns true if the connection can stay open after this reply. Otherwise, the server must close the connection to show where
// the reply ends.
bool keepsConnectionOpen(const std::string& reply) {
    return reply.find("Content-Length: ") < reply.find("\r\n\r\n") && isComplete(reply);
}

// Waits at most 10 ms for data from the client and appends the data to `request`. Returns false if the client has disconnected.
bool receive(int client, std::string& request) {
    constexpr int maxWait = 10; // milliseconds
    pollfd connection{client, POLLIN, 0};
    if (poll(&connection, 1, maxWait) <= 0) return true;
    char bytes[16384];
    const ssize_t size = recv(client, bytes, sizeof bytes, 0);
    if (size > 0) request.append(bytes, std::size_t(size));
    return size > 0;
}

} // namespace

LoopbackServer::LoopbackServer(std::function<std::string(const std::string&)> answer, int port) : answer_(std::move(answer)) {
    listeningSocket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const int yes = 1;
    setsockopt(listeningSocket_, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes); // lets a restarted server reuse its port
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    const auto bindTo = [&](int wantedPort) {
        address.sin_port = htons(std::uint16_t(wantedPort));
        return bind(listeningSocket_, reinterpret_cast<sockaddr*>(&address), size) == 0;
    };
    constexpr int anyFreePort = 0, maxWaitingClients = 64;
    const bool hasPort = bindTo(port) || bindTo(anyFreePort);
    if (!hasPort || listen(listeningSocket_, maxWaitingClients) != 0) throw std::runtime_error("no port of this machine is free");
    getsockname(listeningSocket_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    // Start the thread and wait until it runs. The test may call fork() next, which is not safe while a thread is starting.
    std::promise<void> start;
    const std::future<void> hasStarted = start.get_future();
    thread_ = std::thread([this, start = std::move(start)]() mutable {
        start.set_value();
        acceptConnections();
    });
    hasStarted.wait();
}

void LoopbackServer::acceptConnections() {
    while (true) {
        const int client = accept4(listeningSocket_, nullptr, nullptr, SOCK_CLOEXEC);
        if (client < 0) return; // the destructor has shut down the listening socket
        const std::lock_guard lock(connectionsMutex_);
        connections_.remove_if([](const auto& connection) { return connection.wait_for(0s) == std::future_status::ready; });
        connections_.push_back(std::async(std::launch::async, [this, client] {
            serveConnection(client);
            close(client);
        }));
    }
}

pid_t LoopbackServer::fork() {
    const std::lock_guard lock(connectionsMutex_);
    isPausedForFork_ = true;
    connections_.clear(); // waits until all connections are closed
    isPausedForFork_ = false;
    return ::fork();
}

LoopbackServer::~LoopbackServer() {
    isStopping_ = true;
    shutdown(listeningSocket_, SHUT_RDWR);
    thread_.join();
    connections_.clear(); // waits until all connections are closed
    close(listeningSocket_);
}

std::string LoopbackServer::createResponse(const std::string& status, const std::string& body, const std::string& headers) {
    return "HTTP/1.1 " + status + "\r\nContent-Length: " + std::to_string(body.size()) + "\r\n" + headers + "\r\n" + body;
}

void LoopbackServer::serveConnection(int client) {
    while (true) {
        std::string request;
        while (!isComplete(request)) {
            const bool mustEndForFork = isPausedForFork_ && request.empty(); // first answer a request that has begun
            if (isStopping_ || mustEndForFork || !receive(client, request)) return;
        }
        ++requestCount_;
        const std::string reply = answer_(request);
        if (reply == closeConnection) return;
        const bool neverResponds = reply.empty();
        if (neverResponds) {
            bool isConnected = true;
            while (isConnected && !isStopping_) isConnected = receive(client, request);
            return;
        }
        send(client, reply.data(), reply.size(), MSG_NOSIGNAL);
        if (!keepsConnectionOpen(reply)) return;
    }
}
