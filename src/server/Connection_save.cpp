#include "server/Connection.h"

#include "assets/Res.h"
#include "base/BodyEvent.h"
#include "base/SharedManager.h"
#include "base/StorageAlerts.h"
#include "base/Timestamp.h"
#include "base/log/Log.h"
#include "data/ShopListItems.h"
#include "data/User.h"
#include "runtime/anim/Time.h"
#include "runtime/data/Guard.h"
#include "runtime/data/Json.h"
#include "runtime/gpu/Bitmap.h"
#include "runtime/store/DataStores.h"
#include "server/MobileNetworkingManager.h"
#include "server/PlayerDataOnServer.h"
#include "server/PlayerSave.h"
#include "server/TemporarySave.h"
#include "shop/billing/OrderBook.h"
#include "social/PellSocApi.h"

#include <algorithm>
#include <chrono>
#include <cmath>

namespace hollyfen {
namespace {

constexpr int lifeRefillTime = User::DEFAULT_LIFE_REFILL_TIME;
constexpr const char* photoStorageName = "as/photoSO";
constexpr int maxPhotoSize = 4096; // largest valid width and height in pixels
// Members of the save that describe the device, not the player.
constexpr std::initializer_list<const char*> deviceDataKeys = {"currLocSaveSign", "network", "lastRegisteredDeviceTime"};
// The boosters (id and count) that the player gets if the list of boosters in the save is missing or invalid.
constexpr std::initializer_list<std::pair<int, int>> replacementBoosters = {{1, 0}, {2, 1}, {3, 3}, {4, 1}, {5, 3},
                                                                            {6, 3}, {7, 1}, {8, 3}, {9, 1}, {10, 1}};

// Returns `network`, or the code of the current social network if `network` is empty. If the code is unknown, for example because
// it comes from a link, returns "no", the code for playing without a social network.
std::string givenOrCurrentNetwork(const std::string& network) {
    return PellSocApi::getNetworkNameByKey(network.empty() ? PellSocApi::network() : network);
}

// Returns the name under which a save is stored. `code` is the code of the social network. Leave `owner` empty for the account
// that used this social network last. The saves of all other accounts have the account's id in their name.
std::string saveStorageName(const std::string& code, const std::string& owner = {}) {
    return "as/" + code + (owner.empty() ? "" : "/" + owner);
}

// Replaces the members of `to` with the members of `from`, and empties `from`.
void moveSaveContent(rt::Value from, rt::Value to) {
    to.clear();
    for (const auto& [name, value] : from.members()) to.set(name, value);
    from.clear();
}

// Replaces the members of `record` with those of `newRecord`, except for missing values.
void replaceMembers(rt::Value& record, const rt::Value& newRecord) {
    record.clear();
    for (const auto& [name, value] : newRecord.members())
        if (value.exists()) record.set(name, value);
}

// Returns the time that is stored as `timestamp`: seconds since 1970, rounded up.
std::int64_t deviceTime() { return std::int64_t(std::ceil(rt::wallClock())); }

// Returns the current date and time in the player's time zone, for example "2024-05-31 18:05:00".
std::string localTimeText() {
    // wallClock() returns the seconds since 1970 in UTC. Add the time zone.
    const auto now = std::chrono::sys_seconds(std::chrono::seconds(std::int64_t(rt::wallClock()) + rt::timeZoneMinutes() * 60));

    // Split the result into the date and the time of day.
    const auto date = std::chrono::floor<std::chrono::days>(now);
    const std::chrono::year_month_day ymd(date);
    const std::chrono::hh_mm_ss time(now - date);
    return fmt::format("{:04}-{:02}-{:02} {:02}:{:02}:{:02}", int(ymd.year()), unsigned(ymd.month()), unsigned(ymd.day()),
                       time.hours().count(), time.minutes().count(), time.seconds().count());
}

rt::Value boosterList(std::initializer_list<std::pair<int, int>> counts) {
    rt::Value list = rt::Value::list();
    for (const auto& [id, count] : counts)
        list.push(rt::Value::record({{"booster_id", id}, {"user_id", PellSocApi::network_user_id()}, {"count", count}}));
    return list;
}

// The game will copy `changes` into the player's save. Removes invalid data from `changes`. In the record "user", for example the
// gold, replaces each invalid value with the old value from the save (`oldUser`).
void replaceInvalidMembers(rt::Value& changes, const rt::Value& oldUser) {
    // Keep a copy of the record "user", because the next line removes invalid values from it.
    const rt::Value uncheckedUser = changes["user"].copy();
    PlayerSave::removeInvalidMembers(changes);

    // Whatever is in the copy but no longer in the record was invalid.
    rt::Value user = changes["user"]; // a part of `changes`, not a copy
    for (const auto& [name, value] : uncheckedUser.members()) {
        const bool wasInvalid = !user.has(name);
        if (wasInvalid && oldUser.has(name)) user.set(name, oldUser[name]);
    }
}

// Copies all valid members of `changes` to `save`.
void copyValidMembers(rt::Value& changes, rt::Value& save) {
    const bool isSaveItself = changes.isSameObject(save);
    if (isSaveItself) return; // the caller has already changed the save

    replaceInvalidMembers(changes, save["user"]);
    for (const auto& [name, value] : changes.members()) save.set(name, value);
}

// Returns a complete save with the player's progress from `record`, which can come from another device. Whatever is missing or
// invalid in `record` gets the value that it has for a new player.
rt::Value createCompleteSave(const rt::Value& record) {
    // Remove invalid data from a copy, because `record` must not change.
    rt::Value validRecord = record.copy();
    PlayerSave::removeInvalidMembers(validRecord);

    // Begin with the save of a new player.
    rt::Value save = Connection::createNewSave();
    save.set("timestamp", deviceTime()); // if `record` contains a time, this time replaces it below

    // Copy everything from the record. The record "user" may be incomplete, so copy its members one by one.
    for (const auto& [name, value] : validRecord["user"].members()) save["user"].set(name, value);
    for (const auto& [name, value] : validRecord.members())
        if (name != "user") save.set(name, value);
    return save;
}

// The save of this device, `oldSave`, will be replaced with `newSave`. Copies to `newSave` what describes the device, and what
// the player would otherwise lose.
void addDeviceDataTo(rt::Value& newSave, const rt::Value& oldSave) {
    constexpr const char *paidWheelSpin = "have_failed_try", *unsentMiniGameResults = "miner_reports";
    for (const std::string_view member : deviceDataKeys) newSave.set(member, oldSave[member]);
    for (const std::string_view member : {paidWheelSpin, unsentMiniGameResults}) newSave.set(member, oldSave[member]);
}

bool wouldDeleteLevels(const rt::Value& newSave, const rt::Value& oldSave) {
    const rt::Value levels = newSave["levels"], oldLevels = oldSave["levels"];
    if (!levels.isList() || !oldLevels.isList() || oldLevels.size() <= levels.size()) return false;
    Log::w("[Connection] save :: LEVELS BACK DETECTED : newLevelsLen", levels.size(), "oldLevelsLen", oldLevels.size());
    return true;
}

// Called when the player has no save on this device, or when the save is damaged. Returns a save like that of a new player.
//
// `oldSave`: what is left of the damaged save. `network`: the player's social network, or "no" for a guest, a player without a
// login.
rt::Value createReplacementSave(const rt::Value& oldSave, const std::string& network) {
    // Begin with the save of a new player, but keep the levels that the player has won.
    rt::Value newSave = Connection::createNewSave();
    if (oldSave["levels"].isList()) newSave.set("levels", oldSave["levels"]);
    newSave["user"].set("level", std::max(1, oldSave["maxlevelreached"].integer()));

    // If the file on the disk is damaged, tell the player.
    const rt::DataStores::LoadError loadError = rt::dataStores().loadErrorOf(saveStorageName(network));
    if (loadError == rt::DataStores::LoadError::Damaged) StorageAlerts::showSaveDamaged();

    // If the player has an account or has already played on this device, a server may have their older progress. An upload of the
    // new save would replace it. So mark the new save as temporary, because the game never uploads a temporary save.
    const bool hasAccount = network != PellSocApi::NO;
    const bool hasPlayedBefore = oldSave.has("user") || loadError != rt::DataStores::LoadError::None; // damaged or not readable
    if (hasAccount || hasPlayedBefore) TemporarySave::markAsTemporary(newSave);
    return newSave;
}

// Called each time the game reads the player's save. The game may have been closed for days. So updates the player's lives and
// the remaining time of a special offer, and writes the save to the disk.
void applyElapsedTime(rt::Value& save, const std::string& network) {
    // Add the lives that have refilled in the meantime.
    rt::Value user = save["user"]; // a part of the save, not a copy
    PlayerSave::refillLives(user);

    // Calculate the seconds since the save was last changed. Then store the current time for the next call.
    const std::int64_t now = deviceTime(), secondsPassed = now - save["timestamp"].longInteger();
    save.set("timestamp", now);

    // New players can buy the VIP subscription at a special price. Reduce the remaining time of this offer.
    user.set("first_vip_duration", user["first_vip_duration"].number() - double(secondsPassed));

    // Remember for how many days the player was away. Later calls keep this number, because they find a save that was written
    // only seconds ago.
    int& daysAway = Connection::daysInActive[network];
    if (daysAway == 0) daysAway = int(secondsPassed / Timestamp::DAY);

    Connection::save(save, network); // writes the changes to the disk
}

// Moves the current save to the storage of its owner `from`. Returns the save of `to`, which is the current save from now on.
rt::Value switchToOtherPlayersSave(rt::Value& save, const std::string& code, const std::string& from, const std::string& to) {
    Log::i("[Connection] changeOwner :: opening another account's save on", code);
    const rt::Value deviceData = PlayerSave::selectMembers(save, deviceDataKeys); // stays in the current save
    moveSaveContent(save, SharedManager::getStoreData(saveStorageName(code, from)));
    moveSaveContent(SharedManager::getStoreData(saveStorageName(code, to)), save);
    for (const auto& [name, value] : deviceData.members()) save.set(name, value);
    return Connection::load(code); // creates a save if the new owner has none on this device
}

// If the game still has another player's data in memory, deletes it, and cancels this player's requests to the server.
//
// The error handlers of these requests can send commands, which already open the save of `owner`. So call this function before
// you check to whom the current save belongs.
void forgetOtherPlayersData(const std::string& code, const std::string& owner) {
    const std::string previousOwner = Connection::ownerIdOfSave(code);
    const bool isOwnedByOther = !previousOwner.empty() && previousOwner != owner;
    if (isOwnedByOther && code == PellSocApi::network()) MobileNetworkingManager::forgetPlayer();
}

// A guest has no account at a social network. So the owner of a guest's save is an account at the device's game services.
void writeOwnerToSave(rt::Value& save, const std::string& code, const std::string& owner) {
    if (code == PellSocApi::NO)
        save.set("gs_uid", owner);
    else
        save["user"].set("uid", owner);
}

// The server has the same data as `save`, which the game will now change. So stores a copy of this data in the save.
//
// `unreportedUses`: boosters that the current player has used, but that the server still has.
void storeCopyOfServerData(rt::Value save, const std::string& code, const std::vector<int>& unreportedUses) {
    // `save` can also belong to an account that is not logged in at the moment.
    const bool isCurrentSave = save.isSameObject(SharedManager::getStoreData(saveStorageName(code)));
    PlayerDataOnServer(save, isCurrentSave ? unreportedUses : std::vector<int>()).writeTo(save);
}

// Returns the numbers of the levels as ranges, for example "1-3 5-6 9". This makes an error report shorter.
std::string levelRangesText(const rt::Value& levels) {
    std::string ranges;
    const auto id = [&levels](std::size_t i) { return levels[i]["level_id"].integer(); };

    // Each round of this loop adds one range. `first` and `last` are the positions of its first and last level in the list.
    std::size_t first = 0;
    while (first < levels.size()) {
        // The range continues as long as the next level has the next number.
        std::size_t last = first;
        while (last + 1 < levels.size() && id(last + 1) == id(last) + 1) ++last;

        // Add the range to the text: "5-6", or only "9" if it contains a single level.
        if (!ranges.empty()) ranges += " ";
        ranges += std::to_string(id(first));
        if (last > first) ranges += "-" + std::to_string(id(last));
        first = last + 1;
    }
    return ranges;
}

std::string ownedBoostersText(const rt::Value& boosters) {
    std::string owned;
    for (const rt::Value& entry : boosters.items())
        if (entry["count"].integer() > 0)
            owned += (owned.empty() ? "" : ", ") + entry["booster_id"].text() + "=" + entry["count"].text();
    return owned;
}

} // namespace

// Returns the player's save on this device. The player has one save for each social network. `network` selects the save; empty:
// the current social network.
//
// The result is not a copy. If you change it, you change the player's save.
//
// Each call also updates the save, because the game may have been closed for days:
// - If there is no save, or if it is damaged, the player gets a new one.
// - If the player has lost lives, adds those that have refilled in the meantime.
rt::Value Connection::load(const std::string& network) {
    // Open the save.
    const std::string code = givenOrCurrentNetwork(network), store = saveStorageName(code);
    Log::i("[Connection] load ::", store);
    rt::Value save = SharedManager::getStoreData(store);
    if (!save["levels"].isList()) save.set("levels", rt::Value::list());

    // The member "user" contains the player's level, gold and lives. Without it, the save cannot be used. So store a new save.
    const bool containsPlayer = save["user"].isRecord();
    if (!containsPlayer) {
        Connection::save(createReplacementSave(save, code), code);
        return SharedManager::getStoreData(store); // the new save
    }

    // If only the list of boosters is damaged, the player gets some boosters as a compensation.
    if (!save["user_boosters"].isList()) save.set("user_boosters", boosterList(replacementBoosters));

    applyElapsedTime(save, code); // for example, adds the refilled lives
    return save;
}

// Called when the player's progress has changed. Copies the members of `record` to the player's save on this device, and writes
// the save to disk. Returns true if `record` was rejected, because the player would lose won levels.
//
// The player has one save for each social network. `network` selects the save; empty: the current social network.
bool Connection::save(rt::Value record, const std::string& network) {
    const std::string code = givenOrCurrentNetwork(network);
    rt::Value save = SharedManager::getStoreData(saveStorageName(code)); // the stored save itself, not a copy

    constexpr bool rejected = true, accepted = false;
    if (wouldDeleteLevels(record, save)) return rejected;

    // Copy the new data, and store the time of this change.
    const int highestLevelBefore = save["maxlevelreached"].integer();
    copyValidMembers(record, save);
    save.set("timestamp", deviceTime());

    // "user" contains the player's level. So also update the highest level that the player has ever reached.
    if (record["user"].isRecord()) {
        rt::Value user = save["user"]; // a part of the save, not a copy
        user.set("sn", code);          // the social network
        const int highestLevel = std::max({highestLevelBefore, record["maxlevelreached"].integer(), user["level"].integer()});
        if (highestLevel > 0) save.set("maxlevelreached", highestLevel);
    }

    SaveTransaction::write(); // writes the save to the disk
    return accepted;
}

// Replaces the player's progress on this device with `record`. Called when the player has chosen the progress from another
// device.
void Connection::replaceSave(const rt::Value& record, const std::string& network) {
    const SaveTransaction together; // writes all changes to the disk in one step
    rt::Value save = load(network); // the save itself, not a copy

    // Create the new save. Some data belongs to this device and not to the player, so take it from the old save.
    rt::Value newSave = createCompleteSave(record);
    addDeviceDataTo(newSave, save);

    // Replace the old save.
    replaceMembers(save, newSave);

    // `record` may be days old, so add the lives that have refilled since then. This also writes the new save to the disk.
    addRefilledLives(network);
}

void Connection::SaveTransaction::write() {
    isWriteWaiting_ = openTransactionCount_ > 0;
    if (!isWriteWaiting_) GLOBAL_DISPATCHER().dispatch(BodyEvent(BodyEvent::SAVE_PROGRESS));
}

Connection::SaveTransaction::~SaveTransaction() {
    if (--openTransactionCount_ == 0 && isWriteWaiting_) rt::runGuarded("save", write);
}

std::string Connection::ownerIdOfSave(const std::string& network) {
    const std::string code = givenOrCurrentNetwork(network);
    const rt::Value save = SharedManager::getStoreData(saveStorageName(code));
    return code == PellSocApi::NO ? save["gs_uid"].text() : save["user"]["uid"].text();
}

rt::Value Connection::findAccountSave(const std::string& network, const std::string& owner) {
    if (owner == ownerIdOfSave(network)) return load(network);
    const rt::Value saveOfOther = SharedManager::getStoreData(saveStorageName(givenOrCurrentNetwork(network), owner));
    const bool isOnThisDevice = saveOfOther["user"].isRecord();
    return isOnThisDevice ? saveOfOther : rt::Value();
}

// A player has logged in, or a guest has signed in to the device's achievements. Somebody else may have played on this device
// before. So opens the player's own save. If the current save belongs to nobody yet, the player gets it.
//
// `owner`: the id of the player's account. `network`: the account's social network, or "no" for a guest.
void Connection::openSaveForPlayer(const std::string& owner, const std::string& network) {
    const std::string code = givenOrCurrentNetwork(network);
    const SaveTransaction together; // writes all changes to the disk in one step

    // If somebody else has played until now, end everything that the game is still doing for them.
    forgetOtherPlayersData(code, owner);

    // Find out to whom the current save belongs.
    const std::string currentOwner = ownerIdOfSave(code);
    if (currentOwner == owner) return; // the player's own save is already open
    const bool belongsToNobody = currentOwner.empty();
    if (belongsToNobody)
        assignSaveOwner(code, owner); // the player keeps the open save
    else
        switchSave(code, currentOwner, owner);
}

// The current save for the social network `network` ("no" for a guest) belongs to nobody yet. From now on, it belongs to the
// player `owner`, who keeps the progress in it.
void Connection::assignSaveOwner(const std::string& network, const std::string& owner) {
    const SaveTransaction together; // writes all changes to the disk in one step
    rt::Value save = load(network); // the save itself, not a copy

    // The player may have paid for gold that has not arrived yet. Such an order belongs to nobody, too. Give it to the new owner.
    const std::string nobody;
    OrderBook::reassignOrders({network, nobody}, {network, owner});

    // Store the new owner in the save.
    writeOwnerToSave(save, network, owner);
    Connection::save(save, network);
}

// The game keeps the save of the previous player `from` on the device, and opens the save of the player `to`.
void Connection::switchSave(const std::string& code, const std::string& from, const std::string& to) {
    rt::Value save = load(code);
    const bool isGuestSave = code == PellSocApi::NO;
    if (isGuestSave) forgetServerDataOfGuest(save); // the save server has different data for the next guest
    save = switchToOtherPlayersSave(save, code, from, to);
    writeOwnerToSave(save, code, to);
    Connection::save(save, code);
}

void Connection::forgetServerDataOfGuest(rt::Value& guestSave) {
    guestSaveOnServer() = {};
    PlayerDataOnServer::removeServerDataFrom(guestSave);
}

void Connection::openSaveOfCurrentAccount() {
    const std::string player = getUserID();
    // Without an id, the player is a guest or is not logged in to the current social network.
    if (!player.empty() && player != "0") openSaveForPlayer(player);
}

void Connection::ensureOwnSaveIsOpen() {
    if (PellSocApi::isNO()) return; // for a guest, `openGuestSaveOfCurrentPlayer` does this
    const std::string owner = load()["user"]["uid"].text();
    if (!owner.empty() && owner != getUserID()) openSaveOfCurrentAccount();
}

// Returns the save of a player who starts the game for the first time.
rt::Value Connection::createNewSave() {
    // The player owns no items yet, so all counts are 0.
    const rt::Value ownedBoosters = boosterList({{ShopListItems::FIVE_MOVES, 0},
                                                 {ShopListItems::BOOST_PICK, 0},
                                                 {ShopListItems::BOOST_LOCUST, 0},
                                                 {ShopListItems::BOOST_PLUS_1, 0},
                                                 {ShopListItems::BOOST_CAT, 0},
                                                 {ShopListItems::AMULET_OF_LIFE, 0},
                                                 {ShopListItems::LOCATION, 0},
                                                 {ShopListItems::BOSS_DAMAGE_PLUS_1, 0},
                                                 {ShopListItems::BOSS_DAMAGE_PLUS_2, 0},
                                                 {ShopListItems::ADD_TIME, 0},
                                                 {ShopListItems::AMULET_OF_TIME, 0},
                                                 {ShopListItems::AMULET_OF_DESTRUCTION, 0}});

    // The player begins at level 1, with 5 lives and 30 gold ("coins"). The game does not use `reserv_life`, `ban_time` and
    // `fps`.
    const rt::Value user =
        rt::Value::record({{"user_id", ""},
                           {"level", 1},
                           {"life", 5},
                           {"reserv_life", 0},
                           {"max_life", 5},
                           // When the next life began to refill. Any time in the past, because no life is missing.
                           {"life_time", 1357905656},
                           {"ban_time", 0},
                           {"hero", 0}, // the player has never played before
                           {"register", localTimeText()},
                           {"fps", 0},
                           {"my_time", lifeRefillTime}, // seconds until the next life
                           {"coins", 30},
                           {"first_vip", 0}, // the player has not used the special offer for the first VIP subscription
                           {"first_vip_duration", 14 * Timestamp::DAY}, // seconds until this offer ends
                           {"tweet_list", rt::Value::record()}});

    // The rest of the save. The game does not use `var1`, `var2` and `boosters`, the list of all boosters.
    return rt::Value::record({{"user", user},
                              {"user_boosters", ownedBoosters},
                              {"levels", rt::Value::list()},
                              {"friends_level", rt::Value::list()},
                              {"mail_in", rt::Value::list()},
                              {"var1", 3},
                              {"var2", 25},
                              {"boosters", rt::json::parse(Res::boosters).value_or(rt::Value::record())},
                              {"timestamp", 0}}); // `Connection::save` replaces this with the current time
}

void Connection::checkSocNetLost(const std::string& network) {
    const std::string code = givenOrCurrentNetwork(network);
    markSaveAsChanged(load(code), code);
    SaveTransaction::write();
}

// Called just before the game changes `save` without the server, for example because the player is offline. The game must later
// find out what the server does not know. So it keeps a copy of the server's data in the save.
void Connection::markSaveAsChanged(rt::Value save, const std::string& network) {
    ++localChangeCount;
    const bool isGuestSave = network == PellSocApi::NO;
    if (isGuestSave) return; // the game uploads the whole save before the guest's next command
    const bool isFirstChange = PlayerDataOnServer::isSynchronized(save);
    if (isFirstChange) storeCopyOfServerData(save, network, unreportedBoosterUses[network]);
    PlayerDataOnServer::markAsChanged(save);
}

void Connection::changeSaveWithoutServer(const std::string& network, const std::function<void(rt::Value& save)>& change) {
    const SaveTransaction together;
    checkSocNetLost(network);
    rt::Value save = load(network);
    change(save);
    Connection::save(save, network);
    updateGameFromSave(network, PlayerSave::selectMembers(save, {"user", "user_boosters"}));
}

// Passes a copy to `parseResponse`, which changes its argument. Without the copy, the save would change too, because `answer` and
// the save share records.
void Connection::updateGameFromSave(const std::string& network, const rt::Value& answer) {
    if (network == PellSocApi::network()) parseResponse(answer.copy());
}

void Connection::clearUserData(const std::string& network) {
    MobileNetworkingManager::userClean(); // resets the player's data in memory; the next lines load it from the save
    const rt::Value record = load(network);
    parseResponse(record.copy());
    GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER, record["user"].copy()));
    GLOBAL_DISPATCHER().dispatch(NetworkEvent(NetworkEvent::UPDATE_USER_BOOSTERS, record["user_boosters"]));
}

