#pragma once

#include <atomic>
#include <functional>
#include <future>
#include <list>
#include <mutex>
#include <string>
#include <thread>

// Answers requests on this machine, each caller on a thread of its own, and keeps his line open after a whole answer. `answer`
// gets the whole request and returns the bytes to send; an empty answer leaves the caller waiting until the server ends.
class LoopbackServer {
public:
    static constexpr const char* hangUp = "\n"; // an answer: the line is closed without a byte

    explicit LoopbackServer(std::function<std::string(const std::string& request)> answer, int port = 0); // 0: any that is free
    ~LoopbackServer();

    int port() const { return port_; }
    std::string url(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port_) + path; }
    int requests() const { return requests_; }
    // Forks the process when all callers have gone. A thread that is at work would leave its locks closed in the child for ever.
    pid_t fork();

    static std::string reply(const std::string& status, const std::string& body, const std::string& headers = {});

private:
    void serve(int caller);

    std::function<std::string(const std::string&)> answer_;
    int listener_ = -1, port_ = 0;
    std::atomic<int> requests_ = 0;
    std::atomic<bool> ended_ = false, rests_ = false; // resting: lines on which nobody asks are closed
    std::mutex accepting_;                            // guards the callers
    std::list<std::future<void>> callers_;
    std::thread thread_;
};
