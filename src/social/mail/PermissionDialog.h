#pragma once

#include "toolkit/windows/Dialog.h"

#include <array>

namespace hollyfen {

// Says what a permission on Facebook is good for, and asks for it. The answer closes it.
class PermissionDialog : public Dialog {
protected:
    struct Wording {
        const char* permission;
        const char* reportedAs;             // to the game server
        const char *title, *request;        // keys of texts
        std::array<const char*, 3> reasons; // the same
    };
    virtual Wording wording() const = 0;

    std::string parseUIClass() const override { return "PermissionDialog"; }
    void fill() override;

private:
    void onAccept();
    void onAnswer();

    bool asking_ = false;
};

} // namespace hollyfen
