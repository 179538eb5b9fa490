#pragma once

#include "runtime/display/Sprite.h"

namespace rt {
class Text;
}

namespace hollyfen {

// A sticker on a basket, cauldron or pizza. It shows one kind of piece that is needed, and how many of these pieces are still
// missing. Without its icon, a sticker can also show another number, such as a snail's hit points. The pivot is the centre of the
// sticker.
class StorageSticker : public rt::Sprite {
public:
    explicit StorageSticker(int type = 0, double sizeFactor = 1, bool isPizza = false)
        : pieceType_(type), sizeFactor_(sizeFactor), isPizza_(isPizza) {}

    void setCount(int count);
    void hideStickerBody();                   // hides the icon but not the number
    void setBackground(rt::TexturePtr plate); // shows a background picture instead of the icon, and centres the number on it

    std::string shownCountText() const; // empty if no number is visible
    bool isChecked() const { return checkMark_ != nullptr; }

protected:
    void onCreated() override;

private:
    void addIcon();
    void addCountText();
    void showCheckMark();

    int pieceType_;
    double sizeFactor_; // 1: normal size
    bool isPizza_;      // true if the sticker is on a pizza, which shows a collected topping instead of a check mark
    rt::DisplayObjectPtr icon_, checkMark_;
    std::shared_ptr<rt::Text> countText_; // the number; null if the sticker shows a butterfly, because it then has no number
};

} // namespace hollyfen
