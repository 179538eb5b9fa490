#pragma once

#include "level/balls/storages/BasketBall.h"

#include <functional>

namespace hollyfen {

// A basket that covers one cell and collects one kind of vegetable. If a special piece hits the basket before it is full, all
// vegetables fall out.
class MiniBasketBall : public BasketBall {
public:
    static constexpr double OVERTURN_TIME = 2, DROP_OUT_TIME = 1; // seconds

    bool isLarge() const override { return false; }
    void overturn(); // does nothing if the basket is full or still rocking

protected:
    Layout layout() const override;
    StickerPlace getStickersMock(std::size_t) const override { return {1, {0, -8}}; }

private:
    void leap(BubbleField& field);
    void jumpUpAndLand(const std::function<void()>& onLanding);
    void tipOver();
    static void dropFromBasket(rt::DisplayObject& vegetable);

    bool overturnInProcess_ = false;
};

} // namespace hollyfen
