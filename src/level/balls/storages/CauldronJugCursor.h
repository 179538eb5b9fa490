#pragma once

#include "runtime/display/Sprite.h"

#include <functional>

namespace hollyfen {

class SkelCauldronJug;

// A full jug that follows the mouse or finger until the player pours the potion.
class CauldronJugCursor : public rt::Sprite {
public:
    explicit CauldronJugCursor(std::shared_ptr<SkelCauldronJug> jug) : jug_(std::move(jug)) {}

    void moveTo(rt::Point stagePoint);
    // `onEffect`: called when the potion has been poured; `onHidden`: called when the jug has disappeared.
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
