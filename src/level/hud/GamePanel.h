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

// Everything around the field of a running level: moves or seconds left, the score with its jar and stars, the pictures of the
// player and friends, the targets, the boosters and the settings. The panel reads the level's data again at every event. Boosters
// are also bought, aimed and used here. Only one panel exists at a time.
class GamePanel : public Container {
public:
    static inline GamePanel* instance = nullptr;
    static GamePanel* exist() { return instance; }
    static bool stopGame();      // true if the level has ended
    static inline rt::Value top; // friends' results on the level that starts next: list of {user_id, score}, or absent

    GamePanel();
    ~GamePanel() override;
    void destruct() override;

    // Returns how far the jar is filled at a score, from 0 to 1. `targets`: the scores for the three stars.
    static double progress(int score, const std::vector<int>& targets);

    rt::SpritePtr panelPoints; // the score panel; the field is placed relative to it
    rt::SpritePtr topLayer;    // lies above the field and carries the settings
    void onResize();           // positions everything for the current screen size
    void reorgonizeSettings(); // moves the settings to the top layer
    void destroySettingsUI();

    // Objects that the tutorial points at.
    static rt::DisplayObject* returnMovePanel();
    static rt::DisplayObject* returnVegetablesBg();
    static rt::DisplayObject* returnVegetableFirst() { return targetPlace("count1"); }
    static rt::DisplayObject* returnVegetableTwo() { return targetPlace("count2"); }
    static rt::DisplayObject* returnBooster(std::string_view name);
    static rt::DisplayObject* returnAcceptBoosterBtn();

    // Positions in stage pixels.
    rt::Point getClockPosition() const;       // where collected clocks fly to
    rt::Point returnGlobalPointMoves() const; // where extra moves fly to

    // -- GamePanel_boosters.cpp: boosters are armed, aimed, and then accepted or declined; missing boosters are bought first
    bool boosterIslelected = false;         // true while an armed booster waits for its target
    bool acceptBoosterBtnAvailable = false; // only written to the log
    BubbleCell* cell() const { return target_; }
    bool boosterTargetWasChosen() const { return target_ != nullptr; }
    BoosterCursor* getCursor() const;
    BoosterButton* getBoosterButton(std::string_view name) const;
    void updateBoosters();
    void setBoosterButtonSelected(std::string_view name, bool on);
    void deactivateManualBooster(bool clearLevelMark = false); // does nothing while the tutorial is visible
    void selectBoosterTarget(rt::Point stagePoint);
    void markBoosterTarget(BubbleCell& cell); // does not check whether the booster may be used there
    void unselectBoosterTarget();
    bool pointOverButtons(rt::Point stagePoint) const;
    static void useBoosterComplete(); // called when the field has started to apply the armed booster

protected:
    std::string parseUIClass() const override;
    void created() override;

private:
    static rt::DisplayObject* targetPlace(std::string_view name);
    const Game& level() const;
    void place(std::string_view child, double x, double y);

    // -- GamePanel.cpp
    void createCounters();
    void createSettings();
    void onSettings();
    void subscribe();

    // -- GamePanel_layout.cpp
    int countTargets() const;
    void choosePlate();
    void placeSettings();
    void placeBoosters();
    void placeBoosterButtons();
    void placeCounters();
    void placeBossCounters();

    // -- GamePanel_boosters.cpp
    void createBoosters();
    bool isSecondClick() const;
    void proceedTouch(const std::shared_ptr<Booster>& booster);
    void parkTap(const std::shared_ptr<Booster>& booster);
    void buyBooster(const std::shared_ptr<Booster>& booster);
    bool tryUseInstantBooster(const Booster& booster);
    void armBooster(const std::shared_ptr<Booster>& booster);
    void onAimingTouch(rt::TouchEvent& event);
    void acceptBooster();
    void spendBooster(const Booster& booster);
    void dropBooster();

    // -- GamePanel_score.cpp
    void createScore();
    void createAvatars();
    void addFriends();
    void addFriend(const SocApiUser& user, int score);
    static void showPicture(rt::TexturePtr texture, Container& avatar);
    void onMoves();
    void onTime();
    void onScore() { scoreIsStale_ = true; }
    void onFrame();
    void showMoves();
    void showTime();
    void showHarvestFrame();
    void showScore();
    void popStar(int number);
    void moveAvatar(double share);

    bool isBossMode_ = false;
    std::vector<int> scoreTargets_;
    std::unique_ptr<CounterPanel> counters_;
    VegetablesPanel* plate_ = nullptr;
    Button* settingsButton_ = nullptr;
    rt::Text* percent_ = nullptr;
    rt::Text* moves_ = nullptr;
    Container* avatar_ = nullptr; // the player's picture
    BoilerLiquid* liquid_ = nullptr;
    std::shared_ptr<rt::Tween> avatarGlide_;
    // Keep the textures of some dialogs loaded, so that these open without a delay.
    std::vector<std::shared_ptr<Container>> prepared_;
    std::vector<BoosterButton*> boosterButtons_;
    std::shared_ptr<Booster> armed_, bought_; // bought_: set until the bought booster is used or dropped
    std::shared_ptr<BoosterCursor> cursor_;
    BubbleCell* target_ = nullptr;
    std::unique_ptr<rt::Owner> aiming_; // owns the timers and listeners that exist while a booster is armed
    bool aimingTouchBegan_ = false;
    double rearrangedAt_ = -1e9; // when the booster buttons last moved, in milliseconds
    bool scoreIsStale_ = false;
    bool harvestIsShown_ = false;
};

} // namespace hollyfen
