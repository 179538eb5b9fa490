#pragma once

#include <csignal>
#include <cstdlib>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

// Starts Xvfb, an X server without a monitor, so that a test can open real windows. If Xvfb is not installed, the object converts
// to false.
class VirtualScreen {
public:
    explicit VirtualScreen(bool openGl = true) {
        int ends[2];
        if (pipe(ends) != 0) return;
        const std::string descriptor = std::to_string(ends[1]);
        if ((serverPid_ = fork()) == 0) {
            prctl(PR_SET_PDEATHSIG, SIGTERM);
            // Without -noreset, the X server resets whenever its last client disconnects, and refuses connections during the
            // reset.
            execlp("Xvfb", "Xvfb", "-displayfd", descriptor.c_str(), "-noreset", "-nolisten", "tcp",
                   openGl ? "+extension" : "-extension", "GLX", nullptr);
            _exit(1);
        }
        close(ends[1]);
        std::string number;
        for (char next; read(ends[0], &next, 1) == 1 && next != '\n';) number += next;
        close(ends[0]);
        unsetenv("WAYLAND_DISPLAY");
        setenv("DISPLAY", number.empty() ? "" : (":" + number).c_str(), 1);
    }
    ~VirtualScreen() {
        if (serverPid_ > 0 && kill(serverPid_, SIGTERM) == 0) waitpid(serverPid_, nullptr, 0);
    }

    explicit operator bool() const { return *getenv("DISPLAY"); }

private:
    pid_t serverPid_ = 0;
};
