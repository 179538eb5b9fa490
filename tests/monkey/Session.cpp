#include "monkey/Session.h"

#include "monkey/Monkey.h"
#include "runtime/data/Json.h"

#include <csignal>
#include <cstring>
#include <deque>
#include <execinfo.h>
#include <filesystem>
#include <fmt/ranges.h>
#include <fstream>
#include <netinet/in.h>
#include <sys/wait.h>
#include <unistd.h>

namespace monkey {
namespace {

using rt::Value;

// Reserves a free port for the simulated servers. The port must stay the same when the game is restarted, because the game stores
// server addresses that contain the port.
int reservePort(int holder) {
    const int yes = 1;
    setsockopt(holder, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    auto* const any = reinterpret_cast<sockaddr*>(&address);
    // The socket `holder` only reserves the port. This socket never listens, so the simulated servers can still use the port.
    return bind(holder, any, size) == 0 && getsockname(holder, any, &size) == 0 ? ntohs(address.sin_port) : 0;
}

void printStackOnCrash() {
    for (const int fatal : {SIGSEGV, SIGABRT, SIGFPE, SIGVTALRM}) {
        struct sigaction action {};
        sigaction(fatal, nullptr, &action);
        if (action.sa_handler != SIG_DFL) continue; // keep the handlers of sanitizers, because they print more details
        action.sa_flags = int(SA_RESETHAND | SA_NODEFER);
        action.sa_handler = [](int signal) {
            void* frames[40];
            backtrace_symbols_fd(frames, backtrace(frames, int(std::size(frames))), STDERR_FILENO);
            std::raise(signal);
        };
        sigaction(fatal, &action, nullptr);
    }
}

} // namespace

Session::Session(int seed, double seconds, bool shots)
    : seed_(seed), totalSeconds_(seconds), savesScreenshots_(shots),
      folder_(std::filesystem::temp_directory_path() / fmt::format("monkey-{}-{}", getpid(), seed)),
      portSocket_(socket(AF_INET, SOCK_STREAM, 0)) {
    std::filesystem::remove_all(folder_);
    std::filesystem::create_directories(folder_);
    memory_ = Value::record({{"world", Value::record({{"port", reservePort(portSocket_)}})}});
    for (const char* const tally : {"windows", "deeds", "pressed", "warnings", "owned", "wins", "orders"})
        memory_.set(tally, Value::record());
}

Session::~Session() {
    close(portSocket_);
    if (bugText_.empty() && !savesScreenshots_) std::filesystem::remove_all(folder_);
}

pid_t Session::beginRun() {
    std::filesystem::remove(folder_ + "/memory.json");
    std::fflush(nullptr);
    const pid_t process = fork();
    if (process < 0) throw std::runtime_error("cannot start another process");
    if (process == 0) run();
    return process;
}

void Session::run() {
    printStackOnCrash();
    Monkey monkey({.seed = seed_, .totalSeconds = totalSeconds_, .folder = folder_, .savesScreenshots = savesScreenshots_},
                  memory_);
    monkey.play();
    std::ofstream(folder_ + "/memory.json") << rt::json::write(memory_);
    std::raise(SIGKILL);
    std::abort();
}

bool Session::endRun(int status) {
    std::ifstream file(folder_ + "/memory.json");
    if (const auto left = rt::json::parse(std::string(std::istreambuf_iterator<char>(file), {}))) {
        memory_ = *left;
        bugText_ = memory_["find"].text();
    } else if (!WIFSIGNALED(status)) {
        bugText_ = fmt::format("the game has crashed with the exit code {}", WEXITSTATUS(status));
    } else {
        bugText_ = WTERMSIG(status) == SIGVTALRM ? "a frame never ends"
                                                 : fmt::format("the game has crashed: {}", strsignal(WTERMSIG(status)));
    }
    return bugText_.empty() && memory_["seconds"].number() < totalSeconds_;
}

std::string Session::lastActions() const {
    constexpr std::size_t most = 12;
    std::ifstream diary(folder_ + "/diary.txt");
    std::deque<std::string> lines;
    for (std::string line; std::getline(diary, line);) {
        lines.push_back("    " + line + "\n");
        if (lines.size() > most) lines.pop_front();
    }
    return fmt::format("{}", fmt::join(lines, ""));
}

} // namespace monkey
