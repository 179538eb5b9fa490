#include "world/People.h"

#include "runtime/store/Files.h"

#include <algorithm>
#include <ctime>

namespace world {
namespace {

constexpr int lifeRefillSeconds = 1500, day = 86400; // seconds
constexpr int firstFriendId = 100001, firstInvitableFriendId = 200001;

// Female and male names alternate. To test the game's text fields, some names are in Cyrillic letters, and some are very long.
constexpr const char* firstNames[] = {"Robin", "Tom",    "Anna",  "Luca",  "Ольга",        "Пётр",  "Chloé", "Jonas",
                                      "Inês",  "Mateo",  "Hazel", "Oscar", "Maximiliane",  "Bruno", "Ivy",   "Hugo",
                                      "Greta", "Сергей", "Nora",  "Felix", "Marie-Hélène", "Sam"};
constexpr const char* lastNames[] = {"Green", "Miller", "Berg",    "Rossi",  "Moreau",  "Fields",           "Silva",
                                     "Brook", "Keller", "Navarro", "Meadow", "Bonnard", "Featherstonehaugh"};

Value getOrCreateRecord(Value parent, const std::string& name) {
    if (!parent.has(name)) parent.set(name, Value::record());
    return parent[name];
}

// Returns the number from which the person's name and other properties are derived, for example 1 for the id 100001.
unsigned numberFromId(const std::string& id) { return unsigned(std::strtoull(id.c_str(), nullptr, 10) % 100'000); }

Value getOrCreatePerson(World& world, const std::string& network, const std::string& id, PersonKind kind) {
    Value people = getOrCreateRecord(world.serverData("people"), network);
    if (const Value known = people[id]; known.isRecord()) return known;
    unsigned n = numberFromId(id);
    // Otherwise, the friends 100001 (a player) and 200001 (invitable) would have the same name.
    constexpr unsigned difference = 110; // any number would do that is not a multiple of the number of last names
    if (kind == PersonKind::Invitable) n += difference;
    const Value made =
        Value::record({{"id", id},
                       {"first_name", firstNames[n % std::size(firstNames)]},
                       {"last_name", lastNames[n % std::size(lastNames)]},
                       {"female", n % 2 == 0},
                       {"birthday", Value::record({{"day", 1 + n % 28}, {"month", 1 + n % 12}, {"year", 1970 + n % 35}})},
                       {"online", n % 3 == 1},
                       {"plays", kind == PersonKind::Player},
                       {"friends", Value::list()}});
    people.set(id, made);
    return made;
}

void befriend(const Value& one, const Value& other) {
    if (other["friends"].indexOf(one["id"]) >= 0) return;
    other["friends"].push(one["id"]);
    one["friends"].push(other["id"]);
}

std::string timeText(std::time_t time) {
    std::tm parts{};
    char text[32];
    return {text, std::strftime(text, sizeof text, "%F %T", localtime_r(&time, &parts))};
}

Value createAccount(const std::string& id) {
    constexpr int maxLives = 5;
    const Value user = Value::record({{"user_id", id},
                                      {"level", 1},
                                      {"life", maxLives},
                                      {"max_life", maxLives},
                                      {"life_time", World::now()}, // refillLives() explains these two members
                                      {"my_time", 0},
                                      {"coins", 30},
                                      {"hero", 0},
                                      {"register", timeText(World::now())},
                                      {"first_vip", 0},
                                      {"first_vip_duration", 14 * day}});
    Value made = Value::record({{"user", user}, {"last_visit", World::now()}});
    for (const char* list : {"user_boosters", "levels", "mail_in", "mail_out", "friends_lock", "user_lock"})
        made.set(list, Value::list());
    // Add an entry with a count of 0 for the boosters (1 to 5), and for some amulets and purchases.
    for (const int item : {1, 2, 3, 4, 5, 101, 102, 103, 104, 105, 106, 107}) getOrCreateItem(made, item);
    return made;
}

// Adds the lives that the player has got since the last call: one life after each `lifeRefillSeconds`, up to the maximum.
// `life_time` is the time when the player got the last life. `my_time` is the number of seconds until the next life.
void refillLives(Value user) {
    const std::int64_t now = World::now(), maxLives = user["max_life"].integer();
    const std::int64_t lastRefill = std::min(now, user["life_time"].longInteger());
    const std::int64_t newLives = (now - lastRefill) / lifeRefillSeconds;
    const std::int64_t lives = std::min(maxLives, user["life"].integer() + newLives);
    const bool isFull = lives == maxLives;
    const std::int64_t refillTime = isFull ? now : lastRefill + newLives * lifeRefillSeconds;
    user.set("life", lives);
    user.set("life_time", refillTime);
    user.set("my_time", isFull ? 0 : refillTime + lifeRefillSeconds - now);
}

// Updates the remaining time of amulets and subscriptions, and removes them when this time is over.
void updateExpiringItems(const Value& items) {
    for (Value item : items.items()) {
        const std::int64_t buyTime = item["buyTime"].longInteger(), validity = item["expiresDefault"].longInteger();
        const bool expires = buyTime != 0 && validity != 0;
        if (!expires) continue;
        const std::int64_t secondsLeft = std::max<std::int64_t>(0, buyTime + validity - World::now());
        item.set("days", secondsLeft); // the game expects seconds, although the member is called "days"
        if (secondsLeft == 0) item.set("count", 0);
    }
}

// Marks all levels below `reached` as won. The scores from 100 to 169 differ between the players.
void passLevels(const Value& account, int reached) {
    account["user"].set("level", reached);
    const unsigned n = numberFromId(account["user"]["user_id"].text());
    for (int level = 1; level < reached; ++level)
        account["levels"].push(Value::record({{"level_id", level}, {"score", 100 + (n * 37 + unsigned(level) * 23) % 70}}));
}

void addPlayingFriend(World& world, const Player& player, const std::string& friendId) {
    befriend(person(world, player.network, player.id), getOrCreatePerson(world, player.network, friendId, PersonKind::Player));
    if (hasAccount(world, player.network, friendId)) return;
    const unsigned n = numberFromId(friendId);
    // The levels of new friends are: the player's level, 1 above, 1 below, 2 above, 2 below and so on.
    const int distance = int(n % 40 / 2) * (n % 2 == 0 ? 1 : -1);
    Value friendAccount = account(world, player.network, friendId);
    passLevels(friendAccount, std::clamp(player.level + distance, 1, highestLevel()));
    friendAccount.set("last_visit", World::now() - n % 8 * day);
    friendAccount.set("paying", n % 4 == 0 ? 1 : 0);
}

// Adds friends who play this game until the player has `player.friends` of them. Players from earlier calls of addPlayer() become
// friends first. Then new friends are created.
void addMissingFriends(World& world, const Player& player) {
    const Value profile = person(world, player.network, player.id);
    int missingFriends = player.friends - int(friendIds(profile, world, player.network, PersonKind::Player).size());
    const auto befriendIfMissing = [&](const std::string& id) {
        if (missingFriends <= 0 || id == player.id || profile["friends"].indexOf(id) >= 0) return;
        addPlayingFriend(world, player, id);
        --missingFriends;
    };
    const Value earlierPlayers = getOrCreateRecord(world.serverData("players"), player.network);
    for (const auto& [id, isPlayer] : earlierPlayers.members()) befriendIfMissing(id);
    for (int id = firstFriendId; missingFriends > 0; ++id) befriendIfMissing(std::to_string(id));
}

} // namespace

int highestLevel() {
    static const int last = [] {
        const Value locations = parseJson(rt::programFiles().read("data/locations.json").value_or(""));
        int highest = 0;
        for (const auto& [id, location] : locations.members()) highest = std::max(highest, location["to"].integer());
        return highest;
    }();
    return last;
}

void addPlayer(World& world, const Player& player) {
    const auto locked = world.lock();
    const Value profile = getOrCreatePerson(world, player.network, player.id, PersonKind::Player);
    if (!hasAccount(world, player.network, player.id)) {
        const Value newAccount = account(world, player.network, player.id);
        passLevels(newAccount, player.level);
        newAccount["user"].set("coins", player.gold);
    }
    addMissingFriends(world, player);
    for (int i = 0; i < player.invitableFriends; ++i) {
        const std::string id = std::to_string(firstInvitableFriendId + i);
        befriend(profile, getOrCreatePerson(world, player.network, id, PersonKind::Invitable));
    }
    getOrCreateRecord(world.serverData("players"), player.network).set(player.id, true);
    world.serverData("next logins").set(player.network, player.id); // see idOfNextPlayerToLogIn()
}

std::string idOfNextPlayerToLogIn(World& world, const std::string& network) {
    const auto locked = world.lock();
    if (!world.serverData("next logins").has(network)) addPlayer(world, {.network = network});
    return world.serverData("next logins")[network].text();
}

Value person(World& world, const std::string& network, const std::string& id) { return world.serverData("people")[network][id]; }

std::vector<std::string> friendIds(const Value& person, World& world, const std::string& network, PersonKind kind) {
    const Value people = world.serverData("people")[network], friends = person["friends"];
    std::vector<std::string> ids;
    for (const Value& id : friends.items()) {
        const bool plays = people[id.text()]["plays"].boolean();
        if (plays == (kind == PersonKind::Player)) ids.push_back(id.text());
    }
    return ids;
}

std::string photoUrlOf(const World& world, const Value& person) {
    return world.url(fmt::format("/pictures/faces/{}.png?female={:d}", person["id"].text(), person["female"].boolean()));
}

bool hasAccount(World& world, const std::string& network, const std::string& id) {
    return world.serverData("accounts")[network].has(id);
}

Value account(World& world, const std::string& network, const std::string& id) {
    const auto locked = world.lock();
    Value accounts = getOrCreateRecord(world.serverData("accounts"), network);
    if (!accounts.has(id)) accounts.set(id, createAccount(id));
    const Value his = accounts[id];
    refillLives(his["user"]);
    updateExpiringItems(his["user_boosters"]);
    return his;
}

Value getOrCreateItem(const Value& account, int id) {
    Value items = account["user_boosters"];
    for (const Value& item : items.items())
        if (item["booster_id"].integer() == id) return item;
    items.push(Value::record({{"booster_id", id}, {"user_id", account["user"]["user_id"]}, {"count", 0}}));
    return items.items().back();
}

void addAmount(Value record, const char* member, std::int64_t amount) {
    record.set(member, record[std::string_view(member)].longInteger() + amount);
}

void addLives(const Value& account, int count) {
    Value user = account["user"];
    refillLives(user);
    user.set("life", std::clamp(user["life"].integer() + count, 0, user["max_life"].integer()));
    refillLives(user); // updates the time until the next life
}

} // namespace world
