#pragma once

#include "data/RequiredItemVO.h"
#include "level/LevelState.h"
#include "runtime/display/Geometry.h"

#include <functional>
#include <set>
#include <vector>

namespace rt {
class DisplayObject;
}

namespace hollyfen {

class BaseBall;
class FlaskBall;
class Game;

// Counts the collected items for the targets of the level, and calculates the score. Also tracks the items that fly to a counter.
class LevelTargets : public LevelPart {
public:
    class View : public rt::CallbackOwner {
    public:
        virtual rt::Point getCounterPosition(const std::string& key) const = 0; // in stage pixels
        virtual void showCount(const RequiredItemVO& item) = 0;
    };

    static std::string getQuestBallKey(int type) { return std::to_string(type); }
    static std::string getQuestCellKey(int code) { return "c" + std::to_string(code); }
    // Returns the code of the target for which the piece counts. For example, all kinds of bugs count for the same target.
    static int targetCodeOf(const BaseBall& piece);

    void start(Game& game); // `game` must outlive the level
    void setView(View& view) { view_ = &view; }
    std::function<void()> onTargetsMet;

    // Returns the targets in the order in which they are displayed.
    const std::vector<RequiredItemVO>& requiredItems() const { return requiredItems_; }
    bool isBossMode() const { return isBossMode_; }

    bool checkTargets() const; // true if all targets are met
    // Returns how many items the player still has to collect for this target. Always 0 on boss levels, where only the total
    // number of collected items counts.
    int missingCount(const std::string& key) const;
    bool isTarget(int type) const; // true if the level has a target for pieces of this type
    bool checkKeyRequiredForQuest(const std::string& key) const;
    bool checkTypeRequiredForQuest(int type) const { return requiredTypes_.contains(type); }
    bool checkPrimitiveTypeRequiredForQuest(int type) const;
    bool checkElementForExtraValue(const BaseBall& piece) const;
    // Returns true if pieces of this type can have an extra value in this level. Such a piece counts as several pieces.
    bool checkTypeForExtraValue(int type, int subtype = -1) const;
    bool hasAnyQuestVegetableIncomplete() const;
    bool isQuestElementTypeComplete(int type) const;
    int getRandomTransformColorForGreenFlask() const;

    // -- Items that fly to a counter or to the boss. The turn does not end before all flying items have arrived.

    // Lets `item` fly to the counter of the target `key`, and disposes it there. `arrived` must call one of the addCollected...()
    // functions below. `delay`: milliseconds.
    void flyToCounter(rt::DisplayObject& item, const std::string& key, std::function<void()> arrived, int delay = 0);
    rt::Point getCounterPosition(const std::string& key) const { return view_ ? view_->getCounterPosition(key) : rt::Point(); }
    int countFlyElementsNow() const { return int(flyingItems_.size()); }
    void registerFlyingToCounterElement(rt::DisplayObject& item);
    void unregisterFlyingToCounterElement(rt::DisplayObject& item);

    // -- Counting collected items. Each call adds items to at most one target.

    void addCollectedItem(BaseBall& piece);
    void addCollectedBug();
    void addCollectedIngredient(BaseBall& piece);
    void addCollectedFlower(rt::DisplayObject& view, int code);
    void addCollectedSwamp(rt::DisplayObject& view);
    void addCollectedWeb(rt::DisplayObject& view);
    // Must be called when a special piece explodes, when a flask breaks and when a box opens.
    void addCollectedSuperItem(const BaseBall& piece);
    void addCollectedShivers(const FlaskBall& flask);
    void addingScore(int points = 5); // adds `points` to Game::score
    // Adds a collected piece to the progress of the player's quests, even if the piece is not a target of the level.
    static void trackCollectedPieceForQuests(const BaseBall& piece, int type, int amount);

private:
    void addRequiredPieceType(const RequiredItemVO& target);
    void endFlightIfRemoved(rt::DisplayObject& item);
    bool isFlying(const rt::OwnerRef& item) const;
    void markArrived(const rt::OwnerRef& item);
    void onShardsCollected(BaseBall& shards);
    void addCollectedTarget(BaseBall& piece, int type);
    void addCollectedObstacle(rt::DisplayObject& view, int target);
    void addCollectedCount(const std::string& key, int amount);
    void updateScore();

    Game* game_ = nullptr; // null if no level is running
    rt::Weak<View> view_;
    bool isBossMode_ = false;
    std::vector<RequiredItemVO> requiredItems_;
    std::set<int> requiredTypes_;                // types of all pieces that are targets of the level, except bugs
    std::vector<int> requiredVegetableTypes_;    // types of the plain vegetables that are targets of the level
    int requiredTotal_ = 0, collectedTotal_ = 0; // items to collect and items already collected, summed over all targets
    double bonusScore_ = 0;                      // part of the score that was added by addingScore()
    std::vector<rt::OwnerRef> flyingItems_, arrivedItems_; // an item can already be destroyed
};

inline LevelTargets& levelTargets() { return levelPart<LevelTargets>(); }

} // namespace hollyfen
