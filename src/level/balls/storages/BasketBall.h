#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

// Asks for one to three kinds of vegetables. What it takes drops into it; stars fall over what it still wants.
class BasketBall : public StorageBall {
public:
    void init(const std::string& key, const LevelData::Storage& config) override;

protected:
    struct Layout {
        const char *back, *front; // pictures
        rt::Point stickers, items, stars;
    };

    void created() override;
    virtual Layout layout() const;
    void putItemToStorage(std::size_t item) override;

    rt::SpritePtr basketItems_; // the vegetables that it holds

private:
    void sparkle();

    rt::SpritePtr starfall_;
};

} // namespace hollyfen
