#pragma once

#include "toolkit/ImageLoaderA.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// The photo in the child "portrait" of a row. A list may have hundreds of rows, so it is fetched when its row first comes in
// sight.
class FriendPortrait {
public:
    explicit FriendPortrait(std::string address) : address_(std::move(address)) {}
    void showIn(const Container& row) {
        if (address_.empty()) return;
        ImageLoaderA::loadAva(std::exchange(address_, {}), row.getChild<Container>("portrait").getChild<rt::Sprite>("photo"));
    }

private:
    std::string address_;
};

} // namespace hollyfen
