/*
 * Declares a list of targets, the checks against it and the calls that add to it.
 * createCounterPanel comes first and publishes the panel as instance; destructor withdraws it and
 * empties the list. The flying count is static and so shared, while elements and the parts of the
 * score belong to each panel.
 */
#pragma once

#include "data/Game.h"
#include "display/Sprite.h"
#include "games/bubble/balls/BaseBall.h"
#include "ui/panels/RequiredItemVO.h"

#include <set>
#include <vector>

namespace hollyfen {

// The targets of the running level and what has been counted of them. It draws into the HUD's places and works without any.
// Not built yet.
class CounterPanel {
public:
    static inline CounterPanel* instance = nullptr;
    static inline int countFlyElementsNow = 0; // on their way to a counter
    static void registerFlyingToCounterElement(rt::DisplayObject& object);
    static void unregisterFlyingToCounterElement(rt::DisplayObject& object);
    static std::string getQuestBallKey(int type) { return std::to_string(type); }
    // The c keeps cell codes apart from piece types: code 71 gives "c71", type 71 gives "71".
    // RequiredItemVO tells the kind by that letter.
    static std::string getQuestCellKey(int code) { return "c" + std::to_string(code); }

    void createCounterPanel(const std::vector<rt::Sprite*>& places = {}, rt::Sprite* bossStand = nullptr);
    void destructor();

    std::vector<RequiredItemVO> elements;
    bool isBossMode = false;
    bool checkTargets() const;
    bool checkKeyRequiredForQuest(const std::string& key) const;
    bool checkPrimitiveTypeRequiredForQuest(int type) const;
    bool checkElementForExtraValue(const BaseBall& piece) const { return checkTypeForExtraValue(piece.type, piece.getSubType()); }
    bool checkTypeForExtraValue(int type, int subtype = -1) const;
    rt::Point getCounterPosition(const std::string& key) const;
    int getRandomTransformColorForGreenFlask() const;

    void addCollectedItem(BaseBall& piece);
    // Takes no object, so nothing leaves the flying set here.
    void addCollectedBug() { count("91", 1); }
    void addCollectedFlower(rt::DisplayObject& view, int code);
    void addCollectedSwamp(rt::DisplayObject& view) { addCollectedFlower(view, 71); }
    void addCollectedWeb(rt::DisplayObject& view) { addCollectedFlower(view, 81); }
    void addCollectedSuperItem(const BaseBall& piece);
    void addingScore(int points = 5);

private:
    void count(const std::string& key, int amount);
    void updateScore();
    // counted_ sums over all targets and goes on growing past a target that is already met.
    int counted_ = 0, bonus_ = 0;
};

} // namespace hollyfen
