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

// The tutorial. It lies over the whole screen, darkens all but its "hot items", lets touches through to the active ones among
// them, and has the cook explain. One exists from the first step of a lesson to its final tear-down, also between two steps; the
// display root owns it. What others call is static, so that asking makes none: while one exists the boss waits and the game
// cannot be left.
class HelperHF : public rt::Sprite {
public:
    static constexpr int QUEST_TUTORIAL_LEVEL = 3; // the id of the quest that is explained

    static inline bool onScreen = false;                    // a step is up
    static inline bool onScreenSessionHelper = false;       // a level's lesson runs, also between its steps
    static inline bool noNoGodPleasesNoNoooooClick = false; // the field takes no touches
    static inline bool seeHelperNow = false;                // for debugging: every level gives its lesson
    static inline bool CAN_SHOW_QUEST_HELPER = true;
    // The booster's lesson is done or no longer due.
    static inline bool pickInGameHintWasShown = false, locustInGameHintWasShown = false, catInGameHintWasShown = false,
                       plusOneInGameHintWasShown = false;
    // Its cursor has reached what the lesson wants it aimed at.
    static inline bool pickIsInRightPosition = false, locustIsInRightPosition = false, catIsInRightPosition = false;

    // -- HelperHF.cpp: the overlay
    static bool hasInstance();
    static void animateHide(bool skipTutor = false);
    static void destroyHelper(bool skip = false); // for good when no step is left, or with `skip`
    static void hideBigArrow();                   // from then on all touches pass, as with the next
    static void hideCat();
    static void onResize();
    static std::string localSOUser(); // the name of this player's store
    static void savePropertyToSO(const std::string& property, bool value);
    static bool getPropertyFromSO(const std::string& property);

    rt::DisplayObject* hitTest(rt::Point local) override;
    void dispose() override;

    // -- HelperHF_level.cpp: the steps of a level's record
    static bool seeHelper() { return seeHelperNow; }
    static bool absenceHelper(const Game& level); // no lesson is to be expected
    static bool needLearnGame(int level);         // if so, the next final tear-down marks that level's lesson as seen
    static bool learnGame(BubbleField& field, const Game& level); // true when its first step is up
    static bool canMoveTo(int column, int row);
    static bool inHotItems(const rt::DisplayObject* image); // it is that of a lit piece
    static bool onHarvestMode();                            // true when the cook explains it first; the end of her step begins it

    // -- HelperHF_boosters.cpp
    static void initBoostersHelper();
    static void setBoosterShown(const std::string& id); // an instant booster was used
    static void addHintToAcceptBoosterBtn();

    // -- HelperHF_map.cpp
    static bool isNeedShowMapTotor();
    static void onMapShowHelper();
    static bool needTutorQuest();      // true from the first level with quests on, until the lesson has led to one
    static void onQuestAppearHelper(); // as soon as nothing covers the map
    static void onQuestWindowAppearHelper(rt::DisplayObject& beginButton); // the pointer goes with a press, or with the button

protected:
    void created() override;

private:
    // It is looked up anew for each drawing: a turn of the screen replaces plates, buttons and icons.
    struct HotItem {
        std::function<rt::DisplayObject*()> find;
        bool active = false;
        bool pointedAt = false; // by the big arrow
    };
    enum class Overlay { None, Squares, Circles };
    enum class Cook { Away, InLevel, AtHarvest, OnMap, AtQuest }; // each has her own place
    enum class State { Up, Hiding, Between };

    // HelperHF.cpp
    static HelperHF* existing();
    static HelperHF& getInstance();
    static HelperHF& fresh(); // what is left of the last lesson goes first
    static void finish();
    void show();
    void onHidden(bool skipTutor);
    void takeStepDown();
    void onFrame();
    void redraw();
    std::optional<rt::Rect> areaOf(const HotItem& item) const; // none while it is not on the display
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
    std::unique_ptr<rt::Owner> ofStep_; // of the timers and listeners that end with the step
    int currentStep_ = 0, numSteps_ = 0;
    std::string currentHint_;

    std::vector<HotItem> hotItems_;
    Overlay overlay_ = Overlay::None;
    Cook cook_ = Cook::Away;
    std::optional<std::vector<rt::Rect>> drawnHoles_; // none: it has to be drawn again
    bool arrowIsDue_ = false, passesTouches_ = false;
    bool needListenerClick_ = false; // a tap anywhere ends the step
    bool needStart2Level_ = false;

    rt::Weak<BubbleField> field_; // none on the map
    bool omMap_ = false;
    std::optional<LessonStep> step_;
    bool leavesFieldFree_ = false;
    bool needDispatchEvent_ = false;
};

} // namespace hollyfen
