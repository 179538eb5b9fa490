#pragma once

#include "toolkit/ImageLoaderA.h"
#include "toolkit/containers/Container.h"

namespace hollyfen {

// Shows a friend's photo in a row of a list. Loads the photo when the row becomes
// visible, because a list may have hundreds of rows.
class FriendAvatar {
public:
    explicit FriendAvatar(std::string address) : photoUrl_(std::move(address)) {}
    void showIn(const Container& row) {
        if (photoUrl_.empty()) return;
        ImageLoaderA::loadAva(std::exchange(photoUrl_, {}), row.getChild<Container>("portrait").getChild<rt::Sprite>("photo"));
    }

private:
    std::string photoUrl_;
};

} // namespace hollyfen
