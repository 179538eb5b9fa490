#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"

namespace hollyfen {

class MinerField;
class MinesweeperGamePanel;

// The screen of the mini-game. It exists from the player's first game until the return to the map. The screen also handles what
// happens after the player has won, lost or given up. It reports each game to the server at most once. Other classes access the
// screen through `MinesweeperManager`.
class MinesweeperScreen : public rt::Sprite {
public:
    MinesweeperScreen();
    ~MinesweeperScreen() override;

    void start(); // must be called after the screen has been added to the stage
    MinerField& engine() const { return *engine_; }
    rt::Rect fieldBounds() const;
    bool isLeaving() const { return state_ == State::Leaving; }
    void applyBooster(int booster, rt::Point point);
    void closeGame();

protected:
    void created() override;

private:
    // Won, Lost: the game is over, but stars are still flying to the bucket. Reported: the server knows of the lost game, and the
    // player decides whether to play again.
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
    // `game_` contains `field_` and `panel_`; `field_` contains `fieldBackground_` and `cells_`.
    rt::SpritePtr game_, field_, cells_;
    std::unique_ptr<MinerField> engine_;
    std::shared_ptr<MinesweeperGamePanel> panel_;
    State state_ = State::Playing;
};

} // namespace hollyfen
