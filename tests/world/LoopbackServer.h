#pragma once

#include <atomic>
#include <functional>
#include <future>
#include <list>
#include <mutex>
#include <string>
#include <thread>

// An HTTP server on the loopback interface. Each connection has its own thread and stays open after a complete response.
// `answer` gets the whole request and returns the bytes to send. If it returns an empty text, the client gets no response
// until the server ends.
class LoopbackServer {
public:
    static constexpr const char* hangUp = "\n"; // returned by `answer`: closes the connection without a response

    explicit LoopbackServer(std::function<std::string(const std::string& request)> answer, int port = 0); // 0: any free port
    ~LoopbackServer();

    int port() const { return port_; }
    std::string url(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port_) + path; }
    int requests() const { return requests_; }
    // Forks the process after all connections are closed. Otherwise a mutex held by another thread would stay locked in the
    // child.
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
