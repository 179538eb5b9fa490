#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/Touch.h"

namespace hollyfen {

class MinerField;
class MinesweeperGamePanel;

// The screen of the minesweeper mini-game. If the player loses and plays again, the screen is reused. Other classes access it
// through `MinesweeperManager`.
class MinesweeperScreen : public rt::Sprite {
public:
    MinesweeperScreen();
    ~MinesweeperScreen() override;

    void start(); // must be called after the screen has been added to the stage
    MinerField& field() const { return *field_; }
    rt::Rect fieldBounds() const;
    bool isLeaving() const { return state_ == State::Leaving; }
    void applyBooster(int booster, rt::Point point);
    void closeGame();

protected:
    void onCreated() override;

private:
    enum class State {
        Playing,
        Won,            // stars may still be flying to the bucket
        Lost,           // stars may still be flying to the bucket
        NewGameOffered, // the loss was reported to the server, and a window offers a new game
        Leaving         // the screen is closing
    };

    void createBackdrop();
    void addListeners();
    void onResize();
    void layOutField();
    void onCellTouch(rt::TouchEvent& event);

    void onFirstExplosion();
    void continueGame();
    void looseGame();
    void onExplosion();
    void onWin();
    void endGameWhenNoStarsFly();
    void leaveAfterWin();
    void offerNewGame();
    void requestNewGame();
    void restartGame();
    void hideGame();
    void destroyGame();

    rt::DisplayObjectPtr backdrop_, fieldBackground_;
    // `gameLayer_` contains `fieldLayer_` and `panel_`; `fieldLayer_` contains `fieldBackground_` and `cellLayer_`.
    rt::SpritePtr gameLayer_, fieldLayer_, cellLayer_;
    std::unique_ptr<MinerField> field_;
    std::shared_ptr<MinesweeperGamePanel> panel_;
    State state_ = State::Playing;
};

} // namespace hollyfen
