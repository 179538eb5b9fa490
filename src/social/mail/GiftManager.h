#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

struct Gift {
    static constexpr const char* FROM_THE_GAME = "0";

    int r_id = 0;
    std::string user_id; // the sender's id
    int price = 0;       // what the sender has paid for the gift
};

// The player's unopened gifts. They are stored on the game server, and only the server knows what is in them.
class GiftManager {
public:
    static GiftManager& instance();

    // The gift that players send and request through the game services: one life.
    const rt::Value gift_to_buy;

    // `list` replaces the current list of gifts. `gift_content` is the content of the gift that was just opened, and is shown to
    // the player.
    void setData(const rt::Value& data);
    std::vector<Gift> gifts() const; // gifts from known friends and from the game; empty for a guest
    void openGift(const Gift& gift, OwnedCall<> callback, OwnedCall<> failed);

private:
    GiftManager();
    std::vector<Gift> gifts_;
};

} // namespace hollyfen
