#include "notices/SyncDialog.h"

#include "base/BodyEvent.h"
#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {

void SyncDialog::checkRewriteFromServer() {
    if (!rewriteFromServer.exists() || hasInstance()) return;
    SyncDialog& dialog = getInstance();
    dialog.localSave_ = Connection::load();
    dialog.compareSaves();
    dialog.selectMaxDevice(dialog.deviceInfos_[0].level, dialog.deviceInfos_[1].level);
    Connection::GLOBAL_DISPATCHER().on(BodyEvent::SAVE_PROGRESS, &dialog, &SyncDialog::compareSaves);
    dialog.show();
}

// Shows the level, the boosters and the gold of the save on this device and of the server's save.
void SyncDialog::compareSaves() {
    if (hasChosen_) return;
    const rt::Value there = rewriteFromServer["save"];
    // The player chooses between the save on this device and the server's save. Add this device's latest changes, such as bought
    // gold, to the server's save too. The player then keeps the gold, whichever save they choose.
    if (comparedSave_) comparedSave_.addLocalChangesTo(there, localSave_);
    comparedSave_ = KnownServerData(localSave_);
    const auto level = [](const rt::Value& save) { return save["user"]["level"].integer(); };
    const auto boosters = [](const rt::Value& save) { return Connection::countBoosters(save["user_boosters"]); };
    const auto gold = [](const rt::Value& save) { return save["user"]["coins"].integer(); };
    initDeviceInfo1(level(localSave_), boosters(localSave_), gold(localSave_), MobileNetworkingManager::device_is_tablet);
    initDeviceInfo2(level(there), boosters(there), gold(there), rewriteFromServer["device_is_tablet"].text());
    if (currentState() != CREATED) showDeviceInfos();
}

void SyncDialog::discardSaveConflict() {
    rewriteFromServer = {};
    if (hasInstance()) existingInstance()->destruct();
}

void SyncDialog::show() {
    isSync = true;
    Dialog::show();
}

void SyncDialog::hide() {
    if (hasChosen_) Dialog::hide();
}

void SyncDialog::destruct() {
    isSync = false;
    SingleDialog::destruct();
}

Container& SyncDialog::deviceCard(std::size_t index) const { return getChild<Container>(index == 0 ? "device1" : "device2"); }

void SyncDialog::fillLayout() {
    setTextOf("header", LangManager::get("sync_title"));
    setTextOf("desc_text", LangManager::get("sync_desc"));
    onPress("btnSelect", LangManager::get("sync_select"), [this] { confirmSelection(); });
    for (std::size_t i = 0; i < deviceInfos_.size(); ++i)
        deviceCard(i).on(Button::TRIGGERED, this, [this, i] { selectDevice(i); });
    showDeviceInfos();
    selectDevice(selectedIndex_);
}

void SyncDialog::showDeviceInfos() {
    for (std::size_t i = 0; i < deviceInfos_.size(); ++i) {
        const DeviceInfo& copy = deviceInfos_[i];
        Container& shown = deviceCard(i);
        shown.setTextOf("title", i == 0 ? LangManager::get("sync_this_device") : LangManager::get("sync_other_device"));
        shown.setTextOf("level", LangManager::getText("sync_level", copy.level));
        shown.setTextOf("boosters", std::to_string(copy.boosters));
        shown.setTextOf("gold", std::to_string(copy.gold));
        shown.getChild("tablet").setVisible(copy.isTablet);
        shown.getChild("phone").setVisible(!copy.isTablet);
    }
}

void SyncDialog::selectDevice(std::size_t index) {
    selectedIndex_ = index;
    for (std::size_t i = 0; i < deviceInfos_.size(); ++i)
        for (const char* const mark : {"glow", "tick"}) deviceCard(i).getChild(mark).setVisible(i == index);
}

void SyncDialog::confirmSelection() {
    if (std::exchange(hasChosen_, true)) return;
    rewriteFromServer = {};
    hide();
    const Connection::SaveTransaction together;
    if (const auto action = selectedIndex_ == 0 ? onDevice1Callback : onDevice2Callback) action();
    SharedManager::setSetting(SharedManager::KEY_COOKIES, SharedManager::HAS_SYNCHRONIZED, true);
    Connection::SaveTransaction::write();
}

} // namespace hollyfen
