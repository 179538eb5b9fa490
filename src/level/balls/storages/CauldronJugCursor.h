#pragma once

#include "runtime/display/Sprite.h"

#include <functional>

namespace hollyfen {

class SkelCauldronJug;

// The jug while the player carries it. It follows the mouse or finger.
class CauldronJugCursor : public rt::Sprite {
public:
    explicit CauldronJugCursor(std::shared_ptr<SkelCauldronJug> jug) : jug_(std::move(jug)) {}

    void moveTo(rt::Point stagePoint);
    // Pours the potion at the cursor's position. `onEffect` is called when the potion has been poured, `onHidden` when the jug
    // has disappeared. `onHidden` may dispose the cursor. After the cursor was disposed, neither is called.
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
