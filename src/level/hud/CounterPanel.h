#pragma once

#include "data/Game.h"
#include "level/hud/RequiredItemVO.h"
#include "runtime/display/Sprite.h"

#include <map>
#include <memory>
#include <set>
#include <vector>

namespace hollyfen {

class BaseBall;
class BossPanel;
class CollectHitAnimation;
class FlaskBall;

// The targets of the running level, what has been counted of them, and the score that follows from it. It shows them in the HUD's
// places, of which there are four; a level without a HUD only counts.
class CounterPanel {
public:
    static constexpr double ELEMENT_SCALE = 0.4;
    static constexpr double ELEMENT_SIZE = 71 * ELEMENT_SCALE;

    static inline CounterPanel* instance = nullptr; // of the running level

    CounterPanel();
    ~CounterPanel();
    CounterPanel(const CounterPanel&) = delete;
    void createCounterPanel(const std::vector<rt::Sprite*>& places = {}, rt::Sprite* bossStand = nullptr);
    void destructor();

    // What flies to a counter, or to the boss. The turn waits for it. Whatever leaves the display has arrived, however it went.
    static inline int countFlyElementsNow = 0;
    static void registerFlyingToCounterElement(rt::DisplayObject& object);
    static void unregisterFlyingToCounterElement(rt::DisplayObject& object);

    static std::string getQuestBallKey(int type) { return std::to_string(type); }
    static std::string getQuestCellKey(int code) { return "c" + std::to_string(code); }
    static rt::TexturePtr getItemAuraTexture(int subtype); // none for a plain piece
    static rt::TexturePtr getItemFrontAuraTexture(int subtype);

    std::vector<RequiredItemVO> elements; // as they are shown everywhere: by prime type, in the file's order among equals
    bool isBossMode = false;
    std::unique_ptr<BossPanel> bossPanel;
    rt::SpritePtr checkmarksContainer; // above the places

    void placeCheckmarks(); // beside their targets, which have moved

    bool checkTargets() const; // met
    bool checkKeyRequiredForQuest(const std::string& key) const;
    bool checkTypeRequiredForQuest(int type) const { return requiredTypes_.contains(type); }
    bool checkPrimitiveTypeRequiredForQuest(int type) const;
    bool checkElementForExtraValue(const BaseBall& piece) const;
    bool checkTypeForExtraValue(int type, int subtype = -1) const; // may carry a plus number
    bool hasAnyQuestVegetableIncomplete() const;
    bool isQuestElementTypeComplete(int type) const;
    rt::Point getCounterPosition(const std::string& key) const; // stage pixels
    rt::Value getCurrentQuestValues() const;                    // list of {id, count}
    int getRandomTransformColorForGreenFlask() const;

    // Each counts for one target at most.
    void addCollectedItem(BaseBall& piece);
    void addCollectedBug();
    void addCollectedIngredient(BaseBall& piece);
    void addCollectedFlower(rt::DisplayObject& view, int code);
    void addCollectedSwamp(rt::DisplayObject& view);
    void addCollectedWeb(rt::DisplayObject& view);
    void addCollectedSuperItem(const BaseBall& piece); // when it is fired
    void addCollectedShivers(const FlaskBall& flask);
    void addingScore(int points = 5); // percent

private:
    RequiredItemVO* find(const std::string& key);
    void readTargets(const Game& level);
    void showTarget(RequiredItemVO& item, rt::Sprite& place);
    void count(const std::string& key, int amount);
    void showCount(RequiredItemVO& item);
    void finish(RequiredItemVO& item);
    void placeCheckmark(RequiredItemVO& item);
    void updateScore();

    std::vector<rt::Sprite*> places_;
    std::map<std::string, std::shared_ptr<CollectHitAnimation>> splashes_; // by target
    std::set<int> requiredTypes_;
    std::vector<int> plainVegetables_; // that are targets themselves
    int required_ = 0, counted_ = 0;
    double bonus_ = 0; // percent
};

} // namespace hollyfen
