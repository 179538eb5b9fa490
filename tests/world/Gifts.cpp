#include "world/GameServer.h"

#include <algorithm>

// Simulates gifts between players. The account's member `gifts` contains all unopened gifts. The game learns the content of a
// gift only when the player opens it.
namespace world {
namespace {

void addGiftsToAnswer(CommandCall& call) {
    Value list = Value::list();
    const Value gifts = call.account["gifts"];
    for (const Value& gift : gifts.items())
        list.push(Value::record({{"r_id", gift["r_id"]}, {"user_id", gift["user_id"]}, {"price", gift["price"]}}));
    call.answer.set("gifts", Value::record({{"list", list}}));
}

// `name` is "seeds" (gold), "life", or "booster_" with the booster's id, such as "booster_2".
void addToAccount(const Value& account, const std::string& name, int amount) {
    if (name.starts_with("seeds")) addAmount(account["user"], "coins", amount);
    if (name == "life") addLives(account, amount);
    if (name.starts_with("booster_"))
        addAmount(getOrCreateItem(account, std::stoi(name.substr(name.find('_') + 1))), "count", amount);
}

// Opens a gift and adds its content to the account. Does nothing if the gift does not exist or was already opened.
void openGift(CommandCall& call) {
    Value gifts = call.account["gifts"];
    const bool hasEverReceivedGift = gifts.isList();
    if (!hasEverReceivedGift) return addGiftsToAnswer(call);
    const auto found =
        std::ranges::find(gifts.items(), call["r_id"].integer(), [](const Value& gift) { return gift["r_id"].integer(); });
    if (found == gifts.items().end()) return addGiftsToAnswer(call);
    const Value gift = *found, content = gift["content"];
    gifts.items().erase(found);
    for (const auto& [name, amount] : content.members()) addToAccount(call.account, name, amount.integer());
    addGiftsToAnswer(call);
    call.answer["gifts"].set("gift_content", Value::record({{"content", content}, {"sender", gift["user_id"]}}));
    call.addToAnswer({"user", "user_boosters"});
}

const Commands commands{{"auth", addGiftsToAnswer}, {"check_mail_in", addGiftsToAnswer}, {"open_gift", openGift}};

} // namespace

void sendGift(World& world, const std::string& network, const std::string& from, const std::string& to, Value content,
              int price) {
    const auto locked = world.lock();
    Value receiver = account(world, network, to);
    if (!receiver.has("gifts")) receiver.set("gifts", Value::list());
    addAmount(receiver, "gifts_sent", 1); // the number of gifts so far; also serves as the id of the new gift
    const Value giftId = receiver["gifts_sent"];
    receiver["gifts"].push(Value::record({{"r_id", giftId}, {"user_id", from}, {"price", price}, {"content", content}}));
}

} // namespace world
