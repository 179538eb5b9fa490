// This program shows a web page inside the game window. The game and this program send each other lines of text through file
// descriptor 3.
//
// The game sends these commands:
//   place WINDOW X Y WIDTH HEIGHT   show the page at this position (in pixels) in the window with the X11 id WINDOW
//   place 0 X Y WIDTH HEIGHT        show the page in a separate window of this size
//   load URL                        load the page with this address
//   stop                            stop loading the page
//   back                            go back to the previous page
//   allow N                         load the address from the message "ask N"
//   refuse N                        do not load the address from the message "ask N"
//
// This program sends these messages. The second word of a message is always a number:
//   ask N URL         the page wants to open this address; the program waits for the command "allow N" or "refuse N"
//   at 1 URL          the page with this address is now visible, and the player can go back to a previous page
//   at 0 URL          the page with this address is now visible, and there is no previous page
//   done 0            the page has finished loading
//   error CODE TEXT   the page cannot be loaded
//   focus 1           the page has received the keyboard focus
//   focus 0           the page has lost the keyboard focus
//   leave 0           the player wants to close the page
#include <gdk/gdkx.h>
#include <glib-unix.h>
#include <webkit2/webkit2.h>

#include <algorithm>
#include <fcntl.h>
#include <map>
#include <sstream>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int socketToGame = 3;

void sendToGame(const char* what, int number = 0, const char* text = "") {
    std::string line = std::string(what) + " " + std::to_string(number) + " " + (text ? text : "");
    std::ranges::replace(line, '\n', ' ');
    line += '\n';
    send(socketToGame, line.data(), line.size(), MSG_NOSIGNAL);
}

class Page {
public:
    void executeCommand(const std::string& line);

private:
    void openWindow(Window parent);
    void connectSignals();
    void executePlaceCommand(std::istream& words);
    void takeKeyboardFocus();
    bool askGameAboutAddress(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type);
    void answerQuestion(int question, bool allowed);
    void sendAddressToGame();

    struct QuestionToGame {
        WebKitPolicyDecision* decision;
        std::string newWindowAddress; // the address that the page wants to open in a new window; empty for the same window
    };
    GtkWidget* window_ = nullptr;
    WebKitWebView* view_ = nullptr;
    bool usesGameWindow_ = false;
    std::map<int, QuestionToGame> unansweredQuestions_;
    int lastQuestionNumber_ = 0;
    std::string lastSentAddress_;
};

