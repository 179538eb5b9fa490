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

// The overlay that shows the lessons of the tutorial. Each lesson consists of one or more steps.
// The overlay darkens the screen except for the highlighted objects, and a cook explains what to do.
// While the overlay exists, even between two steps, bosses do not attack, and the quit dialog does not open.
class HelperHF : public rt::Sprite {
public:
    static constexpr int QUEST_TUTORIAL_LEVEL = 3; // id of the quest that the tutorial explains

    static inline bool onScreen = false;                    // true while a step of a lesson is visible
    static inline bool onScreenSessionHelper = false;       // true while a level shows its lesson, even between two steps
    static inline bool noNoGodPleasesNoNoooooClick = false; // true while the field must ignore touches
    static inline bool& fieldIgnoresTouches = noNoGodPleasesNoNoooooClick; // a clearer name for this flag
    // For debugging: true if each level must show its lesson, even if the lesson was shown before.
    static inline bool seeHelperNow = false;
    // False while the lobby of the mini-game is opening or open, so that the lesson about quests does not start.
    static inline bool CAN_SHOW_QUEST_HELPER = true;
    // One flag for each booster: true if the booster's lesson was shown, or if the player no longer needs this lesson.
    static inline bool pickInGameHintWasShown = false, locustInGameHintWasShown = false, catInGameHintWasShown = false,
                       plusOneInGameHintWasShown = false;
    // One flag for each booster: true if the booster's cursor has reached a cell that the lesson accepts.
    static inline bool pickIsInRightPosition = false, locustIsInRightPosition = false, catIsInRightPosition = false;

    // -- HelperHF.cpp: the overlay
    // Most functions are static, so that other classes can call them even if there is no overlay.
    static bool hasInstance();
    static void animateHide(); // fades the current step out; also ends the lesson if the current step is the last one
    static void endLesson() { destroyHelper(true); } // immediately hides the current step and skips all further steps
    static void hideBigArrow(); // also makes the overlay ignore touches, so that the player can touch everything behind it
    // Hides the cook, whom some names in the code call "cat". Also makes the overlay ignore touches.
    static void hideCat();
    static void onResize();
    static std::string localSOUser(); // name of the settings group in which the player's progress in the tutorial is stored
    static void savePropertyToSO(const std::string& property, bool value);
    static bool getPropertyFromSO(const std::string& property);

    rt::DisplayObject* hitTest(rt::Point local) override;
    void dispose() override;

    // -- HelperHF_level.cpp: lessons in a level
    static bool seeHelper() { return seeHelperNow; }
    static bool absenceHelper(const Game& level); // returns true if the level will not show a lesson
    // Returns true if the level's lesson must be shown now. Also stores the level's number, so that the lesson can be marked as
    // seen when it ends.
    static bool needLearnGame(int level);
    // Starts the level's lesson. Its first step appears when all dialogs are closed. Returns false if the level shows no lesson.
    static bool learnGame(BubbleField& field, const Game& level);
    static bool canMoveTo(int column, int row); // returns false if the current step forbids moving the piece in this cell
    static bool inHotItems(const rt::DisplayObject* image); // returns true if `image` is the picture of a highlighted piece
    // Must be called before the bonus round starts. Returns true if the cook explains the bonus round first. After this lesson,
    // the bonus round starts by itself.
    static bool onHarvestMode();

    // -- HelperHF_boosters.cpp: lessons about boosters
    static void initBoostersHelper();
    // Must be called after the player has used a booster that needs no target cell.
    static void setBoosterShown(const std::string& id);
    static void addHintToAcceptBoosterBtn();

    // -- HelperHF_map.cpp: lessons on the map
    static bool isNeedShowMapTotor();
    static void onMapShowHelper();
    static bool isTutorialQuest(int questId) { return questId == QUEST_TUTORIAL_LEVEL; } // true for the player's first quest
    // Returns true if the lesson about quests must be shown. This is the case from the first level with quests until the player
    // has followed the lesson.
    static bool needTutorQuest();
    static void onQuestAppearHelper(); // starts the lesson about quests when no window covers the map
    // Points at the button `beginButton` with the big arrow, until the player presses the button or the button is removed.
    static void onQuestWindowAppearHelper(rt::DisplayObject& beginButton);

protected:
    void onCreated() override;

private:
    // An object that the overlay highlights, such as a button.
    struct HighlightedObject {
        // Called in every game step, because the game replaces buttons and icons when the screen is rotated.
        std::function<rt::DisplayObject*()> findObject;
        bool isTouchable = false; // true if the player can touch the object
        bool hasBigArrow = false; // true if the big arrow points at the object
    };
    enum class Overlay { None, SquareHoles, RoundHoles }; // the shape of the holes; None: the screen is not darkened
    enum class CookPosition { Hidden, InLevel, InBonusRound, OnMap, AtQuest };
    // Shown: the current step is visible. Hiding: the step is fading out. BetweenSteps: no step is visible, and the next step
    // waits until the turn is over and all dialogs have closed.
    enum class State { Shown, Hiding, BetweenSteps };

