#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

class BubbleCell;
class CauldronJugCursor;
class ShakyItemAnimation;
class SkelCauldron;
class SkelCauldronJug;

// Brews a potion from two kinds of vegetables. The player carries its jug to a piece, which becomes a special one; that costs no
// move. After its last potion the cauldron collects itself.
class CauldronBall : public StorageBall {
public:
    void init(const std::string& key, const LevelData::Storage& config) override;
    bool collectItem(int ballType, BubblePosition from) override;
    bool isComplete() const override { return false; }
    void playDestroy() override;

    bool isBoiling() const;
    bool isReadyToUse() const;
    bool hasCellToPourOn() const;            // a jug that is taken up cannot be put back
    void beginUsePhase();                    // on a locked field; the jug follows the player until it is poured
    int charges() const { return charges_; } // potions not yet brewed

protected:
    void created() override;
    void initStickers() override;
    void destruct() override;
    void shake() override;

private:
    void setCharges(int charges);
    void fadeStickers(double alpha);
    void finishBrewing();
    void onStageTouch(rt::TouchEvent& event);
    void usePotionOnCell(BubbleCell& cell);
    void applyPotion(BubbleCell& cell);
    void onJugHidden();
    void finishUsePhase();

    int charges_ = 0;
    std::shared_ptr<StorageSticker> chargesSticker_;
    std::shared_ptr<SkelCauldron> cauldron_;
    std::shared_ptr<SkelCauldronJug> jug_;
    std::shared_ptr<CauldronJugCursor> jugCursor_; // lies in the level, over the field
    std::string potionType_;
    std::shared_ptr<ShakyItemAnimation> wobble_;
};

} // namespace hollyfen
