#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

class BubbleCell;
class CauldronJugCursor;
class ShakyItemAnimation;
class SkelCauldron;
class SkelCauldronJug;

// A cauldron brews potions from two kinds of vegetables. The player pours a potion onto a piece, which becomes a special piece.
// This costs no move.
class CauldronBall : public StorageBall {
public:
    void init(const std::string& key, const LevelData::PieceStorage& config) override;
    bool collectItem(int ballType, BubblePosition from) override;
    bool isComplete() const override { return false; }
    void playDestroy() override;

    bool isBoiling() const;
    bool isReadyToUse() const;
    // Returns true if the potion can be poured onto a piece. Otherwise, do not call beginUsePhase(): the player would have to
    // carry the jug with the potion, and could neither pour the potion nor put the jug back.
    bool hasCellToPourOn() const;
    // Gives the jug to the player, who then has to pour the potion. The field must already be locked.
    void beginUsePhase();
    int charges() const { return charges_; } // number of potions that the cauldron still has to brew

protected:
    void onCreated() override;
    void initStickers() override;
    void onDispose() override;
    void shake() override;

private:
    void setCharges(int charges);
    void fadeStickersTo(double alpha);
    void finishBrewing();
    void onStageTouch(rt::TouchEvent& event);
    void usePotionOnCell(BubbleCell& cell);
    void applyPotion(BubbleCell& cell);
    void onJugHidden();
    void brewAgainOrLeaveField();

    int charges_ = 0;
    std::shared_ptr<StorageSticker> chargesSticker_;
    std::shared_ptr<SkelCauldron> cauldronClip_;
    std::shared_ptr<SkelCauldronJug> jug_;
    std::shared_ptr<CauldronJugCursor> jugCursor_; // a child of BubbleMain, drawn in front of the field
    std::string potionType_;
    std::shared_ptr<ShakyItemAnimation> wobbleAnimation_;
};

} // namespace hollyfen
