#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"

namespace hollyfen {

class MinerField;
class MinesweeperGamePanel;

// One visit to the mini-game, from the first game to the way back to the map: backdrop, field and panel, and what follows a win,
// a loss or giving up. Each game is reported once at most. Others reach it through `MinesweeperManager`.
class MinesweeperScreen : public rt::Sprite {
public:
    MinesweeperScreen();
    ~MinesweeperScreen() override;

    void start(); // once it is on the stage
    MinerField& engine() const { return *engine_; }
    rt::Rect fieldBounds() const;
    bool isLeaving() const { return state_ == State::Leaving; }
    void applyBooster(int booster, rt::Point point);
    void closeGame();

protected:
    void created() override;

private:
    // Won and Lost wait for the stars that still fly; Reported waits for the player's choice after a loss.
    enum class State { Playing, Won, Lost, Reported, Leaving };

    void createBackdrop();
    void listen();
    void onResize();
    void layFieldOut();
    void onElementTouch(rt::TouchEvent& event);

    void onFirstExplosion();
    void continueGame();
    void looseGame();
    void onExplosion();
    void onWin();
    void endWhenStarsAreIn();
    void playAgain();
    void restartGame();
    void hideGame();
    void destroyGame();

    rt::DisplayPtr backdrop_, fieldBackground_;
    rt::SpritePtr game_, field_, cells_; // the game holds the field and the panel, the field its background and the cells
    std::unique_ptr<MinerField> engine_;
    std::shared_ptr<MinesweeperGamePanel> panel_;
    State state_ = State::Playing;
};

} // namespace hollyfen
