#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

// A pizza with eight sectors. Each sector accepts a piece only from the cell that it faces. The pizza turns by one sector after
// every move. When all toppings are on it, it is fried and collected.
class PizzaBall : public StorageBall {
public:
    static constexpr int COUNT_PIECE = 8;

    // Turns the pizza clockwise by one sector. Each sector accepts pieces from its new cell immediately, before the animation
    // ends.
    void rotate();
    BubbleActionsPack collectStorage() override;

protected:
    void created() override;
    void fillItemsList(const LevelData::Storage& config) override;
    void initStickers() override;
    std::optional<std::size_t> getItemIndex(int ballType, BubblePosition from) const override;
    void putItemToStorage(std::size_t item) override;

private:
    void setRotationAndPositionStikers();
    void pulse(double seconds);
    void steam();
    void fry();

    rt::SpritePtr stuffingItems_, steamOverPizza_; // the toppings; the steam
    int rotation_ = 0;                             // number of turns so far
};

} // namespace hollyfen
