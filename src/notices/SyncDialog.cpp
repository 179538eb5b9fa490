#include "notices/SyncDialog.h"

#include "base/BodyEvent.h"
#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "server/Connection.h"
#include "server/MobileNetworkingManager.h"
#include "toolkit/buttons/Button.h"

namespace hollyfen {
namespace {

int levelOf(const rt::Value& save) { return save["user"]["level"].integer(); }

} // namespace

// The player's progress is stored in a save on this device, and in a save on the server. If the two saves differ, opens the
// window in which the player chooses one of them. Called when the server has sent its save, and when the player goes to the map.
void SyncDialog::checkRewriteFromServer() {
    // `rewriteFromServer` contains the server's save. It is empty if the player does not need to choose.
    if (!rewriteFromServer.exists() || hasInstance()) return;

    // Create the window, and let it show the level, the boosters and the gold of both saves.
    SyncDialog& dialog = getInstance();
    dialog.localSave_ = Connection::load(); // the save on this device
    dialog.onLocalSaveChanged();

    // Suggest the save with the higher level.
    const int localLevel = levelOf(dialog.localSave_), serverLevel = levelOf(rewriteFromServer["save"]);
    dialog.selectMaxDevice(localLevel, serverLevel);

    // While the window is open, update it whenever the save on this device changes.
    Connection::GLOBAL_DISPATCHER().on(BodyEvent::SAVE_PROGRESS, &dialog, &SyncDialog::onLocalSaveChanged);
    dialog.show();
}

// Called when the window is created, and whenever the save on this device has changed.
void SyncDialog::onLocalSaveChanged() {
    if (hasChosen_) return;
    copyNewChangesToServerSave();
    showSaves();
}

// The player must choose between two saves: the save on this device and the server's save. A save is the player's stored
// progress. Shows the level, the boosters and the gold of both saves. Called when the window is created, and whenever the save on
// this device has changed.
void SyncDialog::showSaves() {
    const rt::Value serverSave = rewriteFromServer["save"];
    const auto boosters = [](const rt::Value& save) { return Connection::countBoosters(save["user_boosters"]); };
    const auto gold = [](const rt::Value& save) { return save["user"]["coins"].integer(); };

    // Store what the window will show. "1" stands for the save on this device, and "2" for the server's save.
    initDeviceInfo1(levelOf(localSave_), boosters(localSave_), gold(localSave_), MobileNetworkingManager::device_is_tablet);
    initDeviceInfo2(levelOf(serverSave), boosters(serverSave), gold(serverSave), rewriteFromServer["device_is_tablet"].text());

    // If the window is already open, update it now. A new window shows the data when it opens.
    const bool isNewWindow = currentState() == CREATED;
    if (!isNewWindow) showDeviceInfos();
}

// Finds what has changed in the save on this device since the last call, and makes the same changes in the server's save. If the
// player buys gold while the window is open, they keep the gold, whichever save they choose.
void SyncDialog::copyNewChangesToServerSave() {
    const bool isFirstCall = !lastLocalSave_;
    rt::Value serverSave = rewriteFromServer["save"]; // not a copy, so all changes are made in `rewriteFromServer`
    if (!isFirstCall) lastLocalSave_.addLocalChangesTo(serverSave, localSave_);
    lastLocalSave_ = SaveSnapshot(localSave_);
}

void SyncDialog::closeWithoutChoice() {
    rewriteFromServer = {};
    if (hasInstance()) existingInstance()->destruct();
}

void SyncDialog::show() {
    isSync = true;
    Dialog::show();
}

void SyncDialog::hide() {
    if (hasChosen_) Dialog::hide(); // the player cannot close this window without a choice
}

void SyncDialog::destruct() {
    isSync = false;
    SingletonDialog::destruct();
}

Container& SyncDialog::deviceCard(std::size_t index) const { return getChild<Container>(index == 0 ? "device1" : "device2"); }

// Fills the window in which the player chooses between the save on this device and the server's save. The window shows a card for
// each of them.
void SyncDialog::fillLayout() {
    setTextOf("header", LangManager::get("sync_title"));
    setTextOf("desc_text", LangManager::get("sync_desc"));
    onPress("btnSelect", LangManager::get("sync_select"), [this] { confirmSelection(); });

    // A tap on a card only marks this save. The button above confirms the choice.
    for (std::size_t i = 0; i < deviceInfos_.size(); ++i)
        deviceCard(i).on(Button::TRIGGERED, this, [this, i] { selectDevice(i); });

    // Show the data of both saves, and mark the suggested save.
    showDeviceInfos();
    selectDevice(selectedIndex_);
}

// Shows the level, the boosters and the gold of both saves, between which the player must choose. The first card is for the save
// on this device, and the second card for the server's save.
void SyncDialog::showDeviceInfos() {
    for (std::size_t i = 0; i < deviceInfos_.size(); ++i) {
        const DeviceInfo& info = deviceInfos_[i];
        Container& card = deviceCard(i);
        card.setTextOf("title", i == 0 ? LangManager::get("sync_this_device") : LangManager::get("sync_other_device"));
        card.setTextOf("level", LangManager::getText("sync_level", info.level));
        card.setTextOf("boosters", std::to_string(info.boosters));
        card.setTextOf("gold", std::to_string(info.gold));

        // Show a picture of the device: a tablet or a phone.
        card.getChild("tablet").setVisible(info.isTablet);
        card.getChild("phone").setVisible(!info.isTablet);
    }
}

void SyncDialog::selectDevice(std::size_t index) {
    selectedIndex_ = index;
    for (std::size_t i = 0; i < deviceInfos_.size(); ++i)
        for (const char* const mark : {"glow", "tick"}) deviceCard(i).getChild(mark).setVisible(i == index);
}

// Called when the player confirms which save to keep: the save on this device ("device 1") or the server's save ("device 2").
void SyncDialog::confirmSelection() {
    if (hasChosen_) return;
    hasChosen_ = true;      // allows the window to close
    rewriteFromServer = {}; // otherwise, checkRewriteFromServer() would open this window again
    hide();

    // Use the chosen save. The code that has requested this window has set these two functions.
    const bool keepsOwnSave = selectedIndex_ == 0;
    const auto useChosenSave = keepsOwnSave ? onDevice1Callback : onDevice2Callback;
    const Connection::SaveTransaction transaction; // all following changes are written to disk at the end of this function
    if (useChosenSave) useChosenSave();

    // Remember that the player has chosen.
    SharedManager::setSetting(SharedManager::KEY_COOKIES, SharedManager::HAS_SYNCHRONIZED, true);
    transaction.write(); // makes `transaction` write the setting at the end of this function
}

} // namespace hollyfen
