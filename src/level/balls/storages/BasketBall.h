#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

// A basket that collects one to three kinds of vegetables. Falling stars show the colours of the vegetables that are still
// missing.
class BasketBall : public StorageBall {
public:
    void init(const std::string& key, const LevelData::PieceStorage& config) override;

protected:
    struct Layout {
        const char *backTexture, *frontTexture;
        rt::Point stickersPosition, itemsPosition, starsPosition;
    };

    void onCreated() override;
    virtual Layout layout() const;
    void putItemToStorage(std::size_t item) override;

    rt::SpritePtr basketItems_; // the vegetables in the basket

private:
    void emitStars();

    rt::SpritePtr starLayer_;
};

} // namespace hollyfen
