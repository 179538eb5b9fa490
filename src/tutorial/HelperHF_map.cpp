#include "tutorial/HelperHF.h"

#include "app/Display.h"
#include "app/Main.h"
#include "base/GameConstants.h"
#include "base/GuiEvent.h"
#include "base/SharedManager.h"
#include "base/lang/TextKey.h"
#include "base/sound/SoundManager.h"
#include "map/MainPanel.h"
#include "map/Map.h"
#include "quests/QuestManager.h"
#include "toolkit/buttons/Button.h"
#include "toolkit/windows/LevelLoadingPanel.h"
#include "tutorial/HelperPopup.h"

// This file contains the two lessons on the map. One lesson leads the player to the second level, and the other explains quests.
namespace hollyfen {

namespace {

constexpr const char *mapLessonKey = "tutorMap", *questLessonKey = "qst_";
constexpr int secondLevel = 2;

rt::Value storedSetting(const char* key) { return SharedManager::getSetting(SharedManager::KEY_COOKIES, key); }

void storeSetting(const char* key, bool value = true) {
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

// Starts a lesson on the map. Such a lesson has a single step, which highlights the object `item`. `hint` is the key of the text
// that the cook says.
void HelperHF::startLessonOnMap(const char* hint, HighlightedObject item, Overlay overlay, CookPosition cook) {
    omMap_ = true; // "on map"
    currentStep_ = numSteps_ = 1;
    stepCallbackOwner_ = std::make_unique<rt::CallbackOwner>(); // owns the timers and listeners of the step

    // If the player must press the highlighted object, disable the buttons of the map's panel until the lesson ends.
    const bool mustPressObject = item.isTouchable;
    if (mustPressObject && MainPanel::instance) MainPanel::instance->removeListenerFromBtn();

    // Show the step.
    currentHint_ = hint;
    hotItems_ = {std::move(item)};
    overlay_ = overlay;
    cookPosition_ = cook;
    show();
}

// Called in every game step while a lesson is visible on the map. Ends the lesson if it can no longer be shown.
void HelperHF::updateMapLesson() {
    // The lesson highlights a single button or icon. This object must still be on the screen.
    const bool isObjectOnScreen = areaOf(hotItems_.front()).has_value();
    if (!isObjectOnScreen) return endLesson();

    // If a window opens during the lesson about quests, continue the lesson when the window has closed.
    const bool isWindowOpening = MainPanel::instance && !MainPanel::instance->isTouchable(); // each new window disables the panel
    if (isQuestLesson() && isWindowOpening) postponeQuestLesson();
}

void HelperHF::placeCookOnMap(const std::vector<rt::Rect>& keepFree) {
    const rt::Point centre =
        cookPosition_ == CookPosition::OnMap ? HelperPopup::designToScreen(250, 245) : HelperPopup::designToScreen(200, 325);
    popup_->positionHelper({.centre = centre, .mirrored = true, .pose = HelperPopup::Pose::Winking}, keepFree);
}

bool HelperHF::isNeedShowMapTotor() { return !storedSetting(mapLessonKey).boolean(); } // "Totor" means "tutorial"

// Called when the player has won the first level and is back on the map. Shows them the map, and leads them to the second level.
void HelperHF::onMapShowHelper() {
    const bool isOnSecondLevel = buttonOfSecondLevel() != nullptr; // on other levels, buttonOfSecondLevel() returns null
    if (!isOnSecondLevel) return;

    // Remember on this device that the lesson was shown, so that it never appears again.
    constexpr bool wasShown = true;
    storeSetting(mapLessonKey, wasShown);

    // Let the big arrow point at the button of the second level.
    HelperHF& self = createNewHelper();
    self.startLessonOnMap("helper_map_2"_text, {.findObject = buttonOfSecondLevel, .hasBigArrow = true}, Overlay::RoundHoles,
                          CookPosition::OnMap);
    self.addListenerAfterTimeout(); // a tap anywhere on the screen ends the lesson...
    self.needStart2Level_ = true;   // ...and then opens the dialog of the second level
}

// The stored setting `questLessonKey` has three states:
// - missing: the player has not been on the first level with quests on this device
// - false: the lesson must be shown, even on a later level
// - true: the player has followed the lesson
bool HelperHF::needTutorQuest() {
    if (!CAN_SHOW_QUEST_HELPER) return false;
    const rt::Value wasLessonFollowed = storedSetting(questLessonKey);
    if (wasLessonFollowed.exists()) return !wasLessonFollowed.boolean();
    if (Main::player.level() != GameConstants::FIRST_LEVEL_WITH_QUESTS) return false;
    storeSetting(questLessonKey, false);
    return true;
}

// Quests are extra tasks, which appear as icons on the map. Called when the icon of the player's first quest has appeared. Starts
// the lesson about quests if the player still needs it.
void HelperHF::onQuestAppearHelper() {
    // The listener below belongs to the panel, so it ends when the player leaves the map.
    MainPanel* const panel = MainPanel::instance;
    if (!panel) return;
    rt::EventDispatcher& events = Display::GLOBAL_DISPATCHER();
    events.off(GuiEvent::UI_ON_HIDE_COMPLETE_DIALOG, panel); // removes the listener of the previous call

    // Do nothing if another lesson is visible, or if the player already knows quests.
    if (onScreen || !needTutorQuest()) return;

    // If a window covers the map, try again when a window has closed.
    if (Map::getInstance().isCoveredByWindow()) {
        events.on(GuiEvent::UI_ON_HIDE_COMPLETE_DIALOG, panel, [] { onQuestAppearHelper(); });
        return;
    }

    // Highlight the first quest icon. Because of `isTouchable`, the player can press this icon, but no button of the map's panel.
    const HighlightedObject questIcon{.findObject = firstQuestIcon, .isTouchable = true};
    if (firstQuestIcon())
        createNewHelper().startLessonOnMap("helper_quest"_text, questIcon, Overlay::RoundHoles, CookPosition::AtQuest);
}

// Ends the lesson about quests, so that a window can appear. When the window has closed, the lesson starts again.
void HelperHF::postponeQuestLesson() {
    endLesson();
    onQuestAppearHelper(); // waits until no window covers the map
}

void HelperHF::onStepEndedOnMap() {
    SoundManager::playSound(MSound::CLICK);
    if (isQuestLesson()) storeSetting(questLessonKey); // the player has followed this lesson
    const bool leadsToSecondLevel = std::exchange(needStart2Level_, false);
    if (leadsToSecondLevel && !LevelLoadingPanel::onScreen) Map::getInstance().showLevelInfo("2");
}

// The window of the player's first quest has appeared. Points at its "begin" button until the player presses this button.
void HelperHF::onQuestWindowAppearHelper(rt::DisplayObject& beginButton) {
    HelperHF& self = createNewHelper();
    const auto findButton = [button = rt::Weak<rt::DisplayObject>(&beginButton)] { return button.get(); };
    self.startLessonOnMap("helper_quest"_text, {.findObject = findButton, .isTouchable = true, .hasBigArrow = true},
                          Overlay::None, CookPosition::Hidden);
    letOtherWindowsAppear(); // this lesson only shows an arrow, so other windows do not have to wait for its end
    beginButton.on(Button::TRIGGERED, self.stepCallbackOwner_.get(), [] { animateHide(); });
}

} // namespace hollyfen
