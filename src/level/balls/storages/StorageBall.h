#pragma once

#include "data/LevelData.h"
#include "level/balls/storages/StorageBallPart.h"

namespace hollyfen {

// Baskets, cauldron and pizza: they take what is matched beside them until they are full. Not built yet.
class StorageBall : public StorageBallPart {
public:
    StorageBall() { storageBall = this; }
    virtual void init(const std::string& key, const LevelData::Storage&) { storageID = key; }
    std::string storageID;                        // its key in the level: column, then row
    virtual bool isLarge() const { return true; } // 2 by 2 cells
    virtual bool isComplete() const { return false; }
    bool isFrozen() const { return false; }
    virtual bool collectItem(int, BubblePosition) { return false; }
    virtual BubbleActionsPack collectStorage() { return {}; } // one collect for each of its cells, the first time only
};

inline bool StorageBallPart::isCauldron() const {
    return type == BallType::CAULDRON || (storageBall && storageBall->type == BallType::CAULDRON);
}
inline bool StorageBallPart::isPizza() const {
    return type == BallType::PIZZA || (storageBall && storageBall->type == BallType::PIZZA);
}

} // namespace hollyfen
