#include "tutorial/HelperHF.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/GameConstants.h"
#include "base/GuiEvent.h"
#include "base/SharedManager.h"
#include "base/lang/TextKey.h"
#include "map/MainPanel.h"
#include "map/Map.h"
#include "quests/QuestManager.h"
#include "toolkit/buttons/Button.h"
#include "tutorial/HelperPopup.h"

// This file contains the two lessons on the map. One lesson leads the player to the second level, and the other explains quests.
namespace hollyfen {

namespace {

constexpr const char *mapCookie = "tutorMap", *questCookie = "qst_";
constexpr int secondLevel = 2;

rt::Value cookie(const char* key) { return SharedManager::getSetting(SharedManager::KEY_COOKIES, key); }

void setCookie(const char* key, bool value = true) {
    SharedManager::setSetting(SharedManager::KEY_COOKIES, key, value);
    SharedManager::flushData();
}

// Returns the map's button for the second level. Null: the player is on another level, for example after the server has sent
// newer progress.
rt::DisplayObject* buttonOfSecondLevel() {
    return Display::isMap() && Main::player.level() == secondLevel ? Map::getInstance().returnImageLevels(secondLevel) : nullptr;
}

rt::DisplayObject* firstQuestIcon() {
    if (!QuestManager::hasInstance()) return nullptr;
    const auto& icons = QuestManager::instance().questsList;
    return icons.empty() ? nullptr : icons.front().get();
}

} // namespace

void HelperHF::beginOnMap(const char* hint, HotItem item, Overlay overlay, Cook cook) {
    ofStep_ = std::make_unique<rt::Owner>();
    omMap_ = arrowIsDue_ = passesTouches_ = true;
    currentStep_ = numSteps_ = 1;
    currentHint_ = hint;
    if (item.active && MainPanel::instance) MainPanel::instance->removeListenerFromBtn();
    hotItems_ = {std::move(item)};
    overlay_ = overlay;
    cook_ = cook;
    show();
}

void HelperHF::positionOnMap(const std::vector<rt::Rect>& keepFree) {
    const rt::Point at = cook_ == Cook::OnMap ? HelperPopup::onDesign(250, 245) : HelperPopup::onDesign(200, 325);
    popup_->positionHelper({at, true, HelperPopup::Pose::Chef}, keepFree);
}

bool HelperHF::isNeedShowMapTotor() { return !cookie(mapCookie).boolean(); }

void HelperHF::onMapShowHelper() {
    if (!buttonOfSecondLevel()) return;
    setCookie(mapCookie);
    HelperHF& self = fresh();
    self.beginOnMap("helper_map_2"_text, {.find = buttonOfSecondLevel, .pointedAt = true}, Overlay::Circles, Cook::OnMap);
    self.addListenerAfterTimeout();
    self.needStart2Level_ = true;
}

// The stored setting `questCookie` has three states:
// - missing: the player has not been on the first level with quests on this device
// - false: the lesson must be shown, even on a later level
// - true: the player has followed the lesson
bool HelperHF::needTutorQuest() {
    if (!CAN_SHOW_QUEST_HELPER) return false;
    if (const rt::Value followed = cookie(questCookie); followed.exists()) return !followed.boolean();
    if (Main::player.level() != GameConstants::FIRST_LEVEL_WITH_QUESTS) return false;
    setCookie(questCookie, false);
    return true;
}

void HelperHF::onQuestAppearHelper() {
    // The listener below belongs to the panel, so it ends when the player leaves the map.
    MainPanel* const panel = MainPanel::instance;
    if (!panel) return;
    rt::Dispatcher& events = Display::GLOBAL_DISPATCHER();
    events.off(GuiEvent::UI_ON_HIDE_COMPLETE_DIALOG, panel);
    if (onScreen || !needTutorQuest()) return;
    if (Map::getInstance().isCovered())
        events.on(GuiEvent::UI_ON_HIDE_COMPLETE_DIALOG, panel, [] { onQuestAppearHelper(); });
    else if (firstQuestIcon())
        fresh().beginOnMap("helper_quest"_text, {.find = firstQuestIcon, .active = true}, Overlay::Circles, Cook::AtQuest);
}

void HelperHF::noteQuestFollowed() { setCookie(questCookie); }

void HelperHF::onQuestWindowAppearHelper(rt::DisplayObject& beginButton) {
    HelperHF& self = fresh();
    const auto find = [button = rt::Weak<rt::DisplayObject>(&beginButton)] { return button.get(); };
    self.beginOnMap("helper_quest"_text, {find, true, true}, Overlay::None, Cook::Away);
    // Other windows cannot appear while `onScreen` is true. Let them appear, although the tutorial's big arrow is visible.
    onScreen = false;
    beginButton.on(Button::TRIGGERED, self.ofStep_.get(), [] { animateHide(); });
}

} // namespace hollyfen
