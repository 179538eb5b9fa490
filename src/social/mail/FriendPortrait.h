#pragma once

#include "toolkit/ImageLoaderA.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// Loads a friend's photo and shows it in the child "portrait" of a list row. A list may have hundreds of rows, so each photo is
// only loaded when its row becomes visible for the first time.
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
