#pragma once

#include "runtime/display/Sprite.h"
#include "tutorial/LessonStep.h"

#include <functional>
#include <optional>

namespace rt {
class TouchEvent;
}

namespace hollyfen {

class Game;
class HelperPopup;
class ShadowMask;

// The overlay that shows the tutorial's lessons. It covers the whole screen and darkens everything except the "hot items", such
// as pieces and buttons. Touches only pass through to active hot items. A cook explains each step.
// The overlay exists from the first step of a lesson to the end of the lesson, also between two steps. The display root owns it.
// The public functions are static, so that a query does not create an overlay. While an overlay exists, bosses do not act and the
// quit dialog does not open.
class HelperHF : public rt::Sprite {
public:
    static constexpr int QUEST_TUTORIAL_LEVEL = 3; // id of the quest that the tutorial explains

    static inline bool onScreen = false;                    // a step of a lesson is visible
    static inline bool onScreenSessionHelper = false;       // a lesson is running in a level, also between its steps
    static inline bool noNoGodPleasesNoNoooooClick = false; // the field ignores touches
    static inline bool seeHelperNow = false; // for debugging: every level shows its lesson, even if the player already knows it
    static inline bool CAN_SHOW_QUEST_HELPER = true;
    // True if the lesson about this booster was shown or is no longer needed.
    static inline bool pickInGameHintWasShown = false, locustInGameHintWasShown = false, catInGameHintWasShown = false,
                       plusOneInGameHintWasShown = false;
    // True if the player has moved this booster's cursor to a place that the lesson accepts.
    static inline bool pickIsInRightPosition = false, locustIsInRightPosition = false, catIsInRightPosition = false;

    // -- HelperHF.cpp: the overlay
    static bool hasInstance();
    static void animateHide(bool skipTutor = false);
    // Hides the current step. Ends the lesson after its last step or if `skip` is true.
    static void destroyHelper(bool skip = false);
    static void hideBigArrow(); // also lets all touches through the overlay, like hideCat()
    static void hideCat();
    static void onResize();
    static std::string localSOUser(); // name of the group of settings that stores this player's tutorial progress
    static void savePropertyToSO(const std::string& property, bool value);
    static bool getPropertyFromSO(const std::string& property);

    rt::DisplayObject* hitTest(rt::Point local) override;
    void dispose() override;

    // -- HelperHF_level.cpp: lessons in a level
    static bool seeHelper() { return seeHelperNow; }
    static bool absenceHelper(const Game& level); // returns true if the level will not show a lesson
    // If the level's lesson is due, this call also makes the next finish() mark the lesson as seen.
    static bool needLearnGame(int level);
    // Returns true if the lesson has started. The first step waits until all dialogs are closed.
    static bool learnGame(BubbleField& field, const Game& level);
    static bool canMoveTo(int column, int row);
    static bool inHotItems(const rt::DisplayObject* image); // true if the image belongs to a highlighted piece
    // Returns true if the cook explains the bonus round "Mega Harvest" first. The bonus round then starts when this step ends.
    static bool onHarvestMode();

    // -- HelperHF_boosters.cpp: lessons about boosters
    static void initBoostersHelper();
    static void setBoosterShown(const std::string& id); // must be called when the player has used a booster that needs no target
    static void addHintToAcceptBoosterBtn();

    // -- HelperHF_map.cpp: lessons on the map
    static bool isNeedShowMapTotor();
    static void onMapShowHelper();
    // Returns true from the first level with quests until the player has followed the lesson about quests.
    static bool needTutorQuest();
    static void onQuestAppearHelper(); // starts the lesson about quests as soon as no window covers the map
    // Shows the big arrow until the player presses the button or the button is removed.
    static void onQuestWindowAppearHelper(rt::DisplayObject& beginButton);

protected:
    void created() override;

private:
    // An object that is not darkened. `find` looks the object up for each drawing, because panels, buttons and icons are replaced
    // when the screen is rotated.
    struct HotItem {
        std::function<rt::DisplayObject*()> find;
        bool active = false;
        bool pointedAt = false; // the big arrow points at this object
    };
    enum class Overlay { None, Squares, Circles };
    enum class Cook { Away, InLevel, AtHarvest, OnMap, AtQuest }; // where the cook stands
    enum class State { Up, Hiding, Between };

    // HelperHF.cpp
    static HelperHF* existing();
    static HelperHF& getInstance();
    static HelperHF& fresh(); // ends the previous lesson and returns a new overlay
    static void finish();
    void show();
    void onHidden(bool skipTutor);
    void takeStepDown();
    void onFrame();
    void redraw();
    std::optional<rt::Rect> areaOf(const HotItem& item) const; // empty: the item is not on the stage
    std::vector<rt::Rect> holes() const;
    std::optional<rt::Rect> aimBigArrow();
    bool letsThrough(rt::Point local) const;
    void addListenerAfterTimeout();
    void onClickRoot3dMap(rt::TouchEvent& event);

    // HelperHF_level.cpp
    static void storeCompletion();
    bool prepareNextStep();
    void showStep();
    void showNextStepHelper();
    void moveBallHandler();
    void watchLevel();
    rt::Rect areaOf(const rt::Rect& inField) const;
    void positionInLevel(const std::vector<rt::Rect>& keepFree);
    void showSwipe(const std::vector<LessonStep::Cell>& pieces);

    // HelperHF_boosters.cpp
    static bool wasBoosterTaught(int level);
    static bool teachesWithoutCells(int level);

    // HelperHF_map.cpp
    void beginOnMap(const char* hint, HotItem item, Overlay overlay, Cook cook);
    void positionOnMap(const std::vector<rt::Rect>& keepFree);
    static void noteQuestFollowed();

    ShadowMask* mask_ = nullptr;
    HelperPopup* popup_ = nullptr;
    State state_ = State::Between;
    std::unique_ptr<rt::Owner> ofStep_; // owner of the timers and listeners that end with the step
    int currentStep_ = 0, numSteps_ = 0;
    std::string currentHint_;

    std::vector<HotItem> hotItems_;
    Overlay overlay_ = Overlay::None;
    Cook cook_ = Cook::Away;
    std::optional<std::vector<rt::Rect>> drawnHoles_; // empty: the overlay must be redrawn
    bool arrowIsDue_ = false, passesTouches_ = false;
    bool needListenerClick_ = false; // a tap anywhere ends the step
    bool needStart2Level_ = false;

    rt::Weak<BubbleField> field_; // null on the map
    bool omMap_ = false;
    std::optional<LessonStep> step_;
    bool leavesFieldFree_ = false;
    bool needDispatchEvent_ = false;
};

} // namespace hollyfen
