#pragma once

#include <arpa/inet.h>
#include <atomic>
#include <functional>
#include <string>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>
#include <vector>

// Answers requests on this machine, each on a thread of its own. `answer` gets the whole request and returns the bytes to send;
// an empty answer leaves the caller waiting until the server ends.
class LoopbackServer {
public:
    explicit LoopbackServer(std::function<std::string(const std::string& request)> answer) : answer_(std::move(answer)) {
        listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
        listen(listener_, 16);
        getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
        port_ = ntohs(address.sin_port);
        thread_ = std::thread([this] {
            for (int caller; (caller = accept(listener_, nullptr, nullptr)) >= 0;)
                callers_.emplace_back([this, caller] { serve(caller); });
        });
    }
    ~LoopbackServer() {
        ended_ = true;
        shutdown(listener_, SHUT_RDWR);
        thread_.join();
        for (std::thread& caller : callers_) caller.join();
        close(listener_);
    }

    std::string url(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port_) + path; }
    int requests() const { return requests_; }

    static std::string reply(const std::string& status, const std::string& body, const std::string& headers = {}) {
        return "HTTP/1.1 " + status + "\r\nContent-Length: " + std::to_string(body.size()) + "\r\nConnection: close\r\n" +
               headers + "\r\n" + body;
    }

private:
    static bool isWhole(const std::string& request) {
        const std::size_t body = request.find("\r\n\r\n");
        if (body == std::string::npos) return false;
        const std::size_t length = request.find("Content-Length: ");
        return length > body || request.size() >= body + 4 + std::stoul(request.substr(length + 16));
    }
    void serve(int caller) {
        std::string request;
        char bytes[4096];
        for (ssize_t got; !isWhole(request) && (got = recv(caller, bytes, sizeof bytes, 0)) > 0;)
            request.append(bytes, std::size_t(got));
        if (!isWhole(request)) { // the caller has gone
            close(caller);
            return;
        }
        ++requests_;
        const std::string reply = answer_(request);
        send(caller, reply.data(), reply.size(), MSG_NOSIGNAL);
        while (reply.empty() && !ended_ && recv(caller, bytes, sizeof bytes, MSG_DONTWAIT) != 0) usleep(1000);
        close(caller);
    }

    std::function<std::string(const std::string&)> answer_;
    int listener_ = -1, port_ = 0;
    std::atomic<int> requests_ = 0;
    std::atomic<bool> ended_ = false;
    std::vector<std::thread> callers_;
    std::thread thread_;
};
