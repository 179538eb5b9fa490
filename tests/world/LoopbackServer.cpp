#include "world/LoopbackServer.h"

#include <arpa/inet.h>
#include <poll.h>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;

bool isComplete(const std::string& request) {
    const std::size_t body = request.find("\r\n\r\n");
    if (body == std::string::npos) return false;
    const std::size_t length = request.find("Content-Length: ");
    return length > body || request.size() >= body + 4 + std::stoul(request.substr(length + 16));
}

// Returns true if the connection can stay open after this reply. Otherwise, the server must close the connection to show where
// the reply ends.
bool keepsConnectionOpen(const std::string& reply) {
    return reply.find("Content-Length: ") < reply.find("\r\n\r\n") && isComplete(reply);
}

// Waits at most 10 ms for data from the client and appends the data to `request`. Returns false if the client has disconnected.
bool receive(int caller, std::string& request) {
    constexpr int moment = 10; // milliseconds
    pollfd line{caller, POLLIN, 0};
    if (poll(&line, 1, moment) <= 0) return true;
    char bytes[16384];
    const ssize_t got = recv(caller, bytes, sizeof bytes, 0);
    if (got > 0) request.append(bytes, std::size_t(got));
    return got > 0;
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
    const auto bound = [&](int wanted) {
        address.sin_port = htons(std::uint16_t(wanted));
        return bind(listeningSocket_, reinterpret_cast<sockaddr*>(&address), size) == 0;
    };
    if (!(bound(port) || bound(0)) || listen(listeningSocket_, 64) != 0)
        throw std::runtime_error("no port of this machine is free");
    getsockname(listeningSocket_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    std::promise<void> running;
    const std::future<void> hasBegun = running.get_future();
    thread_ = std::thread([this, running = std::move(running)]() mutable {
        running.set_value();
        for (int caller; (caller = accept4(listeningSocket_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
            const std::lock_guard lock(connectionsMutex_);
            connections_.remove_if([](const auto& served) { return served.wait_for(0s) == std::future_status::ready; });
            connections_.push_back(std::async(std::launch::async, [this, caller] {
                serveConnection(caller);
                close(caller);
            }));
        }
    });
    hasBegun.wait();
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

void LoopbackServer::serveConnection(int caller) {
    std::string request, reply;
    do {
        request.clear();
        while (!isComplete(request))
            if (isStopping_ || (isPausedForFork_ && request.empty()) || !receive(caller, request)) return;
        ++requestCount_;
        reply = answer_(request);
        if (reply != closeConnection) send(caller, reply.data(), reply.size(), MSG_NOSIGNAL);
        while (reply.empty() && !isStopping_ && receive(caller, request)) {
        }
    } while (keepsConnectionOpen(reply));
}
