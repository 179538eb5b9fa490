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

// Counts the targets of the level, keeps track of the items that are flying to a counter, and calculates the score. The game's
// rules only use this class; the HUD displays the numbers, and a level can be played without it.
class LevelTargets : public LevelPart {
public:
    class View : public rt::Owner {
    public:
        virtual rt::Point getCounterPosition(const std::string& key) const = 0; // in stage pixels
        virtual void showCount(const RequiredItemVO& item) = 0;
    };

    static std::string getQuestBallKey(int type) { return std::to_string(type); }
    static std::string getQuestCellKey(int code) { return "c" + std::to_string(code); }
    static int countedAs(const BaseBall& piece); // the type for which the piece counts; all bugs count as the same type

    void start(Game& game); // `game` must outlive the level
    void showIn(View& view) { view_ = &view; }
    std::function<void()> onMet; // called when all targets are met

    // The targets in the order in which the game shows them: sorted by prime type, then as in the level file.
    const std::vector<RequiredItemVO>& elements() const { return elements_; }
    bool isBossMode() const { return isBossMode_; }

    bool checkTargets() const; // true if all targets are met
    // Returns how many items are still missing for one target. On boss levels it is always 0, because only the total counts
    // there.
    int missing(const std::string& key) const;
    bool checkKeyRequiredForQuest(const std::string& key) const;
    bool checkTypeRequiredForQuest(int type) const { return requiredTypes_.contains(type); }
    bool checkPrimitiveTypeRequiredForQuest(int type) const;
    bool checkElementForExtraValue(const BaseBall& piece) const;
    bool checkTypeForExtraValue(int type, int subtype = -1) const; // true if a piece of this type may have an extra value
    bool hasAnyQuestVegetableIncomplete() const;
    bool isQuestElementTypeComplete(int type) const;
    int getRandomTransformColorForGreenFlask() const;

    // -- Items that fly to a counter or to the boss. The turn waits until all of them have arrived. An item that leaves the stage
    // counts as arrived. `arrived` has to count the item with one of the addCollected...() functions; then the item is freed.
    // `delay` is in milliseconds.
    void flyToCounter(rt::DisplayObject& item, const std::string& key, std::function<void()> arrived, int delay = 0);
    rt::Point getCounterPosition(const std::string& key) const { return view_ ? view_->getCounterPosition(key) : rt::Point(); }
    int countFlyElementsNow() const { return int(flying_.size()); }
    void registerFlyingToCounterElement(rt::DisplayObject& object);
    void unregisterFlyingToCounterElement(rt::DisplayObject& object);

    // -- Counting. Each call counts for one target at most.
    void addCollectedItem(BaseBall& piece);
    void addCollectedBug();
    void addCollectedIngredient(BaseBall& piece);
    void addCollectedFlower(rt::DisplayObject& view, int code);
    void addCollectedSwamp(rt::DisplayObject& view);
    void addCollectedWeb(rt::DisplayObject& view);
    void addCollectedSuperItem(const BaseBall& piece); // must be called when a special piece is activated
    void addCollectedShivers(const FlaskBall& flask);
    void addingScore(int points = 5); // adds percentage points to the score
    // Counts a collected piece for quests and statistics, even if it is not a target of the level.
    static void trackPiece(const BaseBall& piece, int type, int amount);

private:
    void land(const rt::DisplayObject* object);
    void addCollectedCover(rt::DisplayObject& view, int target);
    void count(const std::string& key, int amount);
    void updateScore();

    Game* game_ = nullptr; // null between levels: nothing is counted then
    rt::Weak<View> view_;
    bool isBossMode_ = false;
    std::vector<RequiredItemVO> elements_;
    std::set<int> requiredTypes_;
    std::vector<int> plainVegetables_; // the plain vegetables among the targets
    int required_ = 0, counted_ = 0;
    double bonus_ = 0; // percent
    // The OwnerRef tells whether the entry is still valid: a new object may get the address of a freed object.
    std::map<const rt::DisplayObject*, rt::OwnerRef> flying_, arrived_;
};

inline LevelTargets& levelTargets() { return ofLevel<LevelTargets>(); }

} // namespace hollyfen