// Returns a summary of all saves on this device. The game adds it to the error report that the player can send.
std::string Connection::getSODump() {
    std::string dump = "~~~~~~~~~~ SO DUMP ~~~~~~~~~~\n";

    // The device has one save for a player without a login (NO), and one for each social network.
    for (const char* const code :
         {PellSocApi::NO, PellSocApi::VKMOBILE, PellSocApi::OKMOBILE, PellSocApi::MMMOBILE, PellSocApi::FBMOBILE}) {
        const rt::Value save = SharedManager::getStoreData(std::string("as/") + code);
        if (!save["user"].exists()) continue; // there is no such save
        dump += fmt::format("=== {} ===\n", code);

        // Add the most important data as it is.
        for (const std::string_view member : {"timestamp", "user", "gs_uid", "maxlevelreached"})
            if (const rt::Value value = save[member]; value.exists())
                dump += fmt::format("   {} = {}\n", member, value.isText() ? value.text() : rt::json::write(value));

        // Add the long lists in a short form.
        if (save["user_boosters"].isList()) dump += "   userBoosters = " + ownedBoostersText(save["user_boosters"]) + "\n";
        if (save["levels"].isList()) dump += "   userLevels = " + levelRangesText(save["levels"]) + "\n";
    }
    return dump + "=== Cur SN = " + PellSocApi::network() + "\n"; // the current social network
}

