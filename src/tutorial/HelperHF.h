#pragma once

#include "base/Dim.h"
#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"
#include "tutorial/LevelAdvice.h"

#include <functional>

namespace hollyfen {

class BubbleField;
class Game;

// The tutorial's overlay. Not built yet; until then a new level is explained without shade, holes and locked pieces.
class HelperHF : public rt::Sprite {
public:
    static inline bool onScreen = false, onScreenSessionHelper = false;
    static inline bool isRotating = false; // the overlay is drawn again only afterwards
    static inline bool CAN_SHOW_QUEST_HELPER = false;
    static inline bool noNoGodPleasesNoNoooooClick = false; // no touch reaches the field
    static inline bool pickInGameHintWasShown = false, locustInGameHintWasShown = false, catInGameHintWasShown = false;
    static inline bool pickIsInRightPosition = false, locustIsInRightPosition = false, catIsInRightPosition = false;
    static HelperHF& getInstance() {
        static const auto helper = rt::make<HelperHF>();
        return *helper;
    }
    static void onResize() {}
    static void initBoostersHelper() {}
    static std::shared_ptr<rt::Quad> createBGforObject() { // a shade over the whole screen
        const auto shade = rt::make<rt::Quad>(Dim::W_S + 5, Dim::H_S + 5, 0x000000);
        shade->setAlpha(0.6);
        return shade;
    }
    static bool hasInstance() { return false; }
    static bool canMoveTo(int, int) { return true; }
    static bool inHotItems(const rt::DisplayObject*) { return true; }
    static bool seeHelper() { return false; }
    static bool needLearnGame(int) { return true; }
    bool absenceHelper(const Game&) { return true; }
    bool learnGame(BubbleField& field, const Game& level) { return LevelAdvice::show(field, level); }
    void animateHide() {}
    void hideBigArrow() {}
    void hideCat() {}
    void addHintToAcceptBoosterBtn() {}
    static void setBoosterShown(const std::string&) {} // an instant booster was used
    static void savePropertyToSO(const std::string&, bool) {}
    void destroyHelper(bool = false) {}
    static bool isNeedShowMapTotor() { return false; } // the map has not been explained yet
    void onMapShowHelper() {}
    static constexpr int QUEST_TUTORIAL_LEVEL = 3; // the id of the quest that is explained
    static bool needTutorQuest() { return false; }
    void onQuestAppearHelper() {}
    void onQuestWindowAppearHelper(rt::DisplayObject&) {}
    bool onHarvestMode(const std::function<void()>&) { return false; } // true: it calls back when it has spoken
};

} // namespace hollyfen
