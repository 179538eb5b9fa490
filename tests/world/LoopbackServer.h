#pragma once

#include <atomic>
#include <functional>
#include <future>
#include <list>
#include <mutex>
#include <string>
#include <thread>

// A local HTTP server. Each connection calls `answer` in its own thread.
class LoopbackServer {
public:
    // `answer` returns this text to close the connection. With an empty text, the client never gets a response.
    static constexpr const char* closeConnection = "\n";

    // If `port` is 0 or not free, the server uses another port that is free.
    explicit LoopbackServer(std::function<std::string(const std::string& request)> answer, int port = 0);
    ~LoopbackServer();

    int port() const { return port_; }
    std::string url(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port_) + path; }
    int requests() const { return requests_; }
    // Waits for open connections first: a child process could inherit their locked mutex.
    pid_t fork();

    static std::string reply(const std::string& status, const std::string& body, const std::string& headers = {});

private:
    void serve(int caller);

    std::function<std::string(const std::string&)> answer_;
    int listener_ = -1, port_ = 0;
    std::atomic<int> requests_ = 0;
    std::atomic<bool> ended_ = false, rests_ = false; // `rests_`: true while fork() waits for all connections to close
    std::mutex accepting_;                            // guards `callers_`
    std::list<std::future<void>> callers_;
    std::thread thread_;
};
