#pragma once

#include "server/KnownSave.h"
#include "toolkit/windows/SingleDialog.h"

#include <array>

namespace hollyfen {

// Lets the player choose between the save on this device and the save on the server. It stays open until the player has chosen.
class SyncDialog : public SingleDialog<SyncDialog> {
public:
    static inline bool isSync = false; // true from `show` until the window has closed
    // The server's record with `save` and `device_is_tablet`; absent once the player has chosen.
    static inline rt::Value rewriteFromServer;
    static inline std::function<void()> onDevice1Callback, onDevice2Callback; // 1: keep this device's save, 2: take the server's
    static void checkRewriteFromServer();
    static void dropConflict(); // called when the account changes

    void initDeviceInfo1(int level, int boosters, int gold, const std::string& tablet) {
        copies_[0] = {level, boosters, gold, tablet == "1"};
    }
    void initDeviceInfo2(int level, int boosters, int gold, const std::string& tablet) {
        copies_[1] = {level, boosters, gold, tablet == "1"};
    }
    void selectMaxDevice(int level1, int level2) { selected_ = level1 > level2 ? 0 : 1; }

    void show() override;
    void hide() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "SyncDialog"; }
    void fill() override;
    void onCloseTriggeredHandler() override {}

private:
    struct Copy {
        int level = 0, boosters = 0, gold = 0;
        bool tablet = false;
    };
    Container& card(std::size_t index) const;
    void compare();
    void showCopies();
    void select(std::size_t index);
    void onSelect();

    std::array<Copy, 2> copies_;
    rt::Value here_; // this device's current save
    KnownSave compared_;
    std::size_t selected_ = 1;
    bool settled_ = false;
};

} // namespace hollyfen