WebKitWebView* makeWebView() {
    WebKitWebContext* const context = webkit_web_context_new_ephemeral(); // saves no cookies or history on the disk
    webkit_web_context_set_sandbox_enabled(context, true);
    WebKitWebView* const view = WEBKIT_WEB_VIEW(webkit_web_view_new_with_context(context));
    webkit_settings_set_hardware_acceleration_policy(webkit_web_view_get_settings(view),
                                                     WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    return view;
}

// Opens the window that shows the web page. Called when the game, which is another program, sends its first command "place". The
// new window lies inside the window `parent` of the game. If `parent` is 0, it is a separate window.
void Page::openWindow(Window parent) {
    usesGameWindow_ = parent != 0;
    // Use X11, even if the desktop uses Wayland, because only X11 can show a window inside the window of another program.
    if (usesGameWindow_) gdk_set_allowed_backends("x11");
    if (!gtk_init_check(nullptr, nullptr)) std::exit(1);

    view_ = makeWebView();

    // The desktop gives a popup window no title bar and does not move it, so it can become a part of the game's window.
    window_ = gtk_window_new(usesGameWindow_ ? GTK_WINDOW_POPUP : GTK_WINDOW_TOPLEVEL);
    gtk_window_set_title(GTK_WINDOW(window_), "Hollyfen");
    gtk_container_add(GTK_CONTAINER(window_), GTK_WIDGET(view_));
    gtk_widget_realize(window_); // creates the X11 window, which is still invisible

    // Move the new window into the window of the game.
    if (usesGameWindow_) {
        GdkWindow* const own = gtk_widget_get_window(window_);
        XReparentWindow(GDK_WINDOW_XDISPLAY(own), GDK_WINDOW_XID(own), parent, 0, 0);
    }

    connectSignals();
}

void Page::connectSignals() {
    // Some handlers return whether they have handled the event. If not, WebKit or GTK does what it usually does.
    constexpr gboolean handled = true, notHandled = false;
    const auto on = [this](void* sender, const char* signal, auto handler) {
        g_signal_connect_swapped(sender, signal, GCallback(+handler), this);
    };
    on(view_, "decide-policy", [](Page* page, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type) -> gboolean {
        return page->askGameAboutAddress(decision, type);
    });
    on(view_, "load-changed", [](Page* page, WebKitLoadEvent event) {
        if (event == WEBKIT_LOAD_COMMITTED) page->sendAddressToGame();
        if (event == WEBKIT_LOAD_FINISHED) sendToGame("done");
    });
    // This signal reports addresses that a script has set. Ignore the signal while a page is loading, because it may then report
    // a redirect that the game has not allowed yet.
    on(view_, "notify::uri", [](Page* page) {
        const bool hasLoadedPage = !webkit_web_view_is_loading(page->view_) && !page->lastSentAddress_.empty();
        if (hasLoadedPage && page->unansweredQuestions_.empty()) page->sendAddressToGame();
    });
    on(view_, "load-failed", [](Page*, WebKitLoadEvent, char*, GError* error) -> gboolean {
        // True if the loading was stopped on purpose, for example because the game has refused the address.
        const bool wanted =
            error->domain == WEBKIT_POLICY_ERROR || g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED);
        if (!wanted) sendToGame("error", error->code, error->message);
        return wanted; // if this is false, WebKit shows an error page
    });
    on(view_, "web-process-terminated", [](Page*) { sendToGame("error", 0, "The page has crashed"); });
    on(view_, "context-menu", [](Page*) -> gboolean { return handled; }); // shows no menu
    on(view_, "button-press-event", [](Page* page) -> gboolean {
        page->takeKeyboardFocus();
        return notHandled;
    });
    on(window_, "map-event", [](Page* page) -> gboolean {
        page->takeKeyboardFocus();
        return notHandled;
    });
    on(window_, "notify::has-toplevel-focus",
       [](Page* page) { sendToGame("focus", gtk_window_has_toplevel_focus(GTK_WINDOW(page->window_))); });
    on(window_, "key-press-event", [](Page*, GdkEventKey* key) -> gboolean {
        if (key->keyval == GDK_KEY_Escape) sendToGame("leave");
        return notHandled;
    });
    on(window_, "delete-event", [](Page*) -> gboolean {
        sendToGame("leave");
        return handled;
    });
}

// Gives the keyboard focus to the page. If the page is inside the game window, the window manager does not do this.
void Page::takeKeyboardFocus() {
    gtk_widget_grab_focus(GTK_WIDGET(view_));
    if (!usesGameWindow_) return;
    GdkWindow* const own = gtk_widget_get_window(window_);
    gdk_x11_display_error_trap_push(gdk_window_get_display(own)); // XSetInputFocus fails if the game window is minimised
    XSetInputFocus(GDK_WINDOW_XDISPLAY(own), GDK_WINDOW_XID(own), RevertToParent, CurrentTime);
    gdk_x11_display_error_trap_pop_ignored(gdk_window_get_display(own));
}

// Shows the page. Called for the command "place WINDOW X Y WIDTH HEIGHT". `words` contains the rest of the command, after
// "place".
void Page::executePlaceCommand(std::istream& words) {
    // Read the command. WINDOW is the game's window. If it is 0, the page gets a separate window.
    Window parent = 0;
    int x = 0, y = 0, width = 0, height = 0;
    words >> parent >> x >> y >> width >> height;

    if (!window_) openWindow(parent);

    // Move and resize the page. The game sends pixels, but GTK expects larger units on screens with a high resolution.
    const int scale = gtk_widget_get_scale_factor(window_);
    if (usesGameWindow_) gtk_window_move(GTK_WINDOW(window_), x / scale, y / scale); // the desktop places a separate window
    gtk_window_resize(GTK_WINDOW(window_), std::max(1, width / scale), std::max(1, height / scale));
    gtk_widget_show_all(window_);
}

