#pragma once

#include <atomic>
#include <functional>
#include <future>
#include <list>
#include <mutex>
#include <string>
#include <thread>

// An HTTP server on the loopback interface. Each connection has its own thread, which passes whole requests to the function
// `answer` and sends the returned bytes.
class LoopbackServer {
public:
    // If `answer` returns this text, the server closes the connection without a response. If `answer` returns an empty text, the
    // connection stays open without a response.
    static constexpr const char* closeConnection = "\n";

    // If `port` is 0 or not free, the server uses another port that is free.
    explicit LoopbackServer(std::function<std::string(const std::string& request)> answer, int port = 0);
    ~LoopbackServer();

    int port() const { return port_; }
    std::string url(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port_) + path; }
    int requestCount() const { return requestCount_; }
    // Waits until all connections are closed, then forks the process. Otherwise, the child process could inherit a mutex that
    // stays locked forever.
    pid_t fork();

    static std::string createResponse(const std::string& status, const std::string& body, const std::string& headers = {});

private:
    void acceptConnections();
    void serveConnection(int client);

    std::function<std::string(const std::string&)> answer_;
    int listeningSocket_ = -1, port_ = 0;
    std::atomic<int> requestCount_ = 0;
    // `isPausedForFork_` is true while LoopbackServer::fork() waits for all connections to close.
    std::atomic<bool> isStopping_ = false, isPausedForFork_ = false;
    std::mutex connectionsMutex_;
    std::list<std::future<void>> connections_;
    std::thread thread_;
};
