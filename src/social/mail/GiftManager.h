#pragma once

#include "base/OwnedCallback.h"
#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

struct Gift {
    static constexpr const char* FROM_THE_GAME = "0"; // `user_id` of a gift that was not sent by a friend

    int r_id = 0;
    std::string user_id; // the sender's id
    int price = 0;       // price that the sender has paid for the gift; 0: the gift was free
};

// The gifts that the player has not opened yet. The game learns what a gift contains only when the player opens it.
class GiftManager {
public:
    static GiftManager& instance();

    // The only item that players can send or request through the device's game services: one life.
    const rt::Value gift_to_buy;

    // Handles a record from the game server. Members of `data`:
    // - `list`: the gifts that the player has not opened yet
    // - `gift_content`: the content of the gift that the player has just opened
    void setData(const rt::Value& data);
    std::vector<Gift> gifts() const; // the gifts from friends and from the game itself; empty if the player is a guest
    void openGift(const Gift& gift, OwnedCallback<> callback, OwnedCallback<> failed);

private:
    GiftManager();
    std::vector<Gift> gifts_;
};

} // namespace hollyfen
