#include "level/balls/storages/StorageBall.h"

#include "base/sound/MSound.h"
#include "base/sound/SoundManager.h"
#include "level/balls/storages/StorageSticker.h"
#include "level/field/BubbleField.h"
#include "runtime/anim/Clock.h"

#include <algorithm>

namespace hollyfen {

void StorageBall::onCreated() {
    StorageBallPart::onCreated();
    view_ = add(rt::make<rt::Sprite>());
    stickerLayer_ = rt::make<rt::Sprite>();
    stickerLayer_->setTouchable(false);
}

void StorageBall::init(const std::string& key, const LevelData::PieceStorage& config) {
    storageID_ = key;
    fillItemsList(config);
    initStickers();
}

void StorageBall::fillItemsList(const LevelData::PieceStorage& config) {
    for (const auto& [kind, count] : config.needs) itemsList_.emplace_back(kind, count);
}

// -- Stickers

// A storage is a basket, cauldron or pizza that collects pieces. It has a sticker for each kind of piece. The sticker shows how
// many of these pieces are missing. Returns the size and the position of one sticker. `item` is its number, starting with 0.
// Despite the name, this function is no mock for tests.
StorageBall::StickerPlace StorageBall::getStickersMock(std::size_t item) const {
    // Each entry contains the size of a sticker, and then its position {x, y} in pixels. The stickers stand side by side.
    static constexpr StickerPlace MOCK_STICKERS[][MAX_PIECE_KINDS] = {
        {{1, {0, 0}}},                              // for a storage that collects one kind of pieces
        {{1, {-18, 0}}, {1, {18, 0}}},              // for two kinds
        {{1, {-33, 0}}, {1, {0, 0}}, {1, {33, 0}}}, // for three kinds
    };
    const std::size_t kindCount = itemsList_.size();
    return MOCK_STICKERS[kindCount - 1][item];
}

void StorageBall::initStickers() {
    for (std::size_t i = 0; i < itemsList_.size(); ++i) {
        const StickerPlace place = getStickersMock(i);
        addSticker(i, place.size).setPosition(place.position.x, place.position.y);
    }
}

StorageSticker& StorageBall::addSticker(std::size_t item, double size) {
    const StorageListItem& wanted = itemsList_[item];
    const auto sticker = stickerLayer_->add(rt::make<StorageSticker>(wanted.ballType, size, isPizza()));
    sticker->setName("sticker" + std::to_string(wanted.ballType));
    sticker->setCount(wanted.requiredLeft);
    return *itemStickers_.emplace_back(sticker);
}

// -- Filling

std::optional<std::size_t> StorageBall::getItemIndex(int ballType, BubblePosition) const {
    const auto item = std::ranges::find(itemsList_, ballType, &StorageListItem::ballType);
    if (item == itemsList_.end()) return {};
    return std::size_t(item - itemsList_.begin());
}

bool StorageBall::needsItem(int ballType, BubblePosition from) const {
    const auto item = getItemIndex(ballType, from);
    return item && itemsList_[*item].requiredLeft > 0;
}

bool StorageBall::collectItem(int ballType, BubblePosition from) {
    if (!needsItem(ballType, from)) return false;
    const std::size_t item = *getItemIndex(ballType, from);
    stickerAt(item).setCount(--itemsList_[item].requiredLeft);
    putItemToStorage(item);
    return true;
}

void StorageBall::resetCounters() {
    for (std::size_t i = 0; i < itemsList_.size(); ++i) {
        itemsList_[i].reset();
        stickerAt(i).setCount(itemsList_[i].requiredLeft);
    }
}

bool StorageBall::isFull() const {
    return std::ranges::all_of(itemsList_, [](const StorageListItem& item) { return item.requiredLeft == 0; });
}

// -- Cells

std::vector<BubblePosition> StorageBall::getStorageParts() const {
    const auto [column, row] = *pos();
    if (!isLarge()) return {{column, row}};
    return {{column, row}, {column, row + 1}, {column + 1, row}, {column + 1, row + 1}};
}

bool StorageBall::isFrozen() const {
    const BubbleField* field = BubbleField::getInstance();
    if (!field || !pos()) return true;
    return std::ranges::any_of(getStorageParts(), [field](BubblePosition position) {
        return !position.isValid() || field->getCellByPosition(position).isFrozen();
    });
}

// A storage is a basket, cauldron or pizza. Called when the storage is complete and must leave the field. This function does not
// remove it yet. It returns a list of actions, one for each cell of the storage. The caller passes the list to BubbleAnimator,
// which then removes the storage from these cells.
BubbleActionsPack StorageBall::collectStorage() {
    // A storage can be collected only once.
    if (alreadyCollected_) return {};
    alreadyCollected_ = true;
    rt::clock().removeTweens(this); // stops the animation of the storage

    // Create the actions. "Collect" means: take the piece out of the cell `from`.
    BubbleActionsPack pack;
    for (const BubblePosition& position : getStorageParts()) {
        pack.push_back(std::make_shared<BubbleActionCollectVO>());
        pack.back()->from = position;
    }

    SoundManager::addPostSound(MSound::BASKET_COMPLETE);
    return pack;
}

} // namespace hollyfen
