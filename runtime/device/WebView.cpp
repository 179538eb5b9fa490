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

constexpr int channelDescriptor = 3;  // hollyfen-web uses this file descriptor to communicate with the game
constexpr double listenInterval = 15; // milliseconds between two checks for messages from hollyfen-web

std::string programPath() {
    std::error_code ignored;
    return std::filesystem::read_symlink("/proc/self/exe", ignored).replace_filename("hollyfen-web");
}

// A process of hollyfen-web, the program that shows web pages. It runs from show() to hide(). When the process ends, cookies and
// history are lost.
class WebViewProcess : public CallbackOwner {
public:
    WebViewProcess() {
        int sockets[2]; // everything that is written to one socket can be read from the other
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets) != 0) return;
        const auto [gameSocket, programSocket] = sockets;
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_adddup2(&files, programSocket, channelDescriptor);
        for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
            posix_spawn_file_actions_addopen(&files, stream, "/dev/null", O_RDWR, 0);
        std::string path = programPath();
        // Web addresses are sent through the channel, not as arguments, because other users can read the arguments of a process.
        char* const arguments[] = {path.data(), nullptr};
        const int error = posix_spawn(&processId_, path.c_str(), &files, nullptr, arguments, environ);
        if (error != 0) {
            log::error("Cannot start {}: {}", path, std::strerror(error));
            processId_ = 0;
        }
        posix_spawn_file_actions_destroy(&files);
        close(programSocket);
        socket_ = gameSocket;
    }
    ~WebViewProcess() override {
        if (socket_ >= 0) close(socket_);
        if (processId_ == 0) return;
        kill(processId_, SIGKILL); // the program has nothing to save, and a page that hangs must not stay over the game
        waitpid(processId_, nullptr, 0);
    }
    WebViewProcess(const WebViewProcess&) = delete;

    void sendLine(std::string line) {
        std::erase_if(line, [](char c) { return c == '\n' || c == '\r'; });
        unsentData_ += line + '\n';
        flush();
    }

    // Returns the next line that hollyfen-web has sent, or nullopt if no complete line has arrived.
    std::optional<std::string> receiveLine() {
        flush();
        receiveData();
        const std::size_t lineEnd = receivedData_.find('\n');
        if (lineEnd == receivedData_.npos) return {};
        const std::string line = receivedData_.substr(0, lineEnd);
        receivedData_.erase(0, lineEnd + 1);
        return line;
    }
    bool ended() const { return ended_; }

private:
    // Sends as much of `unsentData_` as possible without waiting.
    void flush() {
        if (unsentData_.empty()) return;
        const ssize_t sentBytes = send(socket_, unsentData_.data(), unsentData_.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
        if (sentBytes > 0) unsentData_.erase(0, std::size_t(sentBytes));
    }
    // Appends all data that has arrived to `receivedData_`.
    void receiveData() {
        char buffer[4096];
        ssize_t receivedBytes = 0;
        do {
            receivedBytes = recv(socket_, buffer, sizeof buffer, MSG_DONTWAIT);
            if (receivedBytes > 0) receivedData_.append(buffer, std::size_t(receivedBytes));
        } while (receivedBytes > 0);
        const bool mustWait = receivedBytes < 0 && (errno == EAGAIN || errno == EINTR); // more data may arrive later
        ended_ = !mustWait;
    }

    pid_t processId_ = 0;
    int socket_ = -1;
    std::string unsentData_, receivedData_;
    bool ended_ = false;
};

class EmbeddedWebView : public devices::WebView {
public:
    bool supported() const override { return true; }
    void show(int x, int y, int width, int height) override {
        if (!webViewProcess_) {
            webViewProcess_ = std::make_unique<WebViewProcess>();
            timers().everyMilliseconds(listenInterval, webViewProcess_.get(), [this] { handleReceivedLines(); });
        }
        sendLine(fmt::format("place {} {} {} {} {}", x11WindowId(), x, y, width, height));
    }
    void hide() override {
        webViewProcess_.reset();
        currentUrl_.clear();
        canGoBack_ = false;
    }
    void load(const std::string& url) override { sendLine("load " + url); }
    void stop() override { sendLine("stop"); }
    void goBack() override { sendLine("back"); }
    bool canGoBack() const override { return canGoBack_; }
    std::string currentUrl() const override { return currentUrl_; }

private:
    void sendLine(const std::string& line) {
        if (webViewProcess_) webViewProcess_->sendLine(line);
    }

    void handleReceivedLines() {
        // `isShowing` becomes false if a listener calls hide(), which destroys `webViewProcess_`.
        const OwnerRef isShowing = webViewProcess_->weakRef();
        while (isShowing) {
            const std::optional<std::string> line = webViewProcess_->receiveLine();
            if (!line) break;
            handleLine(*line);
        }
        if (!isShowing || !webViewProcess_->ended()) return;
        hide();
        dispatch(ERROR, "The process of the web view has ended");
        app().pressKey("back"); // simulates the back key, which closes the dialog around the page
    }

    // Handles a message from hollyfen-web. It consists of a word, a number and a text, such as "at 1 https://example.com/".
    void handleLine(const std::string& line) {
        std::istringstream stream(line);
        std::string message, text;
        int number = 0;
        stream >> message >> number >> std::ws;
        std::getline(stream, text);
        if (message == "ask") { // may the page with the URL `text` be loaded?
            const OwnerRef isShowing = webViewProcess_->weakRef();
            Event locationChanging(LOCATION_CHANGING, text);
            dispatch(locationChanging);
            if (isShowing) sendLine(fmt::format("{} {}", locationChanging.wasStoppedByListener() ? "refuse" : "allow", number));
        }
        if (message == "at") { // the page with the URL `text` is shown now
            canGoBack_ = number != 0;
            currentUrl_ = text;
            dispatch(LOCATION_CHANGE, currentUrl_);
        }
        if (message == "done") dispatch(COMPLETE);
        if (message == "error") dispatch(ERROR, text);
        if (message == "focus") dispatch(number != 0 ? FOCUS_IN : FOCUS_OUT);
        if (message == "leave") app().pressKey("back"); // the player wants to close the page
    }

    std::unique_ptr<WebViewProcess> webViewProcess_;
    std::string currentUrl_;
    bool canGoBack_ = false;
};

bool isEnvironmentVariableSet(const char* variable) {
    const char* const value = std::getenv(variable);
    return value && *value;
}

} // namespace

std::shared_ptr<devices::WebView> embeddedWebView() {
    const bool isInstalled = access(programPath().c_str(), X_OK) == 0;
    const bool hasDisplay = isEnvironmentVariableSet("DISPLAY") || isEnvironmentVariableSet("WAYLAND_DISPLAY");
    return isInstalled && hasDisplay ? std::make_shared<EmbeddedWebView>() : nullptr;
}

} // namespace rt::desktop
