#include "world/GameServer.h"

#include <algorithm>

// Simulates requests between friends. A request stays in the member `mail_in` of the receiver's account until the receiver
// accepts it.
namespace world {
namespace {

enum RequestType { SendItem = 3, SendLife = 6, Daily = 1001, Invite = 1003 };
constexpr int goldItemId = 11;     // a request of the type SendItem sends gold if its `value` is 11
constexpr int lockSeconds = 86400; // seconds until the player can send the same kind of request to the same friend again

// `record` contains the parameters of a command, or a request in the mail. In spite of its name, `request_id` is a RequestType.
int requestTypeOf(const Value& record) { return record["request_id"].integer(); }

void lockFriend(const CommandCall& call, const std::string& friendId, int type) {
    const Value entry = Value::record(
        {{"user_id", call.id}, {"friend_id", friendId}, {"request_id", type}, {"until", World::now() + lockSeconds}});
    call.account["friends_lock"].push(entry);
    if (hasAccount(call.world, call.network, friendId)) call.accountOf(friendId)["user_lock"].push(entry.copy());
}

void addMailToAnswer(CommandCall& call) { call.addToAnswer({"mail_in", "mail_out"}); }

void addLocksToAnswer(CommandCall& call) {
    for (const std::string_view list : {"friends_lock", "user_lock"})
        std::erase_if(call.account[list].items(), [](const Value& lock) { return lock["until"].longInteger() <= World::now(); });
    call.addToAnswer({"friends_lock", "user_lock"});
}

void sendRequestToFriend(CommandCall& call, const std::string& friendId) {
    const int type = requestTypeOf(call.parameters);
    if (type != Daily) lockFriend(call, friendId, type);
    if (type != Invite) sendMail(call.world, call.network, call.id, friendId, type, call["value"].integer());
}

void requestFriend(CommandCall& call) {
    sendRequestToFriend(call, call["friend_id"].text());
    call.addToAnswer({"mail_out"});
}

void requestFriends(CommandCall& call) {
    for (const std::string& id : split(call["uids"].text())) sendRequestToFriend(call, id);
    call.addToAnswer({"mail_out"});
}

// Removes a request of this type from a list of mail. `member` contains the id of the other player. Returns false if there is no
// such request.
bool removeRequest(Value list, const char* member, const std::string& otherId, int type) {
    const auto found = std::ranges::find_if(list.items(), [&](const Value& mail) {
        return mail[std::string_view(member)].text() == otherId && requestTypeOf(mail) == type;
    });
    if (found == list.items().end()) return false;
    list.items().erase(found);
    return true;
}

// Accepts a friend's request. If the friend has sent a life, gold or an item, the player gets this present. If the request does
// not exist or was already accepted, the player gets nothing.
void acceptFriendRequest(CommandCall& call) {
    const std::string sender = call["friend_id"].text();
    const int type = requestTypeOf(call.parameters), value = call["value"].integer();
    if (removeRequest(call.account["mail_in"], "user_id", sender, type)) {
        removeRequest(call.accountOf(sender)["mail_out"], "to_user_id", call.id, type);
        const bool sendsGold = type == SendItem && value == goldItemId;
        if (type == SendLife) addLives(call.account, 1);
        if (sendsGold) addAmount(call.account["user"], "coins", 1);
        if ((type == SendItem && !sendsGold) || type == Daily) addAmount(getOrCreateItem(call.account, value), "count", 1);
    }
    call.addToAnswer({"user", "user_boosters", "mail_in"});
}

const Commands commands{
    {"auth", addMailToAnswer},
    {"auth", addLocksToAnswer},
    {"check_mail_in", addMailToAnswer},
    {"request_friend", requestFriend},
    {"request_friends", requestFriends},
    {"accept", acceptFriendRequest},
    {"addLock", [](CommandCall& call) { lockFriend(call, call["to_id"].text(), requestTypeOf(call.parameters)); }}};

} // namespace

void sendMail(World& world, const std::string& network, const std::string& from, const std::string& to, int requestType,
              int value) {
    const auto locked = world.lock();
    const Value mail = Value::record({{"user_id", from}, {"to_user_id", to}, {"request_id", requestType}, {"value", value}});
    account(world, network, to)["mail_in"].push(mail);
    account(world, network, from)["mail_out"].push(mail.copy());
}

} // namespace world
