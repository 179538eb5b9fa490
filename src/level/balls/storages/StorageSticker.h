#pragma once

#include "runtime/display/Sprite.h"

namespace rt {
class Text;
}

namespace hollyfen {

// A kind of piece and how many of it are still wanted; a check mark when none is. Its position is its middle.
class StorageSticker : public rt::Sprite {
public:
    explicit StorageSticker(int type = 0, double size = 1, bool isPizza = false) : type_(type), size_(size), isPizza_(isPizza) {}

    void setCount(int count);
    void hideStickerBody();              // leaves the number
    void setPlate(rt::TexturePtr plate); // in place of the kind, with the number in its middle

    std::string shownCount() const; // empty when there is no number to see
    bool isChecked() const { return checkMark_ != nullptr; }

protected:
    void created() override;

private:
    void addIcon();
    void addNumber();
    void dropCheckMark();

    int type_;
    double size_;
    bool isPizza_; // its topping tells that it is done
    rt::DisplayPtr sticker_, checkMark_;
    std::shared_ptr<rt::Text> count_; // none for a butterfly
};

} // namespace hollyfen
