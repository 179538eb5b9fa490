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
    static void setInstance(std::shared_ptr<BubbleBallSelector> ring); // destroys the previous ring; `ring` may be null

    void select(BaseBall& piece);
    void selectOnCell(const BubbleCell* cell);
    void selectOnMinesweeperCell(rt::Sprite* cellView);
    void unselect();
    void destroy();

protected:
    void created() override;

private:
    void start();
    void stopPulse();
    rt::PicturePtr selectionIcon_;
};

} // namespace hollyfen
