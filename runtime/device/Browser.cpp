#include "runtime/anim/Timers.h"
#include "runtime/data/Log.h"
#include "runtime/device/Desktop.h"
#include "runtime/net/Http.h"

#include <algorithm>
#include <cstring>
#include <fcntl.h>
#include <spawn.h>
#include <strings.h>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;

namespace rt::desktop {

namespace {

// Starts another program, such as the player's browser, and does not wait until it ends. `command` contains the program's name
// and its arguments. Returns false if the program cannot be started.
bool launchProgram(std::vector<std::string> command) {
    // First clean up after programs that were started earlier and have ended. Without waitpid(), the system would keep them in
    // its list of processes.
    static std::vector<pid_t> children;
    std::erase_if(children, [](pid_t child) { return waitpid(child, nullptr, WNOHANG) != 0; });

    // posix_spawnp() needs the arguments as a list of pointers that ends with a null pointer.
    std::vector<char*> arguments;
    for (std::string& word : command) arguments.push_back(word.data());
    arguments.push_back(nullptr);

    // Discard the program's output, so that it does not appear between the messages of the game.
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
        posix_spawn_file_actions_addopen(&files, stream, "/dev/null", O_RDWR, 0);

    // Start the program in its own session, so that the browser stays open when the game ends.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    pid_t child = 0;
    const int error = posix_spawnp(&child, arguments[0], &files, &attributes, arguments.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);

    if (error == 0)
        children.push_back(child);
    else
        log::error("Cannot start {}: {}", command[0], std::strerror(error));
    return error == 0;
}

bool isAllowed(const std::string& url) {
    const bool hasControlCharacters = std::ranges::any_of(url, [](unsigned char c) { return c < ' ' || c == 0x7F; });
    const auto hasScheme = [&](std::string_view scheme) { return strncasecmp(url.c_str(), scheme.data(), scheme.size()) == 0; };
    return !hasControlCharacters && (hasScheme("http://") || hasScheme("https://") || hasScheme("mailto:"));
}

// Shows pages in the player's browser, where the game has no control over them.
class ExternalBrowserView : public devices::WebView {
public:
    bool supported() const override { return true; }
    bool isEmbedded() const override { return false; }
    void show(int, int, int, int) override {}
    void hide() override { history_.clear(); }
    void load(const std::string& url) override {
        Event locationChanging(LOCATION_CHANGING, url);
        dispatch(locationChanging);
        if (locationChanging.wasStoppedByListener()) return;
        const bool isOpened = openInBrowser(url);
        if (isOpened) history_.push_back(url);
        timers().afterMilliseconds(0, this, [this, url, isOpened] {
            if (!isOpened) {
                dispatch(ERROR, "The page cannot be opened");
                return;
            }
            dispatch(LOCATION_CHANGE, url);
            dispatch(COMPLETE);
        });
    }
    void stop() override {}
    void goBack() override {
        if (canGoBack()) history_.pop_back(); // only changes the history: the game cannot make the browser go back
    }
    bool canGoBack() const override { return history_.size() > 1; }
    std::string currentUrl() const override { return history_.empty() ? std::string() : history_.back(); }

private:
    std::vector<std::string> history_;
};

} // namespace

bool openInBrowser(const std::string& url) {
    if (isAllowed(url)) return launchProgram({"xdg-open", url});
    log::error("This kind of link is not allowed: {}", withoutQuery(url));
    return false;
}

// Opens a new e-mail in the player's mail program. The player can change the e-mail before sending it. `attachments` are paths of
// files. Returns false if the mail program cannot be started.
bool openMailProgram(const std::string& to, const std::string& subject, const std::string& body,
                     const std::vector<std::string>& attachments) {
    // xdg-email is a command that starts the mail program which the player has chosen for the desktop.
    std::vector<std::string> command = {"xdg-email", "--utf8", "--subject", subject, "--body", body};
    for (const std::string& file : attachments) command.insert(command.end(), {"--attach", file});

    // Add the address. Without the prefix "mailto:", xdg-email would read an address that begins with "-" as an option. Text
    // after "?" or "&" would add other fields to the e-mail, so leave it out.
    command.push_back("mailto:" + to.substr(0, to.find_first_of("?&")));
    return launchProgram(std::move(command));
}

std::shared_ptr<devices::WebView> webView() {
    if (auto embedded = embeddedWebView()) return embedded;
    return std::make_shared<ExternalBrowserView>();
}

} // namespace rt::desktop
