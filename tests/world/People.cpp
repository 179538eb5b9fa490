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

unsigned numberFromId(const std::string& id) { return unsigned(std::strtoull(id.c_str(), nullptr, 10) % 100'000); }

Value getOrCreatePerson(World& world, const std::string& network, const std::string& id, bool plays) {
    Value people = getOrCreateRecord(world.serverData("people"), network);
    if (const Value known = people[id]; known.isRecord()) return known;
    const unsigned n = numberFromId(id) + (plays ? 0 : 110);
    const Value made =
        Value::record({{"id", id},
                       {"first_name", firstNames[n % std::size(firstNames)]},
                       {"last_name", lastNames[n % std::size(lastNames)]},
                       {"female", n % 2 == 0},
                       {"birthday", Value::record({{"day", 1 + n % 28}, {"month", 1 + n % 12}, {"year", 1970 + n % 35}})},
                       {"online", n % 3 == 1},
                       {"plays", plays},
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
    const Value user = Value::record({{"user_id", id},
                                      {"level", 1},
                                      {"life", 5},
                                      {"max_life", 5},
                                      {"life_time", World::now()},
                                      {"my_time", 0},
                                      {"coins", 30},
                                      {"hero", 0},
                                      {"register", timeText(World::now())},
                                      {"first_vip", 0},
                                      {"first_vip_duration", 14 * day}});
    Value made = Value::record({{"user", user}, {"last_visit", World::now()}});
    for (const char* list : {"user_boosters", "levels", "mail_in", "mail_out", "friends_lock", "user_lock"})
        made.set(list, Value::list());
    for (const int item : {1, 2, 3, 4, 5, 101, 102, 103, 104, 105, 106, 107}) getOrCreateItem(made, item);
    return made;
}

void refillLives(Value user) {
    const std::int64_t most = user["max_life"].integer(), since = std::min(World::now(), user["life_time"].longInteger());
    const std::int64_t earned = (World::now() - since) / lifeRefillSeconds,
                       life = std::min(most, user["life"].integer() + earned);
    user.set("life", life);
    user.set("life_time", life == most ? World::now() : since + earned * lifeRefillSeconds);
    user.set("my_time", life == most ? 0 : user["life_time"].longInteger() + lifeRefillSeconds - World::now());
}

void updateAmulets(const Value& items) {
    for (Value item : items.items()) {
        const std::int64_t bought = item["buyTime"].longInteger(), lasts = item["expiresDefault"].longInteger();
        if (bought == 0 || lasts == 0) continue;
        const std::int64_t left = std::max<std::int64_t>(0, bought + lasts - World::now());
        item.set("days", left);
        if (left == 0) item.set("count", 0);
    }
}

// Marks all levels below `reached` as won. The score of a won level is at least 100.
void passLevels(const Value& account, int reached, unsigned skill) {
    account["user"].set("level", reached);
    for (int level = 1; level < reached; ++level)
        account["levels"].push(Value::record({{"level_id", level}, {"score", 100 + (skill * 37 + unsigned(level) * 23) % 70}}));
}

void addPlayingFriend(World& world, const Player& of, const std::string& id) {
    const Value himself = getOrCreatePerson(world, of.network, id, true);
    befriend(person(world, of.network, of.id), himself);
    if (hasAccount(world, of.network, id)) return;
    const unsigned n = numberFromId(id);
    // The levels of new friends are: the player's level, 1 above, 1 below, 2 above, 2 below and so on.
    const int distance = int(n % 40 / 2) * (n % 2 == 0 ? 1 : -1);
    Value his = account(world, of.network, id);
    passLevels(his, std::clamp(of.level + distance, 1, highestLevel()), n);
    his.set("last_visit", World::now() - n % 8 * day);
    his.set("paying", n % 4 == 0 ? 1 : 0);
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
    const Value himself = getOrCreatePerson(world, player.network, player.id, true);
    if (!hasAccount(world, player.network, player.id)) {
        const Value his = account(world, player.network, player.id);
        passLevels(his, player.level, numberFromId(player.id));
        his["user"].set("coins", player.gold);
    }
    Value players = getOrCreateRecord(world.serverData("players"), player.network);
    int missing = player.friends - int(friendIds(himself, world, player.network, true).size());
    const auto meet = [&](const std::string& id) {
        if (missing <= 0 || id == player.id || himself["friends"].indexOf(id) >= 0) return;
        addPlayingFriend(world, player, id);
        --missing;
    };
    for (const auto& [id, joined] : players.members()) meet(id);
    int next = firstFriendId;
    while (missing > 0) meet(std::to_string(next++));
    for (int i = 0; i < player.invitableFriends; ++i)
        befriend(himself, getOrCreatePerson(world, player.network, std::to_string(firstInvitableFriendId + i), false));
    players.set(player.id, true);
    world.serverData("next logins").set(player.network, player.id);
}

std::string idOfNextPlayerToLogIn(World& world, const std::string& network) {
    const auto locked = world.lock();
    if (!world.serverData("next logins").has(network)) addPlayer(world, {.network = network});
    return world.serverData("next logins")[network].text();
}

Value person(World& world, const std::string& network, const std::string& id) { return world.serverData("people")[network][id]; }

std::vector<std::string> friendIds(const Value& himself, World& world, const std::string& network, bool playing) {
    const Value people = world.serverData("people")[network], friends = himself["friends"];
    std::vector<std::string> ids;
    for (const Value& id : friends.items())
        if (people[id.text()]["plays"].boolean() == playing) ids.push_back(id.text());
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
    updateAmulets(his["user_boosters"]);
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
    refillLives(user);
}

} // namespace world
