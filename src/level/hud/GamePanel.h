#pragma once

#include "toolkit/containers/Container.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace rt {
class Text;
class TouchEvent;
class Tween;
} // namespace rt

namespace hollyfen {

class BoilerLiquid;
class Booster;
class BoosterButton;
class BoosterCursor;
class BubbleCell;
class Button;
class CounterPanel;
class Game;
class SocApiUser;
class VegetablesPanel;

// Shows everything around the field of a level, for example the moves, the score and the boosters. Also lets the player buy and
// use boosters.
class GamePanel : public Container {
public:
    static inline GamePanel* instance = nullptr;
    static GamePanel* exist() { return instance; }
    static bool stopGame(); // does not stop anything; returns true if the level has ended
    // The scores of the player's friends on this level, as a list of records {user_id, score}. Must be set before the panel is
    // created.
    static inline rt::Value friendScores;

    GamePanel();
    ~GamePanel() override;
    void destruct() override;

    // Returns how full the jar that shows the score is, from 0 to 1. `targets`: the scores for the first, second and third star.
    static double scoreProgress(int score, const std::vector<int>& targets);

    rt::SpritePtr panelPoints; // the part of the panel that shows the score; the field is placed next to this part
    rt::SpritePtr topLayer;    // contains the settings button and the settings panel; lies in front of the field
    void onResize();           // arranges the parts of the panel for the current screen size
    void reorgonizeSettings(); // moves the settings button and the settings panel to `topLayer`
    void destroySettingsUI();

    // The following functions return objects that the tutorial points at. They return null if there is no panel.
    static rt::DisplayObject* returnMovePanel();
    static rt::DisplayObject* returnVegetablesBg();
    static rt::DisplayObject* returnVegetableFirst() { return findTargetCounter("count1"); }
    static rt::DisplayObject* returnVegetableTwo() { return findTargetCounter("count2"); }
    static rt::DisplayObject* returnBooster(std::string_view name);
    static rt::DisplayObject* returnAcceptBoosterBtn();

    // Both functions return a position in stage pixels.
    rt::Point getClockPosition() const;       // extra seconds fly to this point
    rt::Point returnGlobalPointMoves() const; // extra moves or seconds from a friend fly to this point

    // -- GamePanel_boosters.cpp. To use a booster, the player taps its button, chooses a cell of the field and taps the "accept"
    // button.
    bool boosterIslelected = false;        // true if the player has tapped a booster's button and can now choose a cell
    bool acceptBoosterBtnAvailable = true; // has no effect; its value is only written to the log
    bool boosterTargetWasChosen() const { return boosterTarget_ != nullptr; }
    BoosterCursor* getCursor() const;
    BoosterButton* getBoosterButton(std::string_view name) const;
    void updateBoosters();
    void setBoosterButtonSelected(std::string_view name, bool on);
    // Deselects the selected booster without using it. Does nothing during the tutorial. If `endsLevelPurchase` is true, also
    // resets `Booster::isLevelBooster`.
    void deactivateManualBooster(bool endsLevelPurchase = false);
    void selectBoosterTarget(rt::Point stagePoint);
    void markBoosterTarget(BubbleCell& cell); // does not check whether the booster can be used on this cell
    void unselectBoosterTarget();
    bool pointOverButtons(rt::Point stagePoint) const;
    // Takes the selected booster from the player and deselects it. Must be called when the field has accepted the booster; the
    // booster's animation may still be running.
    static void useBoosterComplete();

protected:
    std::string parseUIClass() const override;
    void onCreated() override;

private:
    static rt::DisplayObject* findTargetCounter(std::string_view name);
    const Game& game() const;
    void placeChild(std::string_view child, double x, double y) { getChild(child).setPosition(x, y); }
    void placeChild(std::string_view child, rt::Point position) { placeChild(child, position.x, position.y); }

    // -- GamePanel.cpp
    void createCounters();
    void createSettingsPanel();
    void onSettings();
    void subscribe();

    // -- GamePanel_layout.cpp
    int countTargets() const;
    void updateVegetablesPanel();
    void placeSettingsButton();
    void placeScoreAndMoves();
    void placeBoosters();
    void placeBoosterButtons();
    void placeCounters();
    void placeBossCounters();
    void placeBossCountersInOneRow();
    void placeBossCountersInTwoRows();

    // -- GamePanel_boosters.cpp
    void createBoosters();
    bool haveButtonsJustMoved() const;
    void proceedTouch(const std::shared_ptr<Booster>& booster);
    void postponeTouch(const std::shared_ptr<Booster>& booster);
    void buyBooster(const std::shared_ptr<Booster>& booster);
    bool tryUseInstantBooster(const Booster& booster);
    void selectBooster(const std::shared_ptr<Booster>& booster);
    void finishPurchase(Booster& booster);
    void showAllBoosterButtons() { setBoosterButtonSelected({}, false); }
    void listenToAiming();
    void onAimingTouch(rt::TouchEvent& event);
    void useBoosterOnChosenCell();
    void declineBooster();
    void spendBooster(const Booster& booster);
    void deselectBooster();

    // -- GamePanel_score.cpp
    void createScore();
    void createPlayerAvatar();
    void addFriendAvatars();
    void addFriend(const SocApiUser& user, int score);
    static void showPicture(rt::TexturePtr texture, Container& avatar);
    void onMovesChanged();
    void onTimeChanged();
    void onScoreChanged() { scoreIsStale_ = true; }
    void onFrame();
    void showMoves();
    void showTime();
    void showBonusRoundBorder();
    void showScore();
    void revealStar(int number);
    void movePlayerAvatar(double progress);

    bool isBossMode_ = false;
    std::vector<int> scoreTargets_;
    std::unique_ptr<CounterPanel> counterPanel_;
    VegetablesPanel* vegetablesPanel_ = nullptr;
    Button* settingsButton_ = nullptr;
    rt::Text* percentText_ = nullptr;
    rt::Text* movesOrTimeText_ = nullptr;
    Container* playerAvatar_ = nullptr; // the player's picture
    BoilerLiquid* liquid_ = nullptr;
    std::shared_ptr<rt::Tween> avatarGlideTween_;
    // These objects are never shown. They keep the textures of some dialogs loaded, so that the dialogs open without a delay.
    std::vector<std::shared_ptr<Container>> preloadedWindows_;
    std::vector<BoosterButton*> boosterButtons_;
    std::shared_ptr<Booster> selectedBooster_; // null: none
    std::shared_ptr<BoosterCursor> cursor_;
    BubbleCell* boosterTarget_ = nullptr; // the cell that the player has chosen; null: none
    // Owner of all timers and listeners that are needed while a booster is selected.
    std::unique_ptr<rt::CallbackOwner> aimingListenerOwner_;
    bool isAiming_ = false;          // true from the beginning to the end of a touch, while a booster is selected
    bool wasJustBought_ = false;     // true from the purchase of a booster until it is used or deselected; only for the log
    double buttonsMovedTime_ = -1e9; // time at which the booster buttons moved last, in milliseconds
    bool scoreIsStale_ = false;      // true if the score has changed and must be displayed in the next frame
    bool isBonusRoundBorderShown_ = false;
};

} // namespace hollyfen
