#include "runtime/app/InstanceSocket.h"

#include "runtime/data/Log.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <fmt/format.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>
#include <utility>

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

// Calls `bindOrConnect`, which is bind() or connect(), for the socket file in `folder`. Returns false and sets `errno` if the
// call fails.
template <class Call>
bool callForSocketFile(Call bindOrConnect, int socket, const std::string& folder) {
    int folderDescriptor = ::open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
    if (folderDescriptor < 0) return false;
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    // Use the descriptor's number instead of the folder's path, because a socket's path is limited to 107 bytes.
    fmt::format_to_n(address.sun_path, sizeof address.sun_path - 1, "/proc/self/fd/{}/{}", folderDescriptor, socketFileName);
    const bool succeeded = socket >= 0 && bindOrConnect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    const int callError = errno; // closing the folder may change `errno`
    closeIfOpen(folderDescriptor);
    errno = callError;
    return succeeded;
}

bool connectToRunningGame(int socket, const std::string& folder) { return callForSocketFile(::connect, socket, folder); }

// SOCK_SEQPACKET delivers each message as a whole.
int newSocket(int additionalFlags = 0) { return ::socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | additionalFlags, 0); }

// Joins the arguments into one message. Each argument ends with a null byte. An empty argument marks the end of the list.
std::string packArguments(const InstanceSocket::Arguments& arguments) {
    std::string message;
    for (const std::string& argument : arguments) message.append(argument.c_str(), argument.size() + 1);
    return message + '\0';
}

// Reads the command-line arguments from the message of another process. Each argument ends with a null byte. An empty argument
// marks the end of the list.
InstanceSocket::Arguments unpackArguments(std::string_view message) {
    InstanceSocket::Arguments arguments;
    for (;;) {
        const std::size_t length = message.find('\0');
        if (length == 0 || length == message.npos) return arguments; // this was the last argument
        arguments.emplace_back(message.substr(0, length));
        message.remove_prefix(length + 1); // also removes the null byte
    }
}

} // namespace

InstanceSocket::InstanceSocket(const std::string& folder)
    : socketPath_(folder + "/" + socketFileName), listeningSocket_(newSocket(SOCK_NONBLOCK)) {
    ::unlink(socketPath_.c_str()); // a process that was killed may have left its socket file
    if (callForSocketFile(::bind, listeningSocket_, folder) && ::listen(listeningSocket_, SOMAXCONN) == 0) return;
    log::warn("A second start of the game cannot contact this process: {}", std::strerror(errno));
    closeIfOpen(listeningSocket_);
}

InstanceSocket::~InstanceSocket() {
    closeIfOpen(callerSocket_);
    closeIfOpen(listeningSocket_);
    ::unlink(socketPath_.c_str());
}

std::optional<InstanceSocket::Arguments> InstanceSocket::receiveArguments() {
    if (listeningSocket_ < 0) return {};
    if (callerSocket_ < 0) callerSocket_ = ::accept4(listeningSocket_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (callerSocket_ < 0) return {};
    std::string message(maxMessageSize, '\0');
    const ssize_t length = ::recv(callerSocket_, message.data(), message.size(), 0);
    if (length < 0 && errno == EAGAIN) return {}; // a new process is connected, but has not sent its arguments yet
    const bool isConfirmed = length > 0 && ::send(callerSocket_, "!", 1, MSG_NOSIGNAL) == 1;
    closeIfOpen(callerSocket_);
    if (!isConfirmed) return {}; // the new process has ended, or will report that this process does not respond
    return unpackArguments(std::string_view(message).substr(0, std::size_t(length)));
}

bool InstanceSocket::sendArguments(const std::string& folder, const Arguments& arguments) {
    int socket = newSocket();
    const std::string message = packArguments(arguments);
    char confirmation = 0;
    const bool isConfirmed = connectToRunningGame(socket, folder) &&
                             ::setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &timeout, sizeof timeout) == 0 &&
                             ::send(socket, message.data(), message.size(), MSG_NOSIGNAL) == ssize_t(message.size()) &&
                             ::recv(socket, &confirmation, 1, 0) == 1;
    closeIfOpen(socket);
    return isConfirmed;
}

} // namespace rt
