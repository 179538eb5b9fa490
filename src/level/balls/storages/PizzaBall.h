#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

// A pizza with eight sectors, which turns by one sector after every move. Each sector accepts pieces only from the neighbouring
// cell that it faces.
class PizzaBall : public StorageBall {
public:
    static constexpr int COUNT_PIECE = 8;

    // Turns the pizza clockwise by one sector, unless a cell of the pizza is frozen. The rotation counts immediately, although
    // its animation takes longer.
    void rotate();
    BubbleActionsPack collectStorage() override;

protected:
    void onCreated() override;
    void fillItemsList(const LevelData::PieceStorage& config) override;
    void initStickers() override;
    std::optional<std::size_t> getItemIndex(int ballType, BubblePosition from) const override;
    void putItemToStorage(std::size_t item) override;

private:
    int sectorOfTopping(std::size_t topping) const;
    void finishRotation();
    void setRotationAndPositionStikers();
    void pulse(double seconds);
    void emitSteam();
    void playFryingAnimation();

    rt::SpritePtr stuffingItems_, steamOverPizza_; // the layers of the toppings and of the steam
    int sectorsTurned_ = 0;                        // number of sectors by which the pizza has turned so far
};

} // namespace hollyfen
