#pragma once

#include "runtime/display/Sprite.h"

#include <functional>

namespace hollyfen {

class SkelCauldronJug;

// The jug in the player's hand.
class CauldronJugCursor : public rt::Sprite {
public:
    explicit CauldronJugCursor(std::shared_ptr<SkelCauldronJug> jug) : jug_(std::move(jug)) {}

    void moveTo(rt::Point stagePoint);
    // Pours where the cursor is. Neither is called once the cursor is freed; `onHidden` may free it.
    void usePotion(std::function<void()> onEffect, std::function<void()> onHidden);
    std::shared_ptr<SkelCauldronJug> extractJug();

protected:
    void created() override;

private:
    void glideJug(rt::Point to);
    void onJugTipped();

    std::shared_ptr<SkelCauldronJug> jug_;
    std::function<void()> useCompleteCallback_, hideCompleteCallback_;
};

} // namespace hollyfen
