#pragma once

#include "runtime/display/Picture.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

class BaseBall;
class BubbleCell;

// The ring on the selected piece. There is one, made when it is first asked for.
class BubbleBallSelector : public rt::Sprite {
public:
    static BubbleBallSelector& instance();
    static void setInstance(std::shared_ptr<BubbleBallSelector> ring); // none destroys the present one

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
