#include "runtime/app/RunningGameSocket.h"

#include "runtime/data/Log.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <fmt/format.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace rt {
namespace {

constexpr const char* socketFileName = "doorbell";
constexpr std::size_t maxMessageSize = 64 * 1024;
// A new process waits up to 5 seconds for an answer, because the running process cannot answer while it loads a screen.
constexpr timeval timeout{5, 0};

void closeIfOpen(int& descriptor) {
    if (descriptor >= 0) ::close(descriptor);
    descriptor = -1;
}

// The socket file in the player's folder. Two processes of the game use this file to find each other.
class SocketFile {
public:
    // The path of a socket file must be shorter than 108 bytes, but the folder's path may be longer. So open the folder. Linux
    // then offers a short path to the same folder: "/proc/self/fd/NUMBER".
    explicit SocketFile(const std::string& folder) : folderDescriptor_(::open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {
        fmt::format_to_n(address_.sun_path, sizeof address_.sun_path - 1, "/proc/self/fd/{}/{}", folderDescriptor_,
                         socketFileName);
    }
    SocketFile(const SocketFile&) = delete;
    SocketFile& operator=(const SocketFile&) = delete;
    ~SocketFile() { closeIfOpen(folderDescriptor_); }

    // These functions return false if they fail. `errno` is the error of the last system call that has failed.
    bool listen(int socket) const { // creates the file
        return areFolderAndSocketOpen(socket) && ::bind(socket, address(), sizeof address_) == 0 &&
               ::listen(socket, SOMAXCONN) == 0;
    }
    bool connect(int socket) const {
        return areFolderAndSocketOpen(socket) && ::connect(socket, address(), sizeof address_) == 0;
    }

private:
    // Returns false if the folder could not be opened or the socket could not be created.
    bool areFolderAndSocketOpen(int socket) const { return folderDescriptor_ >= 0 && socket >= 0; }
    const sockaddr* address() const { return reinterpret_cast<const sockaddr*>(&address_); }

    int folderDescriptor_;
    sockaddr_un address_{.sun_family = AF_UNIX, .sun_path = {}};
};

bool connectToRunningGame(int socket, const std::string& folder) { return SocketFile(folder).connect(socket); }

// SOCK_SEQPACKET delivers each message as a whole.
int newSocket(int additionalFlags = 0) { return ::socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | additionalFlags, 0); }

// Joins the command-line arguments into one message for the running game. Each argument ends with a null byte. Another null byte
// ends the message. For example, the arguments "a" and "bc" become "a\0bc\0\0".
std::string packArguments(const RunningGameSocket::Arguments& arguments) {
    std::string message;
    for (const std::string& argument : arguments) message.append(argument.c_str(), argument.size() + 1); // + 1: the null byte
    return message + '\0';
}

// Reads the command-line arguments from the message of another process. Each argument ends with a null byte. An empty argument
// marks the end of the list.
RunningGameSocket::Arguments unpackArguments(std::string_view message) {
    RunningGameSocket::Arguments arguments;
    for (;;) {
        const std::size_t length = message.find('\0');
        if (length == 0 || length == message.npos) return arguments; // this was the last argument
        arguments.emplace_back(message.substr(0, length));
        message.remove_prefix(length + 1); // also removes the null byte
    }
}

} // namespace

// Called by the process that runs the game. Creates a socket file in the player's folder. If the player starts the game again,
// the new process sends its command-line arguments through this file.
RunningGameSocket::RunningGameSocket(const std::string& folder)
    : socketPath_(folder + "/" + socketFileName), listeningSocket_(newSocket(SOCK_NONBLOCK)) {
    ::unlink(socketPath_.c_str()); // a process that was killed may have left its socket file
    if (SocketFile(folder).listen(listeningSocket_)) return;
    log::warn("A second start of the game cannot contact this process: {}", std::strerror(errno));
    closeIfOpen(listeningSocket_);
}

RunningGameSocket::~RunningGameSocket() {
    closeIfOpen(callerSocket_);
    closeIfOpen(listeningSocket_);
    ::unlink(socketPath_.c_str());
}

// Called in every game step. If the player starts the game again while it is running, the new process sends its command-line
// arguments to this process. This process answers with "!", and the new process ends. Returns the arguments, or nothing if there
// is no new process. Does not wait.
std::optional<RunningGameSocket::Arguments> RunningGameSocket::receiveArguments() {
    if (listeningSocket_ < 0) return {}; // the socket could not be created

    // Check whether a new process has connected. A process from an earlier call may still be connected.
    if (callerSocket_ < 0) callerSocket_ = ::accept4(listeningSocket_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (callerSocket_ < 0) return {};

    // Read the arguments. If they have not arrived yet, keep the connection and try again in the next game step.
    std::string message(maxMessageSize, '\0');
    const ssize_t length = ::recv(callerSocket_, message.data(), message.size(), 0);
    if (length < 0 && errno == EAGAIN) return {};

    // Send the answer. If this fails, the new process no longer waits for the answer. Then ignore its arguments.
    const bool isConfirmed = length > 0 && ::send(callerSocket_, "!", 1, MSG_NOSIGNAL) == 1;
    closeIfOpen(callerSocket_);
    if (!isConfirmed) return {};
    return unpackArguments(std::string_view(message).substr(0, std::size_t(length)));
}

// Called when the program starts. If the game is already running, sends the command-line arguments of this new process to the
// running process. Returns true if the running process has received them. `folder` is the player's folder, which contains the
// socket file of the running process.
bool RunningGameSocket::sendArguments(const std::string& folder, const Arguments& arguments) {
    int socket = newSocket();
    const std::string message = packArguments(arguments);

    // Connect, set the timeout for the answer, send the arguments, and wait for the answer. The answer is a single character. If
    // one of these steps fails, the following steps are skipped.
    char confirmation = 0;
    const bool isConfirmed = connectToRunningGame(socket, folder) &&
                             ::setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &timeout, sizeof timeout) == 0 &&
                             ::send(socket, message.data(), message.size(), MSG_NOSIGNAL) == ssize_t(message.size()) &&
                             ::recv(socket, &confirmation, 1, 0) == 1;
    closeIfOpen(socket);
    return isConfirmed;
}

} // namespace rt
