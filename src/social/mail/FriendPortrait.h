#pragma once

#include "toolkit/ImageLoaderA.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// Shows a friend's photo in a row of a list. Loads the photo when the row becomes
// visible, because a list may have hundreds of rows.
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
