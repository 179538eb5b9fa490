#pragma once

#include "runtime/display/Sprite.h"

#include <functional>

namespace hollyfen {

class SkelCauldronJug;

// The full jug that the player has taken from a cauldron. The jug follows the mouse pointer until the potion is poured.
class CauldronJugCursor : public rt::Sprite {
public:
    explicit CauldronJugCursor(std::shared_ptr<SkelCauldronJug> jug) : jug_(std::move(jug)) {}

    void moveTo(rt::Point stagePoint);
    // Pours the potion at the position of this object. `changePiece` is called when the potion has been poured. `continueGame` is
    // called when the jug has disappeared.
    void usePotion(std::function<void()> changePiece, std::function<void()> continueGame);
    std::shared_ptr<SkelCauldronJug> extractJug();

protected:
    void onCreated() override;

private:
    void glideJug(rt::Point to);
    void onJugTipped();

    std::shared_ptr<SkelCauldronJug> jug_;
    std::function<void()> useCompleteCallback_, hideCompleteCallback_;
};

} // namespace hollyfen
