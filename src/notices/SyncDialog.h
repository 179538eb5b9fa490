#pragma once

#include "server/PlayerDataOnServer.h"
#include "toolkit/windows/SingletonDialog.h"

#include <array>

namespace hollyfen {

// Lets the player choose between the save on this device and the save on the save server. Stays open until the player has chosen.
class SyncDialog : public SingletonDialog<SyncDialog> {
public:
    static inline bool isSync = false; // true from the call of show() until the window is destroyed
    // The save server's response: a record with `save` (the server's save) and `device_is_tablet`. Absent if the player does not
    // need to choose between two saves.
    static inline rt::Value rewriteFromServer;
    // One of these functions is called when the player has chosen:
    // - `onDevice1Callback` must keep this device's save
    // - `onDevice2Callback` must replace this device's save with the server's save
    static inline std::function<void()> onDevice1Callback, onDevice2Callback;
    static void checkRewriteFromServer(); // opens the window if the player must choose a save
    static void closeWithoutChoice();     // closes the window without a choice; called when the player logs in or out

    void initDeviceInfo1(int level, int boosters, int gold, const std::string& tablet) {
        deviceInfos_[0] = {level, boosters, gold, tablet == "1"};
    }
    void initDeviceInfo2(int level, int boosters, int gold, const std::string& tablet) {
        deviceInfos_[1] = {level, boosters, gold, tablet == "1"};
    }
    void selectMaxDevice(int level1, int level2) { selectedIndex_ = level1 > level2 ? 0 : 1; }

    void show() override;
    void hide() override;
    void destruct() override;

protected:
    std::string parseUIClass() const override { return "SyncDialog"; }
    void fillLayout() override;
    void onCloseTriggeredHandler() override {}

private:
    struct DeviceInfo {
        int level = 0, boosters = 0, gold = 0;
        bool isTablet = false;
    };
    Container& deviceCard(std::size_t index) const;
    void onLocalSaveChanged();
    void copyNewChangesToServerSave();
    void showSaves();
    void showDeviceInfos();
    void selectDevice(std::size_t index);
    void confirmSelection();

    std::array<DeviceInfo, 2> deviceInfos_;
    rt::Value localSave_;
    using SaveSnapshot = PlayerDataOnServer; // this class can also remember the state of the save on this device
    SaveSnapshot lastLocalSave_;             // the state of `localSave_` when onLocalSaveChanged() was last called
    std::size_t selectedIndex_ = 1;
    bool hasChosen_ = false;
};

} // namespace hollyfen
