#pragma once

#include "data/LevelData.h"
#include "level/balls/storages/StorageBallPart.h"
#include "level/balls/storages/StorageListItem.h"

namespace hollyfen {

class StorageSticker;

// Baskets, cauldron and pizza: they take what is cleared beside them until they are full, and then leave the field. A storage
// stands on the top left cell of its block.
class StorageBall : public StorageBallPart {
public:
    StorageBall() { storageBall = this; }
    virtual void init(const std::string& key, const LevelData::Storage& config); // once its parts are on the field
    const std::string& storageID() const { return storageID_; }                  // its key in the level: column, then row

    virtual bool isLarge() const { return true; }        // 2 by 2 cells
    virtual bool isComplete() const { return isFull(); } // the field may collect it
    bool isFull() const;
    bool isFrozen() const; // any of its cells

    bool wants(int ballType, BubblePosition from) const;
    virtual bool collectItem(int ballType, BubblePosition from); // true when it was wanted
    virtual BubbleActionsPack collectStorage();                  // one collect for each of its cells, the first time only

    const std::vector<StorageListItem>& items() const { return itemsList_; }
    StorageSticker& stickerAt(std::size_t item) const { return *stickersView_[item]; }

protected:
    static constexpr std::size_t MOST_KINDS = 3; // of a basket or cauldron
    struct StickerPlace {
        double size;
        rt::Point at;
    };

    void created() override;
    virtual void fillItemsList(const LevelData::Storage& config);
    virtual void initStickers();
    virtual StickerPlace getStickersMock(std::size_t item) const;
    virtual std::optional<std::size_t> getItemIndex(int ballType, BubblePosition from) const; // the one that such an offer is for
    virtual void putItemToStorage(std::size_t) {}                                             // shows one more of this item

    // From a table with one row for each number of kinds.
    template <class Place>
    const Place& placeOf(const Place (&table)[MOST_KINDS][MOST_KINDS], std::size_t item) const {
        return table[itemsList_.size() - 1][item];
    }
    StorageSticker& addSticker(std::size_t item, double size);
    void resetCounters();
    std::vector<BubblePosition> getStorageParts() const;

    rt::SpritePtr view_;     // each kind fills it
    rt::SpritePtr stickers_; // each kind places it in the view

private:
    std::string storageID_;
    bool alreadyCollected_ = false;
    std::vector<StorageListItem> itemsList_;
    std::vector<std::shared_ptr<StorageSticker>> stickersView_; // by item
};

} // namespace hollyfen
