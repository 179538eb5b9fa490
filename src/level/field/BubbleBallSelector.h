#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

class BaseBall;
class BubbleCell;

// The ring around the selected piece. Only one ring exists at a time; instance() creates it if necessary.
class BubbleBallSelector : public rt::Sprite {
public:
    static BubbleBallSelector& instance();
    // Replaces the ring around the selected piece, and destroys the previous ring. `ring` may be null.
    static void setInstance(std::shared_ptr<BubbleBallSelector> ring);

    void select(BaseBall& piece);
    void selectOnCell(const BubbleCell* cell);
    void selectOnMinesweeperCell(rt::Sprite* cellView);
    void unselect();
    void destroy();

protected:
    void onCreated() override;

private:
    void startPulse();
    void stopPulse();
    rt::PicturePtr selectionIcon_;
};

} // namespace hollyfen
