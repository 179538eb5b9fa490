#pragma once

#include "data/LevelData.h"
#include "level/balls/storages/StorageBallPart.h"
#include "level/balls/storages/StorageListItem.h"

namespace hollyfen {

class StorageSticker;

// Base class of baskets, cauldrons and pizzas, which collect the pieces that are cleared in neighbouring cells. The position of a
// storage is its top left cell.
class StorageBall : public StorageBallPart {
public:
    StorageBall() { storageBall = this; }
    // Tells the storage which pieces it must collect. `key` becomes the storageID().
    virtual void init(const std::string& key, const LevelData::PieceStorage& config);
    const std::string& storageID() const { return storageID_; } // column and row as two digits, for example "35"

    virtual bool isLarge() const { return true; }        // true if the storage covers 2 by 2 cells; false: one cell
    virtual bool isComplete() const { return isFull(); } // true if the storage can leave the field now
    bool isFull() const;
    bool isFrozen() const; // true if any cell of the storage is frozen

    bool needsItem(int ballType, BubblePosition from) const;
    virtual bool collectItem(int ballType, BubblePosition from); // returns true if the storage accepted the piece
    // Returns one COLLECT action for each cell of the storage. A second call returns an empty pack.
    virtual BubbleActionsPack collectStorage();

    const std::vector<StorageListItem>& items() const { return itemsList_; }
    StorageSticker& stickerAt(std::size_t item) const { return *itemStickers_[item]; }

protected:
    static constexpr std::size_t MAX_PIECE_KINDS = 3; // a basket or cauldron asks for at most three kinds of pieces
    struct StickerPlace {
        double size;
        rt::Point position;
    };

    void onCreated() override;
    virtual void fillItemsList(const LevelData::PieceStorage& config);
    virtual void initStickers();
    virtual StickerPlace getStickersMock(std::size_t item) const;
    // Returns the index of the entry in items() that asks for a piece of this type; nullopt: no entry does. Pizzas also check
    // `from`, the piece's cell, because each topping must come from a certain neighbouring cell.
    virtual std::optional<std::size_t> getItemIndex(int ballType, BubblePosition from) const;
    // Shows that the storage has collected one more piece. The parameter is the index of the piece's entry in items().
    virtual void putItemToStorage(std::size_t) {}

    StorageSticker& addSticker(std::size_t item, double size);
    void resetCounters();
    std::vector<BubblePosition> getStorageParts() const;

    rt::SpritePtr view_;         // derived classes add their images here
    rt::SpritePtr stickerLayer_; // derived classes add this layer to view_

private:
    std::string storageID_;
    bool alreadyCollected_ = false;
    std::vector<StorageListItem> itemsList_;
    std::vector<std::shared_ptr<StorageSticker>> itemStickers_; // one sticker for each entry of itemsList_, in the same order
};

} // namespace hollyfen
