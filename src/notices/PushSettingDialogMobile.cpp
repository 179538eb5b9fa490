#include "notices/PushSettingDialogMobile.h"

#include "base/SharedManager.h"
#include "base/lang/LangManager.h"
#include "server/Connection.h"
#include "toolkit/buttons/CheckRow.h"

namespace hollyfen {
namespace {

constexpr std::string_view notificationKinds[] = {"lives", "wheel", "quests", "purchases", "all"};
constexpr double disabledRowAlpha = 0.45;

// Returns the key under which the setting of a row is stored. The setting is true if the row's notifications are switched off.
// The key contains the number of the row, not its kind. So it is different if the row "quests" above is missing.
// CorvidCoreMobile, which reads these settings, counts the rows in the same way.
std::string settingKey(std::size_t row) { return "checkBox_" + std::to_string(row); }

} // namespace

void PushSettingDialogMobile::onCreated() {
    SingleDialog::onCreated();
    for (const std::string_view kind : notificationKinds) {
        if (kind == "quests" && !Connection::IS_QUESTS_ENABLE) continue; // the next kinds then move up, and get other keys
        const std::size_t row = switches_.size();
        const bool isSwitchedOff = SharedManager::getSetting(SharedManager::KEY_PUSH, settingKey(row)).boolean();
        switches_.push_back({.kind = std::string(kind), .isOn = !isSwitchedOff});
    }
}

void PushSettingDialogMobile::fillLayout() {
    setTextOf("header", LangManager::get("push_title"));
    setTextOf("desc_text", LangManager::get("push_desc"));
    onPress("btnOk", LangManager::get("button_ok"), [this] { hide(); });
    const rt::Rect room = getChild("rows").bounds();
    const double step = room.height / double(switches_.size());
    for (std::size_t i = 0; i < switches_.size(); ++i) {
        const std::string& kind = switches_[i].kind;
        const auto row = add(rt::make<CheckRow>("PushSettingRow"));
        row->setName(kind);
        children[kind] = row; // lets onPress() and getChild() find the row by its name
        row->setPosition(room.x, room.y + step * double(i) + (step - row->height()) / 2);
        for (const std::string_view picture : notificationKinds) // the layout of a row contains the icons of all kinds
            row->getChild("icon_" + std::string(picture)).setVisible(picture == kind);
        onPress(kind, LangManager::get("push_" + kind), [this, i] {
            switches_[i].isOn = !switches_[i].isOn;
            updateSwitchRows();
        });
    }
    updateSwitchRows();
}

// Shows which notifications are on. If all notifications are switched off together, the other rows are pale.
void PushSettingDialogMobile::updateSwitchRows() {
    const Switch& switchForAll = switches_.back();
    for (const Switch& each : switches_) {
        const bool hasEffect = switchForAll.isOn || &each == &switchForAll;
        auto& row = getChild<CheckRow>(each.kind);
        row.setTicked(each.isOn);
        row.setAlpha(hasEffect ? 1 : disabledRowAlpha);
    }
}

void PushSettingDialogMobile::hide() {
    for (std::size_t i = 0; i < switches_.size(); ++i)
        SharedManager::setSetting(SharedManager::KEY_PUSH, settingKey(i), !switches_[i].isOn);
    SharedManager::flushData();
    SingleDialog::hide();
}

} // namespace hollyfen
