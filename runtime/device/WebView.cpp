#include "runtime/anim/Timers.h"
#include "runtime/app/App.h"
#include "runtime/data/Log.h"
#include "runtime/device/Desktop.h"

#include <algorithm>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <spawn.h>
#include <sstream>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;

// Shows web pages over the game with a separate program, hollyfen-web. tools/webview/main.cpp describes the messages between the
// game and this program.
namespace rt::desktop {
namespace {

constexpr int programChannel = 3;     // hollyfen-web uses this file descriptor to communicate with the game
constexpr double listenInterval = 15; // milliseconds between two checks for messages from hollyfen-web

std::string programPath() {
    std::error_code ignored;
    return std::filesystem::read_symlink("/proc/self/exe", ignored).replace_filename("hollyfen-web");
}

// A process of hollyfen-web, the program that shows web pages. It runs from show() to hide(). When the process ends, cookies and
// history are lost.
class WebViewProgram : public Owner {
public:
    WebViewProgram() {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_adddup2(&files, ends[1], programChannel);
        for (const int stream : {0, 1, 2}) posix_spawn_file_actions_addopen(&files, stream, "/dev/null", O_RDWR, 0);
        std::string path = programPath();
        // Web addresses are sent through the channel, not as arguments, because other users can read the arguments of a process.
        char* const arguments[] = {path.data(), nullptr};
        if (const int error = posix_spawn(&processId_, path.c_str(), &files, nullptr, arguments, environ)) {
            log::error("Cannot start {}: {}", path, std::strerror(error));
            processId_ = 0;
        }
        posix_spawn_file_actions_destroy(&files);
        close(ends[1]);
        channel_ = ends[0];
    }
    ~WebViewProgram() override {
        if (channel_ >= 0) close(channel_);
        if (processId_ == 0) return;
        kill(processId_, SIGKILL); // the program has nothing to save, and a page that hangs must not stay over the game
        waitpid(processId_, nullptr, 0);
    }
    WebViewProgram(const WebViewProgram&) = delete;

    void sendLine(std::string line) {
        std::erase_if(line, [](char c) { return c == '\n' || c == '\r'; });
        unsent_ += line + '\n';
        flush();
    }

    // Returns the next line that hollyfen-web has sent, or nullopt if no complete line has arrived.
    std::optional<std::string> receiveLine() {
        flush();
        char bytes[4096];
        ssize_t got = 0;
        while ((got = recv(channel_, bytes, sizeof bytes, MSG_DONTWAIT)) > 0) received_.append(bytes, std::size_t(got));
        ended_ = got == 0 || (errno != EAGAIN && errno != EINTR);
        const std::size_t end = received_.find('\n');
        if (end == received_.npos) return {};
        const std::string line = received_.substr(0, end);
        received_.erase(0, end + 1);
        return line;
    }
    bool ended() const { return ended_; }

private:
    void flush() {
        const ssize_t sent = unsent_.empty() ? 0 : send(channel_, unsent_.data(), unsent_.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
        if (sent > 0) unsent_.erase(0, std::size_t(sent));
    }

    pid_t processId_ = 0;
    int channel_ = -1;
    std::string unsent_, received_;
    bool ended_ = false;
};

class EmbeddedWebView : public devices::WebView {
public:
    bool supported() const override { return true; }
    void show(int x, int y, int width, int height) override {
        if (!program_) {
            program_ = std::make_unique<WebViewProgram>();
            timers().everyMilliseconds(listenInterval, program_.get(), [this] { handleReceivedLines(); });
        }
        sendLine(fmt::format("place {} {} {} {} {}", x11WindowId(), x, y, width, height));
    }
    void hide() override {
        program_.reset();
        location_.clear();
        canGoBack_ = false;
    }
    void load(const std::string& url) override { sendLine("load " + url); }
    void stop() override { sendLine("stop"); }
    void goBack() override { sendLine("back"); }
    bool canGoBack() const override { return canGoBack_; }
    std::string location() const override { return location_; }

private:
    void sendLine(const std::string& line) {
        if (program_) program_->sendLine(line);
    }

    void handleReceivedLines() {
        const OwnerRef showing = program_->ref(); // becomes false if a listener calls hide(), which destroys `program_`
        for (std::optional<std::string> line; showing && (line = program_->receiveLine());) handleLine(*line);
        if (!showing || !program_->ended()) return;
        hide();
        dispatch(ERROR, "The process of the web view has ended");
        app().pressKey("back"); // simulates the back key, which closes the dialog around the page
    }

    void handleLine(const std::string& line) {
        std::istringstream words(line);
        std::string what, rest;
        int number = 0;
        words >> what >> number >> std::ws;
        std::getline(words, rest);
        if (what == "ask") {
            const OwnerRef showing = program_->ref();
            Event changing(LOCATION_CHANGING, rest);
            dispatch(changing);
            if (showing) sendLine(fmt::format("{} {}", changing.isStopped() ? "refuse" : "allow", number));
        }
        if (what == "at") {
            canGoBack_ = number != 0;
            dispatch(LOCATION_CHANGE, location_ = rest);
        }
        if (what == "done") dispatch(COMPLETE);
        if (what == "error") dispatch(ERROR, rest);
        if (what == "focus") dispatch(number != 0 ? FOCUS_IN : FOCUS_OUT);
        if (what == "leave") app().pressKey("back");
    }

    std::unique_ptr<WebViewProgram> program_;
    std::string location_;
    bool canGoBack_ = false;
};

bool isEnvironmentVariableSet(const char* variable) {
    const char* const value = std::getenv(variable);
    return value && *value;
}

} // namespace

std::shared_ptr<devices::WebView> embeddedWebView() {
    const bool possible = access(programPath().c_str(), X_OK) == 0 &&
                          (isEnvironmentVariableSet("DISPLAY") || isEnvironmentVariableSet("WAYLAND_DISPLAY"));
    return possible ? std::make_shared<EmbeddedWebView>() : nullptr;
}

} // namespace rt::desktop
