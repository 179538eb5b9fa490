#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

class BubbleCell;
class CauldronJugCursor;
class ShakyItemAnimation;
class SkelCauldron;
class SkelCauldronJug;

// A cauldron that brews a potion from two kinds of vegetables. The player pours the potion from a jug onto a piece, which turns
// the piece into a bomb and costs no move. After its last potion, the cauldron is collected.
class CauldronBall : public StorageBall {
public:
    void init(const std::string& key, const LevelData::Storage& config) override;
    bool collectItem(int ballType, BubblePosition from) override;
    bool isComplete() const override { return false; }
    void playDestroy() override;

    bool isBoiling() const;
    bool isReadyToUse() const;
    // Must be checked before beginUsePhase(), because the player cannot put the jug back.
    bool hasCellToPourOn() const;
    // Gives the jug to the player until the potion is poured. The field must be locked before.
    void beginUsePhase();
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
    std::shared_ptr<CauldronJugCursor> jugCursor_; // child of the level, drawn over the field
    std::string potionType_;
    std::shared_ptr<ShakyItemAnimation> wobble_;
};

} // namespace hollyfen