    // A lesson is shown in a level or on the map. While the cook explains the bonus round, both functions return false.
    bool isInLevel() const { return bool(field_); }
    bool isOnMap() const { return omMap_; }
    bool isQuestLesson() const { return cookPosition_ == CookPosition::AtQuest; } // the lesson on the map that explains quests

    // HelperHF.cpp
    static HelperHF* existingInstance();
    static HelperHF& getInstance();
    static HelperHF& createNewHelper(); // ends the current lesson, and returns a new overlay for the next lesson
    static void destroyHelper(bool skipTutor = false);
    static void finishLesson();
    void removeFromScreen();
    void show();
    void moveToFront();
    void fadeIn();
    void listenForTapSoon();
    void fadeOut();
    void onHidden();
    void removeCurrentStep();
    void onFrame();
    void redraw();
    void redrawInNextFrame() { overlayHoles_.reset(); } // onFrame() then calls redraw()
    bool needsRedraw() const;
    std::optional<rt::Rect>
    areaOf(const HighlightedObject& item) const; // returns an empty value if the object is not on the stage
    std::vector<rt::Rect> highlightedAreas() const;
    std::optional<rt::Rect> placeBigArrow();
    bool isTouchAllowed(rt::Point local) const;
    void addListenerAfterTimeout();
    void onClickRoot3dMap(rt::TouchEvent& event);

    // HelperHF_level.cpp
    static bool willShowLesson(const Game& level);
    static HelperHF& createForLevelLesson();
    static bool startLevelLesson(BubbleField& field);
    static void markLevelAsTaught();
    bool prepareNextStep();
    void postponeFirstStep();
    void showStep();
    void letPlayerEndStep();
    void ignoreFirstTouches();
    void continueLevel();
    void showNextStepHelper();
    void moveBallHandler();
    void updateLevelLesson();
    rt::Rect areaOf(const rt::Rect& inField) const;
    rt::Rect areaOf(const LessonStep::Cell& cell) const { return areaOf(cell.areaInField()); }
    std::vector<LessonStep::Cell> piecesToTouch() const; // the pieces that the player must touch in this step
    int countThingsToTouch() const;
    rt::Point averagePlaceToTouch() const;
    int chooseCornerForCook() const;
    void placeCookInLevel(const std::vector<rt::Rect>& keepFree);
    std::optional<rt::Point> directionOfSwap(const LessonStep::Cell& first, const LessonStep::Cell& second) const;
    void showSwipeHand();

    // HelperHF_boosters.cpp
    static bool wasBoosterTaught(int level);
    static bool lessonStartsWithBooster(int level);
    void explainAcceptButton();
    void enableHighlightedObjects();
    void showBigArrowSoon();

    // HelperHF_map.cpp
    void startLessonOnMap(const char* hint, HighlightedObject item, Overlay overlay, CookPosition cook);
    void updateMapLesson();
    void placeCookOnMap(const std::vector<rt::Rect>& keepFree);
    void onStepEndedOnMap();
    static void postponeQuestLesson();
    static void letOtherWindowsAppear() { onScreen = false; } // windows wait while this flag is true

    ShadowMask* mask_ = nullptr;
    HelperPopup* popup_ = nullptr;
    State state_ = State::BetweenSteps;
    std::unique_ptr<rt::CallbackOwner> stepCallbackOwner_; // owns the timers and listeners of the current step
    int currentStep_ = 0, numSteps_ = 0;
    std::string currentHint_;

    std::vector<HighlightedObject> hotItems_;
    Overlay overlay_ = Overlay::None;
    CookPosition cookPosition_ = CookPosition::Hidden;
    // The holes in the overlay that are visible now. std::nullopt: the overlay must be redrawn.
    std::optional<std::vector<rt::Rect>> overlayHoles_;
    bool mayShowBigArrow_ = true;
    bool passesTouches_ = true;      // false while the overlay blocks all touches, even on the highlighted objects
    bool needListenerClick_ = false; // true if a tap anywhere on the screen ends the current step
    bool allowsAnyMove_ = false;     // true if any move of the player ends the current step
    bool needStart2Level_ = false;   // true if the dialog of the second level must open when the current step ends

    rt::Weak<BubbleField> field_; // the field of the level; null if the lesson is shown on the map or explains the bonus round
    bool omMap_ = false;          // true if the lesson is shown on the map
    std::optional<LessonStep> lessonStep_;
    bool needDispatchEvent_ = false; // true if TUTORIAL_COMPLETE must be dispatched when the lesson ends
};

} // namespace hollyfen
