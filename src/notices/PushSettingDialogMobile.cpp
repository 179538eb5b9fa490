#include "notices/PushSettingDialogMobile.h"

#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "server/Connection.h"
#include "toolkit/buttons/CheckBoxRow.h"

namespace hollyfen {
namespace {

constexpr std::string_view notificationKinds[] = {"lives", "wheel", "quests", "purchases", "all"};
constexpr double disabledRowAlpha = 0.45;

// Returns the key under which the setting of a row is stored, for example "checkBox_2". The setting is true if the row's
// notifications are switched off. CorvidCoreMobile reads these settings, and counts the rows in the same way.
std::string settingKey(std::size_t row) { return "checkBox_" + std::to_string(row); }

} // namespace

// Called when the window with the notification settings is created. Reads which notifications are switched on. The window has one
// row for each kind of notification.
void PushSettingDialogMobile::onCreated() {
    SingletonDialog::onCreated();
    for (const std::string_view kind : notificationKinds) {
        // While the game has no quests, there is no row for them. The rows below then have smaller numbers.
        if (kind == "quests" && !Connection::IS_QUESTS_ENABLE) continue;

        // Each setting is stored under the number of its row.
        const std::size_t row = notificationSwitches_.size();
        const bool isSwitchedOff = SharedManager::getSetting(SharedManager::KEY_PUSH, settingKey(row)).boolean();
        notificationSwitches_.push_back({.kind = std::string(kind), .isOn = !isSwitchedOff});
    }
}

// Fills the window in which the player switches the notifications on and off. There is one row for each kind of notification.
void PushSettingDialogMobile::fillLayout() {
    setTextOf("header", LangManager::get("push_title"));
    setTextOf("desc_text", LangManager::get("push_desc"));
    onPress("btnOk", LangManager::get("button_ok"), [this] { hide(); }); // hide() also stores the settings

    // Distribute the rows evenly over the free space of the window.
    const rt::Rect room = getChild("rows").bounds();
    const double step = room.height / double(notificationSwitches_.size());
    for (std::size_t i = 0; i < notificationSwitches_.size(); ++i) {
        // Add the row, and centre it in its part of the space.
        const std::string& kind = notificationSwitches_[i].kind;
        const auto row = add(rt::make<CheckBoxRow>("PushSettingRow"));
        row->setName(kind);
        children[kind] = row; // lets onPress() and getChild() find the row by its name
        row->setPosition(room.x, room.y + step * double(i) + (step - row->height()) / 2);

        // The layout of a row contains the icons of all kinds. Show only the icon of this kind.
        for (const std::string_view picture : notificationKinds)
            row->getChild("icon_" + std::string(picture)).setVisible(picture == kind);

        // A tap on the row switches its notifications on or off.
        onPress(kind, LangManager::get("push_" + kind), [this, i] {
            notificationSwitches_[i].isOn = !notificationSwitches_[i].isOn;
            updateNotificationSwitches();
        });
    }
    updateNotificationSwitches(); // shows which notifications are on
}

// Shows which notifications are on. Called when the window opens, and when the player taps a row.
void PushSettingDialogMobile::updateNotificationSwitches() {
    const NotificationSwitch& switchForAll = notificationSwitches_.back(); // the last row switches all notifications off together
    for (const NotificationSwitch& each : notificationSwitches_) {
        // If all notifications are switched off together, the other rows have no effect. So they are pale.
        const bool hasEffect = switchForAll.isOn || &each == &switchForAll;
        auto& row = getChild<CheckBoxRow>(each.kind);
        row.setTicked(each.isOn);
        row.setAlpha(hasEffect ? 1 : disabledRowAlpha);
    }
}

void PushSettingDialogMobile::hide() {
    for (std::size_t i = 0; i < notificationSwitches_.size(); ++i)
        SharedManager::setSetting(SharedManager::KEY_PUSH, settingKey(i), !notificationSwitches_[i].isOn);
    SharedManager::flushData();
    SingletonDialog::hide();
}

} // namespace hollyfen
