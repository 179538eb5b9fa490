#pragma once

#include "toolkit/containers/Container.h"

namespace hollyfen {

// A tile in the lobby with which the player selects a difficulty. It shows the number of mines and the score of a won game.
class MinesweeperDifficult : public Container {
public:
    explicit MinesweeperDifficult(int difficulty) : difficulty_(difficulty) {}
    int difficulty() const { return difficulty_; }
    void setSelected() { showSelected(true); }
    void removeSelect() { showSelected(false); }

protected:
    std::string parseUIClass() const override { return "DifficultLevel"; }
    void onCreated() override;

private:
    void showSelected(bool on);

    const int difficulty_;
};

} // namespace hollyfen