// Stores the player's photo from the social network on this device. The map then shows this photo even without a connection.
void Connection::savePhoto(const rt::Bitmap& picture) {
    // Write each pixel as four bytes, the highest byte first.
    std::string bytes;
    for (const std::uint32_t pixel : picture.readPixels(0, 0, picture.width(), picture.height()))
        for (const int shift : {24, 16, 8, 0}) bytes += char(pixel >> shift);

    // Store the bytes together with the size of the photo.
    rt::Value store = SharedManager::getStoreData(photoStorageName);
    store.set("photo",
              rt::Value::record({{"width", picture.width()}, {"height", picture.height()}, {"byteArr", std::move(bytes)}}));
    store.set("timestamp", deviceTime());
    SaveTransaction::write(); // writes everything to the disk
}

// Returns the player's photo that savePhoto() has stored on this device. Returns null if there is none, or if it is damaged.
std::shared_ptr<rt::Bitmap> Connection::getPhoto() {
    const rt::Value photo = SharedManager::getSetting(photoStorageName, "photo");
    const int width = photo["width"].integer(), height = photo["height"].integer();
    const std::string bytes = photo["byteArr"].text();

    // Check the size. Each pixel has four bytes.
    if (width <= 0 || height <= 0 || width > maxPhotoSize || height > maxPhotoSize) return nullptr;
    std::vector<std::uint32_t> pixels(std::size_t(width) * std::size_t(height));
    if (bytes.size() != pixels.size() * 4) return nullptr;

    // Put the four bytes of each pixel together again. The highest byte comes first.
    for (std::size_t i = 0; i < bytes.size(); ++i) pixels[i / 4] = pixels[i / 4] << 8 | static_cast<unsigned char>(bytes[i]);
    const auto picture = std::make_shared<rt::Bitmap>(width, height);
    picture->writePixels(0, 0, width, height, pixels);
    return picture;
}

} // namespace hollyfen
