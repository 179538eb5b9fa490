#pragma once

#include "toolkit/containers/Container.h"

#include <optional>

namespace hollyfen {

class BoosterButton;
class SettingsPanelMobile;

// The controls around the field of the minesweeper mini-game, for example the score, the booster bar and the hint button. The
// coordinates are interface units (see `Dim`).
class MinesweeperGamePanel : public Container {
public:
    static constexpr int BOOSTER_BUTTON_WIDTH = 120;
    static inline MinesweeperGamePanel* currentInstanse = nullptr; // null while the mini-game is not open

    explicit MinesweeperGamePanel(std::function<bool()> mayHint) : canShowHint_(std::move(mayHint)) {}
    void destruct() override;

    // Shows the number of remaining mines immediately. The displayed score rises later, when the flying stars reach the bucket
    // that collects them.
    void updateScore(int score, int minesLeft);
    void setFinalScore(int score);
    void restart();
    // Enables the hint button and the rules button, unless a booster is selected or the field is locked.
    void enableButtons() { setHintAndRulesEnabled(canUseButtons()); }
    void disableButtons() { setHintAndRulesEnabled(false); }
    void askToQuit(); // asks whether the player wants to give up the game; does nothing while the field is locked

    void addStars(rt::Point stagePoint, int count = 1, bool fromMine = false);
    bool collectedAllStas() const { return starsInFlight_ == 0; }
    static rt::Point getTargetPointStar();

    // -- MinesweeperGamePanel_boosters.cpp
    rt::Sprite& boosterLayer() const { return *boosterLayer_; }
    void updateBoosters();
    void setBoosterButtonSelected(std::string_view name, bool selected);
    void selectBoosterTarget(rt::Point posOnField);

    // -- MinesweeperGamePanel_layout.cpp
    static rt::Rect roomForField(); // returns the free space between the booster bar and the other controls
    void setFieldBounds(const rt::Rect& bounds) { fieldBounds_ = bounds; }
    void resize();

protected:
    std::string parseUIClass() const override { return "GamePanelMines"; }
    void onCreated() override;

private:
    Container& hintPanel() const { return getChild<Container>("panel_tips"); }
    void createSettingsPanel();
    void createHintPanel();
    void createGoldDisplay();
    void showGold();
    void showScore(int score);
    bool canUseButtons() const; // true if no booster is selected and the field is not locked
    void setHintAndRulesEnabled(bool on);
    void setHintEnabled(bool on);
    void onBuyHint();
    void updateGoldFromSave();
    static bool hasGoldForHint();
    void buyHint();
    void onStarArrived();

    void createBoosters();
    void setBoosterTarget(std::optional<rt::Point> posOnField);
    void onBoosterAcceptButton();

    void layOutPortrait();
    void scaleGoldAndRulesButton(const rt::Rect& hint, double hintScale);
    void placeGoldAndRulesButton(const rt::Rect& hint);
    void layOutLandscape();
    void scaleControlsForColumn(double columnWidth);
    void placeControlsInColumn(double columnWidth);
    void placeSettingsPanel();
    void placeBoosterBar();
    void updateSelectionButtons();
    void placeSelectedBooster();

    std::function<bool()> canShowHint_;
    rt::Rect fieldBounds_, defaultHintPanelBounds_;
    double defaultGoldPanelScale_ = 1; // scale of the gold display in the layout file
    rt::SpritePtr starLayer_, boosterLayer_;
    std::shared_ptr<SettingsPanelMobile> settingsPanel_;
    std::vector<BoosterButton*> boosterButtons_;
    BoosterButton* selectedButton_ = nullptr;
    std::optional<rt::Point> boosterTarget_;
    int starsInFlight_ = 0, starsArrived_ = 0;
    int score_ = 0; // the real score; the displayed score reaches it when all stars have arrived
};

} // namespace hollyfen
