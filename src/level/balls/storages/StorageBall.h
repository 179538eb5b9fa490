#pragma once

#include "data/LevelData.h"
#include "level/balls/storages/StorageBallPart.h"
#include "level/balls/storages/StorageListItem.h"

namespace hollyfen {

class StorageSticker;

// Base class of baskets, cauldrons and pizzas. A storage collects pieces that are cleared beside it. When it is full, it leaves
// the field. Its position is the top left cell of its block.
class StorageBall : public StorageBallPart {
public:
    StorageBall() { storageBall = this; }
    // Must be called after the storage's parts were added to the field.
    virtual void init(const std::string& key, const LevelData::Storage& config);
    const std::string& storageID() const { return storageID_; } // key in the level data: column, then row

    virtual bool isLarge() const { return true; }        // true: 2 by 2 cells; false: one cell
    virtual bool isComplete() const { return isFull(); } // true if the field may collect the storage
    bool isFull() const;
    bool isFrozen() const; // true if any of its cells is frozen

    bool wants(int ballType, BubblePosition from) const;
    virtual bool collectItem(int ballType, BubblePosition from); // returns true if the storage accepted the piece
    // Returns one collect action for each cell of the storage. Returns nothing after the first call.
    virtual BubbleActionsPack collectStorage();

    const std::vector<StorageListItem>& items() const { return itemsList_; }
    StorageSticker& stickerAt(std::size_t item) const { return *stickersView_[item]; }

protected:
    static constexpr std::size_t MOST_KINDS = 3; // most kinds that a basket or cauldron can ask for
    struct StickerPlace {
        double size;
        rt::Point at;
    };

    void created() override;
    virtual void fillItemsList(const LevelData::Storage& config);
    virtual void initStickers();
    virtual StickerPlace getStickersMock(std::size_t item) const;
    // Returns the index of the item that counts pieces of this type from this cell. None: the storage does not ask for such a
    // piece.
    virtual std::optional<std::size_t> getItemIndex(int ballType, BubblePosition from) const;
    virtual void putItemToStorage(std::size_t) {} // shows one more collected piece of this item

    // Returns an item's entry in a layout table. The table has one row for each possible number of kinds.
    template <class Place>
    const Place& placeOf(const Place (&table)[MOST_KINDS][MOST_KINDS], std::size_t item) const {
        return table[itemsList_.size() - 1][item];
    }
    StorageSticker& addSticker(std::size_t item, double size);
    void resetCounters();
    std::vector<BubblePosition> getStorageParts() const;

    rt::SpritePtr view_;     // derived classes add their images here
    rt::SpritePtr stickers_; // derived classes add it to view_

private:
    std::string storageID_;
    bool alreadyCollected_ = false;
    std::vector<StorageListItem> itemsList_;
    std::vector<std::shared_ptr<StorageSticker>> stickersView_; // by index of the item
};

} // namespace hollyfen
