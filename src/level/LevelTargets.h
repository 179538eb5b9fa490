#pragma once

#include "data/RequiredItemVO.h"
#include "level/LevelState.h"
#include "runtime/display/Geometry.h"

#include <functional>
#include <map>
#include <set>
#include <vector>

namespace rt {
class DisplayObject;
}

namespace hollyfen {

class BaseBall;
class FlaskBall;
class Game;

// What the level asks for, what has been counted of it, what is on its way there, and the score that follows. The rules ask here;
// the HUD only shows it, and a level is played alike without one.
class LevelTargets : public LevelPart {
public:
    class View : public rt::Owner {
    public:
        virtual rt::Point getCounterPosition(const std::string& key) const = 0; // stage pixels
        virtual void showCount(const RequiredItemVO& item) = 0;
    };

    static std::string getQuestBallKey(int type) { return std::to_string(type); }
    static std::string getQuestCellKey(int code) { return "c" + std::to_string(code); }
    static int countedAs(const BaseBall& piece); // every bug counts as one kind, whatever its vegetable

    void start(Game& game); // which outlives the level
    void showIn(View& view) { view_ = &view; }
    std::function<void()> onMet; // the last thing that was asked for has been counted

    // As they are shown everywhere: by prime type, in the file's order among equals.
    const std::vector<RequiredItemVO>& elements() const { return elements_; }
    bool isBossMode() const { return isBossMode_; }

    bool checkTargets() const;                 // met
    int missing(const std::string& key) const; // of one target; 0 against the boss, where each makes up for the others
    bool checkKeyRequiredForQuest(const std::string& key) const;
    bool checkTypeRequiredForQuest(int type) const { return requiredTypes_.contains(type); }
    bool checkPrimitiveTypeRequiredForQuest(int type) const;
    bool checkElementForExtraValue(const BaseBall& piece) const;
    bool checkTypeForExtraValue(int type, int subtype = -1) const; // may carry a plus number
    bool hasAnyQuestVegetableIncomplete() const;
    bool isQuestElementTypeComplete(int type) const;
    int getRandomTransformColorForGreenFlask() const;

    // -- What flies to a counter, or to the boss. The turn waits for it. Whatever leaves the display has arrived, however it
    // went. `arrived` counts it, by one of the calls below; then it is freed. The delay is in milliseconds.
    void flyToCounter(rt::DisplayObject& item, const std::string& key, std::function<void()> arrived, int delay = 0);
    rt::Point getCounterPosition(const std::string& key) const { return view_ ? view_->getCounterPosition(key) : rt::Point(); }
    int countFlyElementsNow() const { return int(flying_.size()); }
    void registerFlyingToCounterElement(rt::DisplayObject& object);
    void unregisterFlyingToCounterElement(rt::DisplayObject& object);

    // -- Each counts for one target at most.
    void addCollectedItem(BaseBall& piece);
    void addCollectedBug();
    void addCollectedIngredient(BaseBall& piece);
    void addCollectedFlower(rt::DisplayObject& view, int code);
    void addCollectedSwamp(rt::DisplayObject& view);
    void addCollectedWeb(rt::DisplayObject& view);
    void addCollectedSuperItem(const BaseBall& piece); // when it is fired
    void addCollectedShivers(const FlaskBall& flask);
    void addingScore(int points = 5); // percent
    // Counts a collected piece for quests and statistics, even if it is not a target of the level.
    static void trackPiece(const BaseBall& piece, int type, int amount);

private:
    void land(const rt::DisplayObject* object);
    void addCollectedCover(rt::DisplayObject& view, int target);
    void count(const std::string& key, int amount);
    void updateScore();

    Game* game_ = nullptr; // none between levels, when there is nothing to count either
    rt::Weak<View> view_;
    bool isBossMode_ = false;
    std::vector<RequiredItemVO> elements_;
    std::set<int> requiredTypes_;
    std::vector<int> plainVegetables_; // that are targets themselves
    int required_ = 0, counted_ = 0;
    double bonus_ = 0; // percent
    // An object made later may lie at the same address.
    std::map<const rt::DisplayObject*, rt::OwnerRef> flying_, arrived_;
};

inline LevelTargets& levelTargets() { return ofLevel<LevelTargets>(); }

} // namespace hollyfen