// WebKit, the library that shows the page, calls this function before it loads anything. The game decides which addresses the
// page may open. So this function sends the address to the game, and WebKit waits. When the game has answered, answerQuestion()
// is called. Returns true, which tells WebKit not to decide itself.
bool Page::askGameAboutAddress(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type) {
    // If the game has already allowed the address, WebKit now asks what to do with the server's response. Show it if possible.
    // Otherwise, it would be a download, which is not allowed.
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) {
        if (webkit_response_policy_decision_is_mime_type_supported(WEBKIT_RESPONSE_POLICY_DECISION(decision)))
            webkit_policy_decision_use(decision);
        else
            webkit_policy_decision_ignore(decision);
        return true;
    }

    // Get the address that the page wants to open.
    WebKitNavigationAction* const action =
        webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    const char* const url = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));

    // If the page wants to open a new window, remember the address. If the game allows it, the address is loaded in this window,
    // because there is only one.
    const bool opensNewWindow = type == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION;
    const std::string newWindowAddress = opensNewWindow ? url : "";

    // Send the question to the game. The game repeats the question's number in its answer.
    const int questionNumber = ++lastQuestionNumber_;
    unansweredQuestions_[questionNumber] = {g_object_ref(decision), newWindowAddress}; // g_object_ref() keeps `decision` alive
    sendToGame("ask", questionNumber, url);
    return true; // tells WebKit to wait for the decision
}

// Called when the game has decided whether the page may open an address. WebKit, the library that shows the page, waits for this
// decision. `number` is the number of the question that askGameAboutAddress() has sent to the game.
void Page::answerQuestion(int number, bool allowed) {
    // Find the question.
    const auto found = unansweredQuestions_.find(number);
    if (found == unansweredQuestions_.end()) return;
    const QuestionToGame question = found->second;

    // Tell WebKit to load the address or to ignore it. WebKit must never open a new window, because there is only one window.
    const bool opensNewWindow = !question.newWindowAddress.empty();
    if (allowed && !opensNewWindow)
        webkit_policy_decision_use(question.decision);
    else
        webkit_policy_decision_ignore(question.decision);

    // Forget the question.
    unansweredQuestions_.erase(found);
    g_object_unref(question.decision);

    // If the page wanted to open a new window, load the address in this window instead.
    if (allowed && opensNewWindow) webkit_web_view_load_uri(view_, question.newWindowAddress.c_str());
}

void Page::sendAddressToGame() {
    const char* const url = webkit_web_view_get_uri(view_);
    if (!url || lastSentAddress_ == url) return;
    lastSentAddress_ = url;
    sendToGame("at", webkit_web_view_can_go_back(view_), url);
}

// Executes a command of the game, such as "load URL". The comment at the top of this file explains all commands.
void Page::executeCommand(const std::string& line) {
    // Read the name of the command.
    std::istringstream words(line);
    std::string what, rest;
    words >> what >> std::ws;

    // The command "place" opens the window. Ignore all other commands until then.
    if (what == "place") return executePlaceCommand(words);
    if (!view_) return;

    // Execute the command. `rest` contains the text after its name.
    std::getline(words, rest);
    if (what == "load") webkit_web_view_load_uri(view_, rest.c_str());
    if (what == "stop") webkit_web_view_stop_loading(view_);
    if (what == "back") webkit_web_view_go_back(view_);
    if (what == "allow" || what == "refuse") answerQuestion(std::atoi(rest.c_str()), what == "allow");
}

// Called when the game has sent commands or has closed the connection. Each line is a command. `page` is a pointer to the object
// that executes the commands.
gboolean readCommands(int, GIOCondition, void* page) {
    static std::string received; // may end with an incomplete line, whose rest comes later

    // Read what the game has sent.
    char bytes[4096];
    const ssize_t size = read(socketToGame, bytes, sizeof bytes);
    if (size <= 0) std::_Exit(0); // the game has ended or has closed the page
    received.append(bytes, std::size_t(size));

    // Execute all complete lines, and remove them from `received`.
    for (std::size_t end = received.find('\n'); end != received.npos; end = received.find('\n')) {
        static_cast<Page*>(page)->executeCommand(received.substr(0, end));
        received.erase(0, end + 1);
    }
    return G_SOURCE_CONTINUE; // call this function again when the game sends more
}

} // namespace

// The game starts this program to show a web page. They send each other messages through a channel, which the game has opened.
int main() {
    // Do not let child processes inherit the channel. If this call fails, there is no channel, so the game has not started this
    // program.
    if (fcntl(socketToGame, F_SETFD, FD_CLOEXEC) != 0) {
        g_printerr("Do not start this program yourself. The game starts it to show a web page.\n");
        return 2;
    }

    // Whenever the game sends something or closes the channel, call readCommands(). This function also ends the program when the
    // game has closed the channel, because g_main_loop_run() never returns.
    Page page;
    g_unix_fd_add(socketToGame, GIOCondition(G_IO_IN | G_IO_HUP), readCommands, &page);
    g_main_loop_run(g_main_loop_new(nullptr, false));
}
