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
    dialog.here_ = Connection::load();
    dialog.compare();
    dialog.selectMaxDevice(dialog.copies_[0].level, dialog.copies_[1].level);
    Connection::GLOBAL_DISPATCHER().on(BodyEvent::SAVE_PROGRESS, &dialog, &SyncDialog::compare);
    dialog.show();
}

// Shows the level, the boosters and the gold of the save on this device and of the server's save.
void SyncDialog::compare() {
    if (settled_) return;
    const rt::Value there = rewriteFromServer["save"];
    // The player chooses between the save on this device and the server's save. Add this device's latest changes, such as bought
    // gold, to the server's save too. The player then keeps the gold, whichever save they choose.
    if (compared_) compared_.reconcile(there, here_);
    compared_ = KnownSave(here_);
    const auto level = [](const rt::Value& save) { return save["user"]["level"].integer(); };
    const auto boosters = [](const rt::Value& save) { return Connection::countBoosters(save["user_boosters"]); };
    const auto gold = [](const rt::Value& save) { return save["user"]["coins"].integer(); };
    initDeviceInfo1(level(here_), boosters(here_), gold(here_), MobileNetworkingManager::device_is_tablet);
    initDeviceInfo2(level(there), boosters(there), gold(there), rewriteFromServer["device_is_tablet"].text());
    if (currentState() != CREATED) showCopies();
}

void SyncDialog::dropConflict() {
    rewriteFromServer = {};
    if (hasInstance()) existing()->destruct();
}

void SyncDialog::show() {
    isSync = true;
    Dialog::show();
}

void SyncDialog::hide() {
    if (settled_) Dialog::hide();
}

void SyncDialog::destruct() {
    isSync = false;
    SingleDialog::destruct();
}

Container& SyncDialog::card(std::size_t index) const { return getChild<Container>(index == 0 ? "device1" : "device2"); }

void SyncDialog::fill() {
    setTextOf("header", LangManager::get("sync_title"));
    setTextOf("desc_text", LangManager::get("sync_desc"));
    onPress("btnSelect", LangManager::get("sync_select"), [this] { onSelect(); });
    for (std::size_t i = 0; i < copies_.size(); ++i) card(i).on(Button::TRIGGERED, this, [this, i] { select(i); });
    showCopies();
    select(selected_);
}

void SyncDialog::showCopies() {
    for (std::size_t i = 0; i < copies_.size(); ++i) {
        const Copy& copy = copies_[i];
        Container& shown = card(i);
        shown.setTextOf("title", i == 0 ? LangManager::get("sync_this_device") : LangManager::get("sync_other_device"));
        shown.setTextOf("level", LangManager::getText("sync_level", copy.level));
        shown.setTextOf("boosters", std::to_string(copy.boosters));
        shown.setTextOf("gold", std::to_string(copy.gold));
        shown.getChild("tablet").setVisible(copy.tablet);
        shown.getChild("phone").setVisible(!copy.tablet);
    }
}

void SyncDialog::select(std::size_t index) {
    selected_ = index;
    for (std::size_t i = 0; i < copies_.size(); ++i)
        for (const char* const mark : {"glow", "tick"}) card(i).getChild(mark).setVisible(i == index);
}

void SyncDialog::onSelect() {
    if (std::exchange(settled_, true)) return;
    rewriteFromServer = {};
    hide();
    const Connection::SaveTransaction together;
    if (const auto action = selected_ == 0 ? onDevice1Callback : onDevice2Callback) action();
    SharedManager::setSetting(SharedManager::KEY_COOKIES, SharedManager::HAS_SYNCHRONIZED, true);
    Connection::SaveTransaction::write();
}

} // namespace hollyfen
