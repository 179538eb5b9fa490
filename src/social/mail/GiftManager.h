#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Value.h"

#include <string>
#include <vector>

namespace hollyfen {

struct Gift {
    static constexpr const char* FROM_THE_GAME = "0";

    int r_id = 0;
    std::string user_id; // of the sender
    int price = 0;       // what he has paid for it
};

// The gifts that lie unopened at the game server. Only the server knows what is in them.
class GiftManager {
public:
    static GiftManager& instance();

    const rt::Value gift_to_buy; // what is sent and wished for through the game services: one life

    // `list`: all gifts, in place of the last list. `gift_content`: what was in the one that has just been opened.
    void setData(const rt::Value& data);
    std::vector<Gift> gifts() const; // of known friends and of the game; a guest has none
    void openGift(const Gift& gift, OwnedCall<> callback, OwnedCall<> failed);

private:
    GiftManager();
    std::vector<Gift> gifts_;
};

} // namespace hollyfen
