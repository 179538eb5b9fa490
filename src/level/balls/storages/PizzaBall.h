#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

// Eight sectors, each of which takes only from the cell that it faces. It turns after every move; with all toppings on it is
// fried and leaves.
class PizzaBall : public StorageBall {
public:
    static constexpr int COUNT_PIECE = 8;

    void rotate(); // one sector clockwise; it faces the next cells at once, the picture follows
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

    rt::SpritePtr stuffingItems_, steamOverPizza_; // toppings
    int rotation_ = 0;                             // turns made
};

} // namespace hollyfen
